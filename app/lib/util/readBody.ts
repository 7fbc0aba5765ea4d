import { inTime } from './inTime.ts';

/** A large body may take as long as it needs. Rejects when nothing more of it has come for so many ms. */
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
