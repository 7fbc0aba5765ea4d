/**
 * Plays a film of this computer on a box. The box names its requests on one connection, and for each of them it gets
 * another one to fetch the film through. So no port has to be open here, and no byte passes through the page.
 */
import { open } from 'node:fs/promises';
import { connect, type Socket } from 'node:net';
import { pipeline } from 'node:stream/promises';
import { answerFilmRequest, FilmRequests } from '../../app/lib/util/answerFilmRequest.ts';

export interface Film {
  host: string;
  port: number;
  path: string;
}

type Note = (message: string, details: object) => void;

/** Answers one request, and tells whether the connection stays open for another. */
async function answer(socket: Socket, request: string, path: string) {
  const file = await open(path).catch(() => null);
  const size = file ? (await file.stat()).size : null;
  const { head, range, staysOpen } = answerFilmRequest(request, size);
  socket.write(head);
  if (file && range) await pipeline(file.createReadStream(range), socket, { end: !staysOpen });
  else {
    await file?.close();
    if (!staysOpen) socket.end();
  }
  return staysOpen;
}

function openTunnel({ host, port, path }: Film, requestId: number, note: Note) {
  note('opening tunnel for request', { requestId });
  const socket = connect({ host, port });
  const requests = new FilmRequests();
  let isAnswering = false;
  /** One after the other: the next request can arrive while a film is still being sent. */
  async function next() {
    const request = isAnswering ? null : requests.next();
    if (request === null) return;
    isAnswering = true;
    const staysOpen = await answer(socket, request, path);
    isAnswering = false;
    if (staysOpen) await next();
  }
  socket.on('data', (data) => {
    if (!requests.add(data.toString('latin1'))) socket.destroy();
    else next().catch(() => socket.destroy()); // the box has closed it: it has seen enough
  });
  socket.on('error', (err) => {
    note('request error', { err: err.message, requestId });
    socket.destroy();
  });
  socket.on('close', () => note('request disconnected', { requestId }));
}

/** Resolves when the box is reached. `ended` tells that the box has closed the connection. */
export function serveFilm(film: Film, ended: () => void, note: Note = () => {}): Promise<void> {
  const control = connect({ host: film.host, port: film.port });
  let bytes = Buffer.alloc(0);
  control.on('data', (data) => {
    bytes = Buffer.concat([bytes, data]);
    // Each request has a number of four bytes. It tells that there is one, and names it in the log.
    for (; bytes.length >= 4; bytes = bytes.subarray(4)) openTunnel(film, bytes.readUInt32BE(), note);
  });
  control.on('close', ended);
  return new Promise((resolve, reject) => control.once('connect', resolve).on('error', reject));
}
