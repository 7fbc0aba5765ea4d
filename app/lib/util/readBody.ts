import { inTime } from './inTime.ts';

/**
 * Reads a response's body. A large body may take long: this gives up only when nothing has arrived for `patience` ms.
 */
export async function readBody({ body, headers }: Response, patience: number) {
  const parts: BlobPart[] = [];
  const reader = body?.getReader();
  try {
    while (reader) {
      const { done, value } = await inTime(reader.read(), patience);
      if (done) break;
      parts.push(value);
    }
  } catch (error) {
    reader?.cancel().catch(() => undefined);
    throw error;
  }
  return new Blob(parts, { type: headers.get('Content-Type') ?? '' });
}
