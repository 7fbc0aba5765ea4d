import { fileTypeFromBuffer } from 'file-type';
import { lookup } from 'mrmime';
import { blobToDataUrl } from '../../lib/util/blobToDataUrl.ts';
import { jpegOf } from '../../lib/util/jpegOf.ts';
import { letterbox } from '../../lib/util/letterbox.ts';
import { phoneFile, type OpaqueFile } from '../platform/index.ts';
import { convertedDocument } from './documents.ts';
import type PlayContentService from './index.ts';
import { isPresentation, UNKNOWN } from './kinds.ts';

/** The first part of a file, which is enough to recognise most types. */
const SAMPLE_BYTES = 4100;
/** The first part of some presentations looks like a plain archive. The whole file then tells the type. */
const ARCHIVE = 'application/zip';
const JPEG_QUALITY = 0.8;

/** One picture, sound or video that comes out of a converted file. */
export interface Converted {
  type: 'image' | 'local';
  /** The data URL of a picture, or the file with a sound or video. */
  data: string | OpaqueFile;
  info?: string;
}

export interface Source {
  blob: Blob;
  buffer: Uint8Array;
  hash: string;
  mime: string;
  title: string;
}

export interface PdfOptions {
  hideWarningAtLimit?: boolean;
  skipVideoExtraction?: boolean;
  targetHeight?: number;
  targetWidth?: number;
}

/** The client can't read this type of file, so another try doesn't help. */
export class UnsupportedFile extends Error {}

async function getFileType({ logger }: PlayContentService, bytes: Uint8Array) {
  try {
    const type = await fileTypeFromBuffer(bytes);
    if (type) return type.mime;
  } catch (error) {
    logger.info('a file ends too early', { error });
  }
  logger.warn('error parsing file mime, returning sane default');
  return UNKNOWN;
}

export async function getFileMime(service: PlayContentService, file: OpaqueFile, name: string) {
  const { maxFileSize, platform } = service;
  if (platform.isPhoneShell) return phoneFile(file).mime;
  const mime = await getFileType(service, (await platform.getFileData(file, SAMPLE_BYTES)).buffer);
  if (mime !== UNKNOWN && mime !== ARCHIVE) return mime;
  if ((await platform.getFileSize(file)) >= maxFileSize) return lookup(name) ?? mime;
  return getFileType(service, (await platform.getFileData(file)).buffer);
}

/** Scales a picture to the target size, and fills the rest with black. */
async function convertImage({ logger, targetHeight, targetWidth }: PlayContentService, { blob, mime }: Source) {
  const picture = new Image();
  const address = URL.createObjectURL(new Blob([blob], { type: mime }));
  try {
    picture.src = address;
    await picture.decode().catch((cause: unknown) => {
      throw new UnsupportedFile(`this browser can't show a picture of type "${mime}"`, { cause });
    });
    const { naturalHeight: height, naturalWidth: width } = picture;
    if (mime !== 'image/jpeg') logger.info('converting image to jpeg', { height, mime, size: blob.size, width });
    const canvas = letterbox(picture, { height, width }, { height: targetHeight, width: targetWidth });
    logger.info('resized to target size', { height, targetHeight, targetWidth, width });
    return await blobToDataUrl(await jpegOf(canvas, JPEG_QUALITY));
  } finally {
    URL.revokeObjectURL(address);
  }
}

/**
 * Opens a PDF document to look for sounds and videos. Resolves with a function that searches one page, or with null
 * after an error.
 */
async function findMedia(service: PlayContentService, title: string, bytes: Uint8Array) {
  const skip = (error: unknown) => {
    service.logger.warn('error while looking for media in a pdf', { error });
    return [];
  };
  try {
    const { mediaOfPage, openDocument } = await import('./pdf-media.ts');
    const document = await openDocument(bytes);
    return (number: number) => mediaOfPage(service, document, number, title).catch(skip);
  } catch (error) {
    skip(error);
    return null;
  }
}

export async function convertPdf(
  service: PlayContentService,
  title: string,
  bytes: Uint8Array,
  pageLimit: number,
  options: PdfOptions = {},
) {
  const { logger } = service;
  const { targetHeight: height = service.targetHeight, targetWidth: width = service.targetWidth } = options;
  logger.info('converting pdf to jpegs', { size: bytes.length });
  const warn = (error: unknown) => logger.warn('error converting pdf page', { error });
  const { pdfPages } = await import('../../lib/pdf/index.ts');
  const takesMedia = service.platform.isDesktopShell && !options.skipVideoExtraction;
  const mediaOf = takesMedia ? await findMedia(service, title, bytes) : null;

  const entries: Converted[] = [];
  for await (const { jpeg, number } of pdfPages(bytes, { height, width }, warn)) {
    if (number > pageLimit) {
      if (!options.hideWarningAtLimit) service.displayQueueLimitWarning();
      break;
    }
    const info = `(${number})`;
    entries.push({ type: 'image', data: await blobToDataUrl(jpeg), info });
    if (mediaOf) entries.push(...(await mediaOf(number)));
  }
  return entries;
}

export async function convertFile(service: PlayContentService, source: Source, room: number): Promise<Converted[]> {
  const { buffer, mime, title } = source;
  if (isPresentation(mime)) return convertPdf(service, title, await convertedDocument(service, source), room);
  if (mime === 'application/pdf') return convertPdf(service, title, buffer, room);
  if (mime.startsWith('image')) return [{ type: 'image', data: await convertImage(service, source) }];
  throw new UnsupportedFile(`unsupported mime "${mime}"`);
}
