import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { control } from './control.ts';
import type { Box } from './index.ts';
import { toPng } from './picture.ts';
import { Refusal } from './types.ts';

const PREVIEW_WIDTH = 640;
const PREVIEW_PAUSE = 250;

/** A hidden stream as a picture that renews itself, for the one who looks before the class does. */
async function preview({ room }: Box, id: string, response: ServerResponse) {
  const part = 'picture';
  response.writeHead(200, { 'Content-Type': `multipart/x-mixed-replace; boundary=${part}` });
  while (!response.destroyed && room.displays.some((display) => display.id === id)) {
    const picture = room.pictures.get(id);
    if (picture) {
      response.write(`--${part}\r\nContent-Type: image/png\r\n\r\n`);
      response.write(await toPng(picture, PREVIEW_WIDTH));
      response.write('\r\n');
    }
    await wait(PREVIEW_PAUSE);
  }
  response.end();
}

/** Whether a page of some other server is behind it. */
export const isForeign = ({ headers: { host, origin } }: IncomingMessage) =>
  origin !== undefined && origin !== `http://${host}`;

async function readJson(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  const text = Buffer.concat(chunks).toString();
  return text ? JSON.parse(text) : {};
}

async function steer(box: Box, command: string, request: IncomingMessage) {
  const isNear = /^(::ffff:)?127\.|^::1$/.test(request.socket.remoteAddress ?? '');
  if (!isNear || isForeign(request)) return { status: 403, body: {} };
  try {
    const body = await control(box, command, await readJson(request));
    return { status: body === undefined ? 404 : 200, body: body ?? {} };
  } catch (error) {
    if (error instanceof Refusal) return { status: 409, body: { reason: error.message } };
    return { status: 400, body: { reason: String(error) } };
  }
}

/** What a box answers besides its link: where a client is, previews, its page, and whoever steers it. */
export async function answerWeb(box: Box, request: IncomingMessage, response: ServerResponse) {
  const { headers, method = 'GET', socket, url = '/' } = request;
  const [path = '/'] = url.split('?');
  response.setHeader('Access-Control-Allow-Origin', headers.origin ?? '*');
  response.setHeader('Access-Control-Allow-Headers', 'Content-Type');
  if (method === 'OPTIONS') return void response.writeHead(204).end();

  const [, area, rest = ''] = /^\/(control|preview)\/(.+)$/.exec(path) ?? [];
  if (area === 'preview') return preview(box, rest, response);
  const reply =
    area === 'control'
      ? await steer(box, `${method} ${rest}`, request)
      : path === '/reflect' && { status: 200, body: { connectivity: { client_ip: socket.remoteAddress } } };
  if (!reply) return box.page.answer(path, response);
  response.writeHead(reply.status, { 'Content-Type': 'application/json' }).end(JSON.stringify(reply.body));
}
