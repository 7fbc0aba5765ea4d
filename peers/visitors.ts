import type { IncomingHttpHeaders } from 'node:http';

const THIS_COMPUTER = /^(127(\.\d{1,3}){3}|localhost|([a-z0-9-]+\.)+localhost)$/i;

function hostOf(address: string) {
  return URL.canParse(address) ? new URL(address).hostname : '';
}

/**
 * Whether a request comes from this computer's own pages or programs. Any page that somebody has open can send
 * requests to 127.0.0.1. Its origin gives it away, or, when its own name was made to point here, the name that it asks
 * for.
 */
export const isNear = ({ host = '', origin }: IncomingHttpHeaders) =>
  THIS_COMPUTER.test(hostOf(`http://${host}`)) && (origin === undefined || THIS_COMPUTER.test(hostOf(origin)));

/** Whether it comes from a page of the peer itself, or from no page at all. */
export const isOwn = (headers: IncomingHttpHeaders) =>
  isNear(headers) && (headers.origin === undefined || headers.origin === `http://${headers.host}`);
