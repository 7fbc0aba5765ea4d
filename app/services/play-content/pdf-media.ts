import { decodePDFRawStream, PDFDocument, PDFRawStream } from '@cantoo/pdf-lib';
import { fileTypeFromBuffer } from 'file-type';
import { VideoTypes } from '../../lib/enums/index.ts';
import { opaqueFile } from '../platform/index.ts';
import type { Converted } from './conversion.ts';
import type PlayContentService from './index.ts';
import { isAudioOrVideo } from './kinds.ts';

export const openDocument = (bytes: Uint8Array) => PDFDocument.load(bytes);

/** The type of a file shows in its first bytes. To unpack whole pictures would freeze the page for seconds. */
const SAMPLE_BYTES = 4100;

async function typeOf(stream: PDFRawStream) {
  try {
    return (await fileTypeFromBuffer(new Uint8Array(decodePDFRawStream(stream).getBytes(SAMPLE_BYTES))))?.mime;
  } catch {
    return undefined; // some contents of a PDF can't be decoded here, such as JPEG pictures
  }
}

/** Finds the sounds and videos on a page, and stores them as files in the cache. */
export async function mediaOfPage(service: PlayContentService, document: PDFDocument, number: number, title: string) {
  if (!document.getPage(number - 1).node.Annots()) return [];
  const alone = await PDFDocument.create();
  await alone.copyPages(document, [number - 1]);
  const info = `(${number})`;
  const found: Converted[] = [];
  for (const [, object] of alone.context.enumerateIndirectObjects()) {
    const mime = object instanceof PDFRawStream && (await typeOf(object));
    if (!mime || !isAudioOrVideo(mime)) continue;
    const bytes = decodePDFRawStream(object).decode();
    const content = { info, mime, originalHash: '', originalMime: 'application/pdf', title, type: VideoTypes.LOCAL };
    found.push({ type: VideoTypes.LOCAL, data: opaqueFile(await service.cacheVideo(content, bytes)), info });
  }
  return found;
}
