/** Files that the client fetches from servers, and those that it sends. */
import { openAsBlob } from 'node:fs';
import type { Transfer, Upload } from './api.ts';

export type Tell = (transfer: Transfer) => void;

/** In ms. A film comes in thousands of pieces. */
const PAUSE = 250;

/** Counts the bytes that pass through. Without a `total`, nobody can say how far they are. */
export function counted(total: number, tell: Tell) {
  let loaded = 0;
  let last = -Infinity;
  return new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(chunk, controller) {
      loaded += chunk.length;
      const now = performance.now();
      if (total && (loaded === total || now - last >= PAUSE)) {
        last = now;
        tell({ loaded, total });
      }
      controller.enqueue(chunk);
    },
  });
}

/** A form sends its files as streams, so the sending can be followed there. */
class CountedFile extends File {
  tell: Tell = () => {};

  override stream() {
    return super.stream().pipeThrough(counted(this.size, this.tell));
  }
}

export async function formFor({ filename, filePath, key, mimeType: type }: Upload, tell: Tell) {
  const file = new CountedFile([await openAsBlob(filePath, { type })], filename, { type });
  file.tell = tell;
  const form = new FormData();
  form.append(key, file);
  return form;
}
