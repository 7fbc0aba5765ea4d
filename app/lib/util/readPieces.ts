/**
 * Reads a file piece by piece. The reader gives null at the end. Where the browser can, all pieces come in the same
 * buffer, valid until the next is asked for: a film would otherwise fill the memory faster than it is cleaned.
 */
export function readPieces(blob: Blob, size: number) {
  let place = 0;
  let buffer = new ArrayBuffer(size);
  let stream: ReadableStreamBYOBReader | undefined;
  try {
    stream = blob.stream().getReader({ mode: 'byob' });
  } catch {
    // This browser fills only buffers of its own.
  }
  return async () => {
    if (stream) {
      const { value } = await stream.read(new Uint8Array(buffer), { min: size });
      if (!value?.length) return null;
      buffer = value.buffer;
      return value;
    }
    const piece = new Uint8Array(await blob.slice(place, place + size).arrayBuffer());
    place += size;
    return piece.length > 0 ? piece : null;
  };
}
