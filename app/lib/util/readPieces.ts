/**
 * The streams whose next piece is on its way. Nothing else holds a stream meanwhile: the browser may clear it away with
 * the unused memory, and the piece would never come.
 */
const awaited = new Set<ReadableStreamBYOBReader>();

/**
 * Returns a function that reads the next piece of a file, and gives null at the end. Where the browser can, all pieces
 * share a buffer: a piece is valid only until the next one is read. With new buffers, a film would fill the memory
 * faster than the browser frees it.
 */
export function readPieces(blob: Blob, size: number) {
  let place = 0;
  let buffer = new ArrayBuffer(size);
  let stream: ReadableStreamBYOBReader | undefined;
  try {
    stream = blob.stream().getReader({ mode: 'byob' });
  } catch {
    // This browser can't read a file into a buffer that we give it. The code below reads each piece into a new buffer.
  }
  return async () => {
    if (stream) {
      awaited.add(stream);
      const { value } = await stream.read(new Uint8Array(buffer), { min: size }).finally(() => awaited.delete(stream));
      if (!value?.length) return null;
      buffer = value.buffer;
      return value;
    }
    const piece = new Uint8Array(await blob.slice(place, place + size).arrayBuffer());
    place += size;
    return piece.length > 0 ? piece : null;
  };
}
