import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
import { browserFile, desktopFile, opaqueFile, type ContentCache, type ImageCache } from '../../../files.ts';
import type PlatformService from '../../../index.ts';
import type { FileOperations } from '../../index.ts';
import { createServedFiles } from '../../served-files.ts';

const IMAGES = 'BackgroundImages';
const CONTENT = 'PlayContentCache';

/**
 * In the desktop application, an `OpaqueFile` is the path of the file. The host serves the bytes, so that a film
 * needn't fit into the page's memory.
 */
export function createFileOperations(
  { files, info, pathOf }: DesktopApi,
  { logger }: PlatformService,
  browser: FileOperations,
): FileOperations {
  const isWindows = info.system === 'windows';
  const separator = isWindows ? /[\\/]/ : /\//;
  const { factsOf, read, write } = createServedFiles(files);

  const imageCache: ImageCache = {
    list: async () => (await files.list(IMAGES)).map(opaqueFile),
    addFile: async (file) => opaqueFile(await files.copy(desktopFile(file), IMAGES)),
    addBlob: async (blob) => opaqueFile(await write(IMAGES, blob)),
    remove: (file) => files.remove(desktopFile(file)),
  };
  const contentCache: ContentCache = {
    add: (bytes) => write(CONTENT, bytes as BodyInit),
    has: async (path) => (await files.stat(path)) !== null,
    read: (path) => read(path),
    remove: async (path) => {
      const isThere = (await files.stat(path)) !== null;
      await files.remove(path);
      return isThere;
    },
  };

  return {
    ...browser,
    pick: async (kind, multiple) => {
      const chosen = await browser.pick(kind, multiple);
      return chosen && Promise.all(chosen.map(async (file) => opaqueFile(await pathOf(browserFile(file)))));
    },
    getFileSrc: (file) => files.address(desktopFile(file)),
    getFileName: (file) => Promise.resolve(desktopFile(file).split(separator).at(-1) ?? ''),
    getFileHash: (file) => files.hash(desktopFile(file)),
    read: (file, byteCount) => read(desktopFile(file), byteCount),
    getFileSize: async (file) => (await factsOf(desktopFile(file))).size,
    getFileModifiedAt: async (file) => (await factsOf(desktopFile(file))).createdAt,
    serializeFile: (file) => {
      const path = desktopFile(file);
      files.keep(path).catch((error: unknown) => logger.warn('the file will be unknown after a restart', { error }));
      return path;
    },
    deserializeFile: async (path) => ((await files.stat(path)) ? opaqueFile(path) : null),
    paths: {
      normalize: (path) => path,
      isAbsolute: (path) => (isWindows ? /^(?:[a-z]:[\\/]|\\\\)/i : /^\//).test(path),
    },
    getPathFromFileDesktop: pathOf,
    transfers: {
      download: files.download,
      upload: files.upload,
    },
    imageCache,
    contentCache,
  };
}
