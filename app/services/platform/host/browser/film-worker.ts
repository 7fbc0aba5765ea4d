/**
 * Sends a film to a box. The worker first opens a control connection. Through it, the box sends a number each time it
 * needs another connection. The worker opens that connection, and the box fetches the film through it.
 */
import { answerFilmRequest, FilmRequests } from '../../../../lib/util/answerFilmRequest.ts';
import { readPieces } from '../../../../lib/util/readPieces.ts';

const SLICE = 65_536;
/** The worker waits while more bytes than this are unsent. Otherwise a slow box would let the memory fill up. */
const MOST_WAITING = 16 * SLICE;
const PAUSE_MS = 5;
const NUMBER_SIZE = 4;

/**
 * What the worker tells the page: the box was reached, the control connection is closed, or all connections are closed.
 * It also sends lines for the log.
 */
export type FilmNews = 'reached' | 'ended' | 'idle' | FilmLog;

interface FilmLog {
  level: 'info' | 'warn';
  text: string;
  requestId: number;
}

const tell = (news: FilmNews) => postMessage(news);

let connections = 0;

function connect(address: string, closed = () => {}) {
  const socket = new WebSocket(address);
  socket.binaryType = 'arraybuffer';
  connections += 1;
  socket.onclose = () => {
    closed();
    connections -= 1;
    if (connections === 0) tell('idle');
  };
  return socket;
}

/** Waits for a moment. The client's own function `sleep` would load the client's framework into the worker. */
const pause = () => new Promise((resolve) => setTimeout(resolve, PAUSE_MS));

const isOpen = (socket: WebSocket) => socket.readyState === WebSocket.OPEN;

async function sendPart(socket: WebSocket, film: Blob, start: number, end: number) {
  const read = readPieces(film.slice(start, end + 1), SLICE);
  for (let slice = await read(); slice && isOpen(socket); slice = await read()) {
    socket.send(slice);
    while (socket.bufferedAmount > MOST_WAITING && isOpen(socket)) await pause();
  }
}

/** Tests whether the film can still be read. The user may have deleted or changed the file. */
const isReadable = (film: Blob) =>
  film
    .slice(0, 1)
    .arrayBuffer()
    .then(() => true)
    .catch(() => false);

function openTunnel(address: string, film: Blob, requestId: number) {
  tell({ level: 'info', text: 'opening tunnel for request', requestId });
  const socket = connect(address);
  socket.onerror = () => tell({ level: 'warn', text: 'request receive error', requestId });
  const requests = new FilmRequests();
  const decoder = new TextDecoder('latin1');
  let isAnswering = false;
  /** Answers one request after the other. The next request can arrive while the film is still being sent. */
  async function next() {
    const request = isAnswering ? null : requests.next();
    if (request === null) return;
    isAnswering = true;
    const { head, range, staysOpen } = answerFilmRequest(request, (await isReadable(film)) ? film.size : null);
    if (isOpen(socket)) socket.send(new TextEncoder().encode(head));
    else tell({ level: 'warn', text: 'request send error: no socket', requestId });
    if (range) await sendPart(socket, film, range.start, range.end);
    isAnswering = false;
    if (staysOpen) await next();
    else socket.close();
  }
  socket.onmessage = ({ data }: MessageEvent<ArrayBuffer | string>) => {
    const text = typeof data === 'string' ? data : decoder.decode(data);
    if (!requests.add(text)) socket.close();
    // Reading the film has failed. Close the connection, so that the box doesn't wait for the rest of the film.
    else next().catch(() => socket.close());
  };
}

function serve(address: string, film: Blob) {
  const control = connect(address, () => tell('ended'));
  let number: number[] = [];
  control.onopen = () => tell('reached');
  control.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
    // With each number, the box asks for a new connection. The log identifies the connection by this number. The bytes
    // of a number can arrive in several messages.
    for (const byte of new Uint8Array(data)) {
      number.push(byte);
      if (number.length < NUMBER_SIZE) continue;
      openTunnel(address, film, new DataView(Uint8Array.from(number).buffer).getUint32(0));
      number = [];
    }
  };
}

addEventListener('message', ({ data }: MessageEvent<{ address: string; film: Blob }>) =>
  serve(data.address, data.film),
);
