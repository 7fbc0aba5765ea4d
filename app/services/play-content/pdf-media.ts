import { decodePDFRawStream, PDFDocument, PDFRawStream } from '@cantoo/pdf-lib';
import { fileTypeFromBuffer } from 'file-type';
import { VideoTypes } from '../../lib/enums/index.ts';
import { opaqueFile } from '../platform/index.ts';
import type { Converted } from './conversion.ts';
import type PlayContentService from './index.ts';
import { isAudioOrVideo } from './kinds.ts';

export const openDocument = (bytes: Uint8Array) => PDFDocument.load(bytes);

function contentOf(stream: PDFRawStream) {
  try {
    return decodePDFRawStream(stream).decode();
  } catch {
    return null; // some contents of a PDF can't be decoded here, such as JPEG pictures
  }
}

/** Finds the sounds and videos on a page, and stores them as files in the cache. */
export async function mediaOfPage(service: PlayContentService, document: PDFDocument, number: number, title: string) {
  const alone = await PDFDocument.create();
  const [page] = await alone.copyPages(document, [number - 1]);
  if (!page?.node.Annots()) return [];
  const info = `(${number})`;
  const found: Converted[] = [];
  for (const [, object] of alone.context.enumerateIndirectObjects()) {
    const bytes = object instanceof PDFRawStream ? contentOf(object) : null;
    const mime = bytes && (await fileTypeFromBuffer(bytes))?.mime;
    if (!bytes || !mime || !isAudioOrVideo(mime)) continue;
    const content = { info, mime, originalHash: '', originalMime: 'application/pdf', title, type: VideoTypes.LOCAL };
    found.push({ type: VideoTypes.LOCAL, data: opaqueFile(await service.cacheVideo(content, bytes)), info });
  }
  return found;
}
