import { next } from '@ember/runloop';
import type Logger from '../../../../lib/logger/index.ts';
import { blobToDataUrl } from '../../../../lib/util/blobToDataUrl.ts';
import { md5FromBlob } from '../../../../lib/util/md5FromBlob.ts';
import { browserFile, opaqueFile, type FileKind, type OpaqueFile } from '../../files.ts';
import type { FileOperations } from '../index.ts';

const ACCEPTED = new Map<FileKind, string>([
  ['picture', 'image/*'],
  ['video', 'video/*'],
]);

function pick(kind: FileKind, multiple: boolean) {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = ACCEPTED.get(kind) ?? '';
  input.multiple = multiple;
  return new Promise<OpaqueFile[] | null>((resolve) => {
    input.addEventListener('change', () => resolve(input.files?.length ? [...input.files].map(opaqueFile) : null));
    input.addEventListener('cancel', () => resolve(null));
    next(() => input.click());
  });
}

/** In a plain browser, the client can open a chosen file again only until the page is reloaded. */
export const createFileOperations = (logger: Logger): FileOperations => ({
  pick,
  getFileSrc: async (file) => {
    const blob = browserFile(file);
    // A film is too long for a data URL. An object URL lets the page read it piece by piece.
    // Browsers don't know the type of every film, so a file without a type may be a film.
    if (!blob.type || /^(audio|video)\//.test(blob.type)) return URL.createObjectURL(blob);
    try {
      return await blobToDataUrl(blob);
    } catch (error) {
      logger.warn('failed to parse file as data url', { error });
      throw error;
    }
  },
  getFileName: (file) => Promise.resolve(browserFile(file).name),
  getFileHash: (file) => md5FromBlob(browserFile(file)),
  read: (file, byteCount) => {
    const whole = browserFile(file);
    return Promise.resolve(byteCount === undefined ? whole : whole.slice(0, byteCount, whole.type));
  },
  getFileSize: (file) => Promise.resolve(browserFile(file).size),
  getFileModifiedAt: (file) => Promise.resolve(browserFile(file).lastModified),
  serializeFile: () => null,
  deserializeFile: () => Promise.reject(new Error('unavailable')),
  paths: null,
  getPathFromFileDesktop: () => Promise.reject(new Error('only available on electron')),
  cleanLocalVideoFiles: () => Promise.resolve(),
  transfers: null,
  imageCache: null,
  contentCache: null,
});
