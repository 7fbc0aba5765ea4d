const HEAD_END = '\r\n\r\n';
const TYPE = 'Content-Type: application/octet-stream; charset=utf-8';

/** The part of a film that the box gets: the positions of its first and its last byte. */
interface FilmRange {
  start: number;
  end: number;
}

interface FilmAnswer {
  head: string;
  /** The part of the film that follows the head, or null when only the head is sent. */
  range: FilmRange | null;
  /** Tells whether the box may send another request on this connection. */
  staysOpen: boolean;
}

/**
 * Returns the part of the film that the box gets, or null when its request asks for an impossible part. In a request, 0
 * as the last byte stands for the film's end.
 */
function rangeOf(request: string, size: number): FilmRange | null {
  const [, first, last] = /^range: *bytes=(\d+)-(\d*) *$/im.exec(request) ?? [];
  const start = Number(first ?? 0);
  const end = Number(last ?? 0);
  if ((start && start >= size) || (end && (end >= size || end < start))) return null;
  // A box that asks from the start gets the whole film, even if it has asked for less. It stops reading when it has
  // enough.
  return start ? { start, end: end || size - 1 } : { start: 0, end: size - 1 };
}

/**
 * Answers a box that wants to play a film of this client. `size` is the film's size in bytes, or null when the film
 * can't be read.
 */
export function answerFilmRequest(request: string, size: number | null): FilmAnswer {
  const version = /HTTP\/(\d\.\d)/.exec(request)?.[1] ?? '1.1';
  const connection = /^connection: *(.*?) *$/im.exec(request)?.[1]?.toLowerCase();
  const keepsAlive = version === '1.0' ? connection === 'keep-alive' : connection !== 'close';
  const headOf = (status: string, length: number, ...more: string[]) =>
    [
      `HTTP/${version} ${status}`,
      'Server: duru-client',
      `Content-Length: ${length}`,
      'Accept-Ranges: bytes',
      `Connection: ${keepsAlive ? 'keep-alive' : 'close'}`,
      ...more,
    ].join('\r\n') + HEAD_END;

  // After a refusal the box may ask for something else on the same connection.
  const refuse = (status: string) => ({ head: headOf(status, 0), range: null, staysOpen: true });
  if (size === null) return refuse('500 Internal Server Error');
  const range = rangeOf(request, size);
  if (!range) return refuse('416 Range Not Satisfiable');
  const { start, end } = range;
  const head =
    start > 0
      ? headOf('206 Partial Content', end - start + 1, TYPE, `Content-Range: bytes ${start}-${end}/${size}`)
      : headOf('200 OK', size, TYPE);
  return { head, range: size > 0 ? range : null, staysOpen: keepsAlive };
}

/**
 * Splits what a box sends into requests. A request can arrive in several pieces, and a piece can hold several requests.
 */
export class FilmRequests {
  #text = '';

  /** The most letters in a request. The client closes a connection on which more arrive. */
  static longest = 65_536;

  /**
   * Adds the next text that the box has sent. Returns false if the unread text is now longer than a request may be, and
   * otherwise true.
   */
  add(text: string) {
    this.#text += text;
    return this.#text.length <= FilmRequests.longest;
  }

  next() {
    const end = this.#text.indexOf(HEAD_END);
    if (end < 0) return null;
    const request = this.#text.slice(0, end);
    this.#text = this.#text.slice(end + HEAD_END.length);
    return request;
  }
}
