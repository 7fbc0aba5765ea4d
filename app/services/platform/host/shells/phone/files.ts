import { lookup } from 'mrmime';
import type { PhoneApi } from '../../../../../../shells/phone/api.ts';
import { blobToDataUrl } from '../../../../../lib/util/blobToDataUrl.ts';
import { opaqueFile, phoneFile, type ImageCache, type PhoneFile } from '../../../files.ts';
import type Logger from '../../../../../lib/logger/index.ts';
import type { FileOperations } from '../../index.ts';
import { createServedFiles } from '../../served-files.ts';

const IMAGES = 'BackgroundImages';
/** The folder with copies of the files that the user has picked. */
const PICKED = 'Picked';

const nameIn = (path: string) => path.split('/').at(-1) ?? '';

function fileAt(path: string, mime?: string): PhoneFile {
  const name = nameIn(path);
  return { mime: mime || (lookup(name) ?? 'application/octet-stream'), name, path };
}

/** On phones, a file is a `PhoneFile`. The host serves the bytes, so that a film needn't fit into the page's memory. */
export function createFileOperations(
  { files, info }: PhoneApi,
  logger: Logger,
  browser: FileOperations,
): FileOperations {
  const { factsOf, read, write } = createServedFiles(files);
  const readTyped = async ({ mime, path }: PhoneFile, byteCount?: number) =>
    new Blob([await read(path, byteCount)], { type: mime });

  const imageCache: ImageCache = {
    list: async () => (await files.list(IMAGES)).map((path) => opaqueFile(fileAt(path))),
    addFile: async (file) => {
      const { mime, path } = phoneFile(file);
      return opaqueFile(fileAt(await files.copy(path, IMAGES), mime));
    },
    addBlob: async (blob) => opaqueFile(fileAt(await write(IMAGES, blob))),
    remove: (file) => files.remove(phoneFile(file).path),
  };

  return {
    ...browser,
    pick: async (kind, multiple) => (await files.pick(kind, multiple))?.map(opaqueFile) ?? null,
    // Pictures become data URLs. All other files get an address, from which the page can read a long film piece by
    // piece.
    getFileSrc: async (file) => {
      const { mime, path } = phoneFile(file);
      return mime.startsWith('image/') ? blobToDataUrl(await readTyped(phoneFile(file))) : files.address(path);
    },
    getFileName: (file) => Promise.resolve(phoneFile(file).name),
    getFileHash: (file) => files.hash(phoneFile(file).path),
    read: (file, byteCount) => readTyped(phoneFile(file), byteCount),
    getFileSize: async (file) => (await factsOf(phoneFile(file).path)).size,
    getFileModifiedAt: async (file) => (await factsOf(phoneFile(file).path)).createdAt,
    serializeFile: (file) => {
      const { mime, path } = phoneFile(file);
      return `${path},${mime}`;
    },
    deserializeFile: async (text) => {
      // The text is the file's path, a comma and the file's type. Split at the last comma, because only the path can
      // contain more commas.
      const end = text.lastIndexOf(',');
      const path = end < 0 ? text : text.slice(0, end);
      return (await files.stat(path)) ? opaqueFile(fileAt(path, end < 0 ? '' : text.slice(end + 1))) : null;
    },
    cleanLocalVideoFiles: async () => {
      if (info.system !== 'ios') return;
      try {
        const copies = await files.list(PICKED);
        for (const path of copies) await files.remove(path);
        logger.info('cleaned up local video files', { numFiles: copies.length });
      } catch (error) {
        logger.error('error while cleaning up local video files', { error });
      }
    },
    transfers: {
      download: files.download,
      upload: files.upload,
    },
    imageCache,
  };
}
