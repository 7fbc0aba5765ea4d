import { Readable } from 'node:stream';
import type { ReadableStream } from 'node:stream/web';

/** The answer to a request for a film, or for a part of it. */
export interface Part {
  status: number;
  headers: Record<string, string | undefined>;
  body: Readable;
}

/** Fetches a film. `range` is as browsers ask for it: "bytes=100-199". */
export type Film = (range?: string) => Promise<Part>;

/** The box stops waiting for a web server that doesn't answer within this time. */
const TIMEOUT_MS = 10_000;

export async function fetchLink(url: string, headers: Record<string, string> = {}, range?: string): Promise<Part> {
  const giveUp = new AbortController();
  const timer = setTimeout(() => giveUp.abort(), TIMEOUT_MS);
  try {
    const wanted = range ? { ...headers, Range: range } : headers;
    const response = await fetch(url, { headers: wanted, signal: giveUp.signal });
    const body = response.body ? Readable.fromWeb(response.body as ReadableStream) : Readable.from([]);
    return { status: response.status, headers: Object.fromEntries(response.headers), body };
  } finally {
    clearTimeout(timer);
  }
}

/** Reads some bytes of a film, and stops the transfer when it has them. */
async function read(film: Film, start: number, length: number) {
  const { body, status } = await film(`bytes=${start}-${start === 0 ? '' : start + length - 1}`);
  if (status !== 200 && status !== 206) {
    body.destroy();
    throw new Error(`no film: ${status}`);
  }
  const skipped = status === 206 ? 0 : start;
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of body) {
    chunks.push(chunk as Buffer);
    size += (chunk as Buffer).length;
    if (size >= skipped + length) break;
  }
  return Buffer.concat(chunks).subarray(skipped, skipped + length);
}

const HEAD = 65_536;
const WEBM = 0x1a45dfa3;

/** The length of a WebM film in seconds. In the file, each value stands behind its mark and a byte for its size. */
function webmDuration(head: Buffer) {
  const scaleAt = head.indexOf(Buffer.from([0x2a, 0xd7, 0xb1, 0x83]));
  const scale = scaleAt < 0 ? 1_000_000 : head.readUIntBE(scaleAt + 4, 3);
  const long = head.indexOf(Buffer.from([0x44, 0x89, 0x88]));
  if (long >= 0) return (head.readDoubleBE(long + 3) * scale) / 1e9;
  const short = head.indexOf(Buffer.from([0x44, 0x89, 0x84]));
  return short < 0 ? undefined : (head.readFloatBE(short + 3) * scale) / 1e9;
}

/**
 * The length of an MP4 film in seconds. The file is a row of parts, each with its size and name. The part with the
 * duration ("moov") can be the last.
 */
async function mp4Duration(film: Film) {
  for (let at = 0, count = 0; count < 20; count += 1) {
    const head = await read(film, at, 16);
    if (head.length < 16) return undefined;
    const [size, name] = [head.readUInt32BE(0), head.toString('latin1', 4, 8)];
    if (name === 'moov') {
      const index = await read(film, at, 1024);
      const found = index.indexOf('mvhd') + 4;
      if (found < 4) return undefined;
      const isLong = index[found] === 1;
      const scale = index.readUInt32BE(found + (isLong ? 20 : 12));
      return (isLong ? Number(index.readBigUInt64BE(found + 24)) : index.readUInt32BE(found + 16)) / scale;
    }
    const step = size === 1 ? Number(head.readBigUInt64BE(8)) : size;
    if (step < 8) return undefined;
    at += step;
  }
  return undefined;
}

/** The bit rates of MP3 files in kbit/s, by the number in the head of their frames. */
const MP3_RATES = [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320];
const MP3_FRAME = /\xff[\xfa\xfb](.)/s;

/** The bytes per second of a WAV or MP3 file, from which its length is computed. Undefined for other files. */
function bytesPerSecond(head: Buffer) {
  const text = head.toString('latin1');
  if (/^RIFF....WAVE/s.test(text)) return head.readUInt32LE(28);
  if (!/^(?:ID3|\xff[\xfa\xfb])/.test(text)) return undefined;
  // A cover picture can stand before the sound and hide the bit rate. Then assume 128 kbit/s.
  const [, rate = '\x90'] = MP3_FRAME.exec(text) ?? [];
  return (MP3_RATES[rate.charCodeAt(0) >> 4] ?? 0) * 125;
}

async function sizeOf(film: Film) {
  const { body, headers } = await film('bytes=0-');
  body.destroy();
  return Number(headers['content-length']);
}

/** The length of a film in seconds. Undefined when the film doesn't say it; rejects when there is no film. */
export async function durationOf(film: Film) {
  const head = await read(film, 0, HEAD);
  const rate = bytesPerSecond(head);
  if (rate) return (await sizeOf(film)) / rate;
  if (head.toString('latin1', 0, 4) === 'OggS') return undefined;
  if (head.length > 4 && head.readUInt32BE(0) === WEBM) return webmDuration(head);
  if (head.toString('latin1', 4, 8) === 'ftyp') return mp4Duration(film);
  throw new Error('no kind of film that the box knows');
}
