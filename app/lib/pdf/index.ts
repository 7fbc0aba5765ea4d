import {
  AnnotationMode,
  getDocument,
  PDFWorker,
  RenderingCancelledException,
  type PDFDocumentProxy,
  type PDFPageProxy,
} from 'pdfjs-dist/legacy/build/pdf.mjs';
// This script reads PDF documents in a thread of its own. The build includes it, because not every web server sends the
// library's own file as a script.
import Reader from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?worker';
import readerAddress from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?worker&url';
import { jpegOf } from '../util/jpegOf.ts';
import { letterbox, resizeToTarget } from '../util/letterbox.ts';
import { loadWorker } from '../util/bringPart.ts';

interface Size {
  width: number;
  height: number;
}

type Place = Parameters<PDFPageProxy['render']>[0];

/** A note, a form field or a link on a page. */
interface Annotation {
  annotationFlags: number;
  id: string;
}

interface PdfPage {
  number: number;
  jpeg: Blob;
}

const JPEG_QUALITY = 0.8;
/** The flags "hidden" and "no view" of an annotation. */
const NOT_ON_SCREEN = 2 + 32;

/** The addresses of files that the library needs for some PDF documents, such as fonts. */
const ASSETS = new Map(
  Object.entries(
    import.meta.glob<string>('/node_modules/pdfjs-dist/{cmaps,standard_fonts,wasm}/*.{bcmap,pfb,ttf,wasm}', {
      eager: true,
      import: 'default',
      query: '?url',
    }),
  ).map(([path, address]) => [path.split('/').at(-1), address]),
);

async function load(name: string) {
  const response = await fetch(ASSETS.get(name) ?? '');
  if (!response.ok) throw new Error(`${name} could not be loaded`);
  return new Uint8Array(await response.arrayBuffer());
}

class FileFactory {
  fetch = ({ filename }: { filename: string }) => load(filename);
}

class CMapFactory {
  fetch = async ({ name }: { name: string }) => ({ cMapData: await load(`${name}.bcmap`), isCompressed: true });
}

/**
 * Draws a page. The library waits for the browser's frames, which don't come while the client isn't visible. It needs
 * none when it draws for a printer.
 */
async function render(pdf: PDFDocumentProxy, page: PDFPageProxy, place: Place): Promise<void> {
  if (document.hidden) {
    // A printer gets other notes and form fields than the screen, unless the document's storage says which.
    for (const { annotationFlags, id } of (await page.getAnnotations({ intent: 'any' })) as Annotation[]) {
      pdf.annotationStorage.setValue(id, { noPrint: (annotationFlags & NOT_ON_SCREEN) !== 0 });
    }
    await page.render({ ...place, annotationMode: AnnotationMode.ENABLE_STORAGE, intent: 'print' }).promise;
    return;
  }
  const drawing = page.render(place);
  const stop = () => drawing.cancel();
  document.addEventListener('visibilitychange', stop);
  try {
    await drawing.promise;
  } catch (error) {
    if (!(error instanceof RenderingCancelledException)) throw error;
    await render(pdf, page, place);
  } finally {
    document.removeEventListener('visibilitychange', stop);
  }
}

async function draw(pdf: PDFDocumentProxy, number: number, target: Size) {
  const page = await pdf.getPage(number);
  const original = page.getViewport({ scale: 1 });
  // Draw the page in its final size, because letters blur when a picture is enlarged.
  const size = resizeToTarget(original.width, original.height, target.width, target.height);
  const canvas = document.createElement('canvas');
  Object.assign(canvas, size);
  await render(pdf, page, { canvas, viewport: page.getViewport({ scale: size.width / original.width }) });
  page.cleanup();
  return jpegOf(letterbox(canvas, size, target), JPEG_QUALITY);
}

/**
 * Draws the pages of a document one after the other, and only as long as the caller asks for more. Pages that can't be
 * drawn are left out. Rejects when the bytes are no document, or when no page can be drawn.
 */
export async function* pdfPages(
  bytes: Uint8Array,
  target: Size,
  onFailure: (error: unknown) => void,
): AsyncGenerator<PdfPage> {
  await loadWorker(readerAddress);
  const reader = new Reader();
  const worker = PDFWorker.create({ port: reader });
  // Copy the bytes, because the worker takes them over and the caller would lose them.
  const loading = getDocument({
    CMapReaderFactory: CMapFactory,
    StandardFontDataFactory: FileFactory,
    WasmFactory: FileFactory,
    data: bytes.slice(),
    isEvalSupported: false,
    worker,
  });
  try {
    const pdf = await loading.promise;
    let isAnyDrawn = false;
    for (let number = 1; number <= pdf.numPages; number++) {
      const jpeg = await draw(pdf, number, target).catch(onFailure);
      if (!jpeg) continue;
      isAnyDrawn = true;
      yield { number, jpeg };
    }
    if (!isAnyDrawn) throw new Error('no page can be drawn');
  } finally {
    await loading.destroy();
    worker.destroy();
    reader.terminate();
  }
}
