/** Reports the progress of the files that the client downloads and uploads. */
import { openAsBlob } from 'node:fs';
import type { Transfer, Upload } from './api.ts';

export type Tell = (transfer: Transfer) => void;

/** The shortest time between two reports. Only the last one can come sooner. */
const PAUSE_MS = 250;

/**
 * Counts the bytes that pass through, and reports the progress. If `total` is 0, the size is unknown, and it reports
 * nothing.
 */
export function counted(total: number, tell: Tell) {
  let loaded = 0;
  let last = -Infinity;
  return new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(chunk, controller) {
      loaded += chunk.length;
      const now = performance.now();
      if (total && (loaded === total || now - last >= PAUSE_MS)) {
        last = now;
        tell({ loaded, total });
      }
      controller.enqueue(chunk);
    },
  });
}

/**
 * A file that reports its progress while a form sends it. The form reads it as a stream, whose bytes can be counted.
 */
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
