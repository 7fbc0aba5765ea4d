import { Refusal, Reply } from '../reply.ts';
import type { Subject } from '../subject.ts';

/** What is behind a link that somebody wants to play: its title and a picture. */
export default {
  routes: {
    'GET video_thumbnails': async ({ base, query }) => {
      const url = query.get('url') ?? '';
      if (!url.startsWith(`${base}/`)) throw new Refusal(404, { error: 'There are only pictures of this backend.' });
      const response = await fetch(url);
      const type = response.headers.get('Content-Type') ?? '';
      return new Reply(new Uint8Array(await response.arrayBuffer()), type, response.status);
    },
  },
  rootRoutes: {
    'POST ytdl/process': ({ body }) => ({ title: new URL(body.url).pathname.slice(1), thumbnail: null, duration: 90 }),
  },
} satisfies Subject;
