/**
 * Plays a film of this computer on a box. The host opens all connections to the box, so no port has to be open on this
 * computer. The film doesn't pass through the page.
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

/** After this time without a word from the box, the system asks whether it is still there. */
const KEEP_ALIVE_MS = 10_000;

type Note = (message: string, details: object) => void;

/** Answers one request. Returns whether the connection stays open for another request. */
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
  /** Answers the requests one after the other, because the next one can arrive while the film is still being sent. */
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
    else next().catch(() => socket.destroy()); // the box has seen enough and closed the connection
  });
  socket.on('error', (err) => {
    note('request error', { err: err.message, requestId });
    socket.destroy();
  });
  socket.on('close', () => note('request disconnected', { requestId }));
}

/**
 * Lets a box play a film of this computer. Resolves when the box is reached. `ended` is called when the connection to
 * the box is closed.
 */
export function serveFilm(film: Film, ended: () => void, note: Note = () => {}): Promise<void> {
  // A box that has lost its power doesn't close the connection. Only with `keepAlive`, the system notices that it is gone,
  // and the computer may sleep again.
  const control = connect({ host: film.host, port: film.port, keepAlive: true, keepAliveInitialDelay: KEEP_ALIVE_MS });
  let bytes = Buffer.alloc(0);
  control.on('data', (data) => {
    bytes = Buffer.concat([bytes, data]);
    // The box asks for each further connection with a number of four bytes. The number matters only for the log.
    for (; bytes.length >= 4; bytes = bytes.subarray(4)) openTunnel(film, bytes.readUInt32BE(), note);
  });
  control.on('close', ended);
  return new Promise((resolve, reject) => control.once('connect', resolve).on('error', reject));
}
