import type { PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import { browserFile, opaqueFile, packagedAppFile, type OpaqueFile } from '../../../files.ts';
import type { FileOperations } from '../../index.ts';
import { readServedFiles } from '../../served-files.ts';

type Reading = Pick<
  FileOperations,
  'getFileSrc' | 'getFileName' | 'getFileHash' | 'read' | 'getFileSize' | 'getFileModifiedAt'
>;

const pathIn = (file: OpaqueFile) => packagedAppFile(file) as string;

/**
 * On Chromebooks, an `OpaqueFile` is the path of the file, or a picture that the page has made. The host serves the
 * bytes, so that a film needn't fit into the page's memory.
 */
export function createFileOperations({ files, pathOf }: PackagedAppApi, browser: FileOperations): FileOperations {
  const { factsOf, read } = readServedFiles(files);
  const chosen: Reading = {
    getFileSrc: (file) => files.address(pathIn(file)),
    getFileName: (file) => Promise.resolve(pathIn(file).split('/').at(-1) ?? ''),
    getFileHash: (file) => files.hash(pathIn(file)),
    read: (file, byteCount) => read(pathIn(file), byteCount),
    getFileSize: async (file) => (await factsOf(pathIn(file))).size,
    getFileModifiedAt: async (file) => (await factsOf(pathIn(file))).createdAt,
  };
  /** Pictures that the page has made have no path, so the page reads them as a plain browser does. */
  const of = (file: OpaqueFile) => (packagedAppFile(file) instanceof Blob ? browser : chosen);

  return {
    ...browser,
    pick: async (_kind, multiple) => {
      const picked = await browser.pick('any', multiple);
      return picked && Promise.all(picked.map(async (file) => opaqueFile(await pathOf(browserFile(file)))));
    },
    getFileSrc: (file) => of(file).getFileSrc(file),
    getFileName: (file) => of(file).getFileName(file),
    getFileHash: (file) => of(file).getFileHash(file),
    read: (file, byteCount) => of(file).read(file, byteCount),
    getFileSize: (file) => of(file).getFileSize(file),
    getFileModifiedAt: (file) => of(file).getFileModifiedAt(file),
    serializeFile: (file) => (packagedAppFile(file) instanceof Blob ? null : pathIn(file)),
    deserializeFile: async (path) => ((await files.stat(path)) ? opaqueFile(path) : null),
  };
}
