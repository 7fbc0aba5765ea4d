/** Loads a file with the browser, which knows the network's proxy and the school's own certificates. Node.js doesn't. */
import { Readable } from 'node:stream';
import type { Pipe } from './pipe.ts';

interface Page {
  session: string;
  target: string;
}

/** The browser hands over the file in parts of this size. */
const PART_BYTES = 1_000_000;

export async function fetchByBrowser(pipe: Pipe, { session, target }: Page, url: string): Promise<Response> {
  const options = { disableCache: true, includeCredentials: false };
  const { resource } = await pipe.send('Network.loadNetworkResource', { frameId: target, url, options }, session);
  const { httpStatusCode: status, netErrorName, stream: handle } = resource;
  if (!handle) throw new Error(status ? `the server answered ${status}` : netErrorName);

  async function* parts() {
    try {
      for (let isOver = false; !isOver;) {
        const part = await pipe.send('IO.read', { handle, size: PART_BYTES }, session);
        yield Buffer.from(part.data, part.base64Encoded ? 'base64' : 'utf8');
        isOver = part.eof;
      }
    } finally {
      pipe.tell('IO.close', { handle }, session);
    }
  }
  return new Response(Readable.toWeb(Readable.from(parts())) as never, { status });
}
