import { loadPart } from './loadPart.ts';
import { readPieces } from './readPieces.ts';
import { toHex } from './toHex.ts';

const PIECE = 262_144;
/** Whenever the computation has run for this time, it pauses for a moment, so that the page doesn't freeze. */
const STRETCH_MS = 10;

/** Lets the page do other work. A timer would make this last a second while the client isn't visible. */
const pause = () =>
  new Promise<void>((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });

/** Returns 32 lower-case hexadecimal digits. */
export async function md5FromBlob(blob: Blob) {
  const { md5 } = await loadPart(() => import('@noble/hashes/legacy.js'));
  const digest = md5.create();
  const read = readPieces(blob, PIECE);
  let begin = performance.now();
  for (let piece = await read(); piece; piece = await read()) {
    digest.update(piece);
    if (performance.now() - begin < STRETCH_MS) continue;
    await pause();
    begin = performance.now();
  }
  return Array.from(digest.digest(), toHex).join('');
}
