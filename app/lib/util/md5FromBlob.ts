import { nextTurn } from './nextTurn.ts';
import { readPieces } from './readPieces.ts';
import { toHex } from './toHex.ts';

const PIECE = 262_144;
/** Whenever the computation has run for this time, it pauses for a moment, so that the page doesn't freeze. */
const STRETCH_MS = 10;

/** Returns 32 lower-case hexadecimal digits. */
export async function md5FromBlob(blob: Blob) {
  const { md5 } = await import('@noble/hashes/legacy.js');
  const digest = md5.create();
  const read = readPieces(blob, PIECE);
  let begin = performance.now();
  for (let piece = await read(); piece; piece = await read()) {
    digest.update(piece);
    if (performance.now() - begin < STRETCH_MS) continue;
    await nextTurn();
    begin = performance.now();
  }
  return Array.from(digest.digest(), toHex).join('');
}
