import type Logger from '../../lib/logger/index.ts';
import { blobToArrayBuffer } from '../../lib/util/blobToArrayBuffer.ts';
import { uuid } from '../../lib/util/uuid.ts';
import type PlatformService from './index.ts';

declare const opaque: unique symbol;

/**
 * A file. Its form depends on the edition of the client: in the desktop application it is a path, in a plain browser a
 * `Blob`.
 */
export interface OpaqueFile {
  [opaque]: true;
}

export interface PhoneFile {
  mime: string;
  name: string;
  path: string;
}

/** Hides the form of a file, such as a path or a `Blob`, behind the type `OpaqueFile`. The value stays the same. */
export const opaqueFile = (file: string | PhoneFile | Blob) => file as unknown as OpaqueFile;
export const desktopFile = (file: OpaqueFile) => file as unknown as string;
export const phoneFile = (file: OpaqueFile) => file as unknown as PhoneFile;
export const packagedAppFile = (file: OpaqueFile) => file as unknown as string | Blob;
export const browserFile = (file: OpaqueFile) => file as unknown as File;

/**
 * The kind of files that the file dialog offers. The text `picturevideo` stands for pictures and videos. Some devices
 * offer all files instead.
 */
export type FileKind = 'pdf' | 'any' | 'picture' | 'video' | (string & {});

export interface UploadRequest {
  /** The name under which the server receives the file. */
  filename: string;
  filePath: string;
  headers?: Record<string, string>;
  /** The name of the form's field that contains the file. */
  key: string;
  mimeType: string;
  url: string;
}

export interface Transfers {
  /** Downloads a file. Returns the path of the temporary copy. */
  download: (url: string, fileName: string) => Promise<string>;
  /** Uploads a file. Returns the HTTP status of the reply. */
  upload: (request: UploadRequest) => Promise<number>;
}

/** Keeps the pictures that users have added as backgrounds of the whiteboard, as files on this device. */
export interface ImageCache {
  list: () => Promise<OpaqueFile[]>;
  addFile: (file: OpaqueFile) => Promise<OpaqueFile>;
  addBlob: (blob: Blob) => Promise<OpaqueFile>;
  remove: (file: OpaqueFile) => Promise<void>;
}

/** Keeps the pictures in saved playlists, and the sounds and videos found in PDF files, as files on this computer. */
export interface ContentCache {
  /** Stores a picture, sound or video as a file on this computer, and resolves with its path. */
  add: (bytes: Uint8Array) => Promise<string>;
  has: (path: string) => Promise<boolean>;
  read: (path: string) => Promise<Blob>;
  /** Deletes a file. Returns false when the file was gone already. */
  remove: (path: string) => Promise<boolean>;
}

export async function readFile({ host }: PlatformService, file: OpaqueFile, byteCount?: number) {
  const blob = await host.files.read(file, byteCount);
  return { blob, buffer: new Uint8Array(await blobToArrayBuffer(blob)) };
}

const PROGRESS_PAUSE_MS = 2000;

/** Returns a function that logs how much of a file is transferred. It writes at most one line in two seconds. */
export function createProgressLog(logger: Logger) {
  let latest: number | undefined;
  let timer: number | undefined;
  const log = () => {
    timer = undefined;
    if (latest === undefined) return;
    logger.info('file transfer progress', { progress: `${(latest * 100).toFixed(2)}%` });
    latest = undefined;
    timer = window.setTimeout(log, PROGRESS_PAUSE_MS);
  };
  return (fraction: number) => {
    latest = fraction;
    if (timer === undefined) log();
  };
}

export async function downloadFile({ host, logger }: PlatformService, url: string) {
  const filename = uuid();
  logger.info('downloading file to temp storage', { filename, url });
  const { transfers } = host.files;
  if (!transfers) throw new Error('unsupported');
  try {
    const path = await transfers.download(url, filename);
    logger.info('downloaded file to temp storage', { path });
    return path;
  } catch (error) {
    logger.error('error while downloading file to temp storage', { error });
    throw error;
  }
}

export async function uploadFile({ host, logger }: PlatformService, request: UploadRequest) {
  const { filename, filePath, key, mimeType, url } = request;
  logger.info('uploading file', { filename, filePath, key, method: 'POST', mimeType, url });
  const { transfers } = host.files;
  if (!transfers) throw new Error('unsupported');
  try {
    const responseStatus = await transfers.upload(request);
    logger.info('uploaded file', { responseStatus });
    return responseStatus;
  } catch (error) {
    logger.error('error while uploading file', { error });
    throw error;
  }
}
