/**
 * Plays a film of this computer on a box. The box names its requests on one connection, and for each of them it gets
 * another one to fetch the film through. So no port has to be open here, and no byte passes through the page.
 */
import { open, stat } from 'node:fs/promises';
import { connect, type Socket } from 'node:net';
import { pipeline } from 'node:stream/promises';

export interface Film {
  host: string;
  port: number;
  path: string;
}

const HEAD_END = '\r\n\r\n';
/** No request of a box is longer. Whoever sends more gets no answer. */
const LONGEST_HEAD = 65_536;

/** The bytes that a request wants, or null when the film has none there. Boxes mean nothing by a 0. */
export function rangeOf(head: string, size: number) {
  const [, first, last] = /^range: *bytes=(\d+)-(\d*) *$/im.exec(head) ?? [];
  const start = Number(first ?? 0);
  const end = Number(last ?? 0);
  if ((start && start >= size) || (end && (end >= size || end < start))) return null;
  // Who begins at the start gets the whole film, and reads until it has enough.
  return start ? { start, end: end || size - 1 } : { start: 0, end: size - 1 };
}

/** Answers one request, and tells whether the connection stays open for another. */
async function answer(socket: Socket, head: string, path: string) {
  const version = /HTTP\/(\d\.\d)/.exec(head)?.[1] ?? '1.1';
  const connection = /^connection: *(.*?) *$/im.exec(head)?.[1]?.toLowerCase();
  const staysOpen = version === '1.0' ? connection === 'keep-alive' : connection !== 'close';
  const send = (status: string, length: number, ...more: string[]) => {
    const lines = [
      `HTTP/${version} ${status}`,
      'Server: duru-client',
      `Content-Length: ${length}`,
      'Accept-Ranges: bytes',
      `Connection: ${staysOpen ? 'keep-alive' : 'close'}`,
      ...more,
    ];
    socket.write(lines.join('\r\n') + HEAD_END);
  };

  const file = await open(path).catch(() => null);
  const size = (await stat(path).catch(() => null))?.size;
  if (!file || size === undefined) {
    await file?.close();
    send('500 Internal Server Error', 0);
    return true;
  }
  const range = rangeOf(head, size);
  if (!range) {
    await file.close();
    send('416 Range Not Satisfiable', 0);
    return true;
  }
  const type = 'Content-Type: application/octet-stream; charset=utf-8';
  const { start, end } = range;
  if (start > 0) send('206 Partial Content', end - start + 1, type, `Content-Range: bytes ${start}-${end}/${size}`);
  else send('200 OK', size, type);
  if (size > 0) await pipeline(file.createReadStream({ start, end }), socket, { end: !staysOpen });
  else await file.close();
  return staysOpen;
}

function openTunnel({ host, port, path }: Film) {
  const socket = connect({ host, port });
  let text = '';
  let isAnswering = false;
  /** One after the other: the next request can arrive while a film is still being sent. */
  async function next() {
    const end = text.indexOf(HEAD_END);
    if (isAnswering || end < 0) return;
    const head = text.slice(0, end);
    text = text.slice(end + HEAD_END.length);
    isAnswering = true;
    const staysOpen = await answer(socket, head, path);
    isAnswering = false;
    if (staysOpen) await next();
  }
  socket.on('data', (data) => {
    text += data.toString('latin1');
    if (text.length > LONGEST_HEAD) socket.destroy();
    else next().catch(() => socket.destroy()); // the box has closed it: it has seen enough
  });
  socket.on('error', () => socket.destroy());
}

/** Resolves when the box is reached. `ended` tells that the box has closed the connection. */
export function serveFilm(film: Film, ended: () => void): Promise<void> {
  const control = connect({ host: film.host, port: film.port });
  let bytes = Buffer.alloc(0);
  control.on('data', (data) => {
    bytes = Buffer.concat([bytes, data]);
    // Each request has a number of four bytes, which only tells that there is one.
    for (; bytes.length >= 4; bytes = bytes.subarray(4)) openTunnel(film);
  });
  control.on('close', ended);
  return new Promise((resolve, reject) => control.once('connect', resolve).on('error', reject));
}
