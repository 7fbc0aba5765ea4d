/*
 * Serves the sample video with its subtitles and picture, whole or in parts, and describes it to
 * users who play it by its link. One table of media drives both: it supplies the title and length,
 * and it also decides which file names can be served.
 */
import { readFileSync } from 'node:fs';
import { found, Refusal, Reply } from '../../reply.ts';
import type { Call, Subject } from '../../subject.ts';

interface Media {
  title: string;
  /** The length of the video in seconds. */
  duration: number;
  thumbnail: string;
  subtitles: string;
}

const MEDIA = new Map<string, Media>([
  [
    'eruption.webm',
    { title: 'How Volcanoes Erupt', duration: 12, subtitles: 'eruption.vtt', thumbnail: 'eruption.jpg' },
  ],
]);

const TYPES: Record<string, string> = { jpg: 'image/jpeg', vtt: 'text/vtt', webm: 'video/webm' };

/** Browsers ask for a part of a video when the user jumps to another position. */
export function partOf(file: Buffer, type: string, range: unknown) {
  // A missing header becomes the text `undefined`, which doesn't match, so the whole file is sent.
  // The same happens for forms such as `bytes=-500`.
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(String(range)) ?? [];
  if (from === undefined) return new Reply(file, type, 200, { 'Accept-Ranges': 'bytes' });
  // The end of a range is inclusive. For a file of 1000 bytes, `bytes=900-` gives an end of 999, a
  // part of 100 bytes and the header `bytes 900-999/1000`.
  const end = Math.min(to ? Number(to) : Infinity, file.length - 1);
  const part = file.subarray(Number(from), end + 1);
  return new Reply(part, type, 206, { 'Content-Range': `bytes ${from}-${end}/${file.length}` });
}

function serve({ headers, params: { name = '' } }: Call) {
  const type = found(TYPES[name.split('.').at(-1) ?? '']);
  // Only names from the table are read from disk, so other files in this folder aren't served.
  const known = [...MEDIA].flatMap(([file, { subtitles, thumbnail }]) => [file, subtitles, thumbnail]);
  return partOf(
    readFileSync(new URL(found(known.find((file) => file === name)), import.meta.url)),
    type,
    headers.range,
  );
}

/** Sample videos, and the title and length of a video that a user wants to play by its link. */
export default {
  routes: {
    'GET video_thumbnails': async ({ base, query }) => {
      const url = query.get('url') ?? '';
      // The slash matters: without it, a base that ends in port 80 would also match port 8080.
      if (!url.startsWith(`${base}/`)) throw new Refusal(404, { error: 'There are only pictures of this backend.' });
      const response = await fetch(url);
      const type = response.headers.get('Content-Type') ?? '';
      return new Reply(new Uint8Array(await response.arrayBuffer()), type, response.status);
    },
  },
  rootRoutes: {
    'GET media/:name': serve,
    'POST ytdl/process': ({ base, body }) => {
      const { duration, thumbnail, title } = found(MEDIA.get(String(body.url).replace(`${base}/media/`, '')));
      return { duration, thumbnail: `${base}/media/${thumbnail}`, title };
    },
  },
} satisfies Subject;
