import {
  decodePDFRawStream,
  PDFArray,
  PDFDict,
  PDFDocument,
  PDFName,
  PDFPageLeaf,
  PDFPageTree,
  PDFRawStream,
  PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib';
import { fileTypeFromBuffer } from 'file-type';
import { VideoTypes } from '../../lib/enums/index.ts';
import { opaqueFile } from '../platform/index.ts';
import type { Converted } from './conversion.ts';
import type PlayContentService from './index.ts';
import { isAudioOrVideo } from './kinds.ts';

export const openDocument = (bytes: Uint8Array) => PDFDocument.load(bytes);

/** The type of a file shows in its first bytes. To unpack whole pictures would freeze the page for seconds. */
const SAMPLE_BYTES = 4100;

/** The annotations that can play something. */
const PLAYERS = new Set(['FileAttachment', 'Movie', 'RichMedia', 'Screen', 'Sound'].map((name) => PDFName.of(name)));
const PARENT = PDFName.of('Parent');

async function typeOf(stream: PDFRawStream) {
  try {
    return (await fileTypeFromBuffer(new Uint8Array(decodePDFRawStream(stream).getBytes(SAMPLE_BYTES))))?.mime;
  } catch {
    return undefined; // some contents of a PDF can't be decoded here, such as JPEG pictures
  }
}

/** Finds all that an object consists of. Leaves out the pages to which its links lead. */
function partsOf({ context }: PDFDocument, whole: PDFArray) {
  const parts = new Set<unknown>([whole]);
  for (const part of parts) {
    if (part instanceof PDFPageLeaf || part instanceof PDFPageTree) continue;
    if (part instanceof PDFRef) parts.add(context.lookup(part));
    else if (part instanceof PDFStream) parts.add(part.dict);
    else if (part instanceof PDFArray) for (const each of part.asArray()) parts.add(each);
    else if (part instanceof PDFDict) for (const [key, value] of part.entries()) if (key !== PARENT) parts.add(value);
  }
  return parts;
}

/** Finds the sounds and videos on a page, and stores them as files in the cache. */
export async function mediaOfPage(service: PlayContentService, document: PDFDocument, number: number, title: string) {
  const found: Converted[] = [];
  const annotations = document.getPage(number - 1).node.Annots();
  const playsSomething = annotations?.asArray().some((each) => {
    const annotation = document.context.lookup(each);
    return annotation instanceof PDFDict && PLAYERS.has(annotation.get(PDFName.of('Subtype')) as PDFName);
  });
  if (!annotations || !playsSomething) return found;
  const info = `(${number})`;
  for (const part of partsOf(document, annotations)) {
    const mime = part instanceof PDFRawStream && (await typeOf(part));
    if (!mime || !isAudioOrVideo(mime)) continue;
    const bytes = decodePDFRawStream(part).decode();
    const content = { info, mime, originalHash: '', originalMime: 'application/pdf', title, type: VideoTypes.LOCAL };
    found.push({ type: VideoTypes.LOCAL, data: opaqueFile(await service.cacheVideo(content, bytes)), info });
  }
  return found;
}
