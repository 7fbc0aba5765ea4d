import type { IncomingHttpHeaders } from 'node:http';

const THIS_COMPUTER = /^(127(\.\d{1,3}){3}|localhost|([a-z0-9-]+\.)+localhost)$/i;

function hostOf(address: string) {
  return URL.canParse(address) ? new URL(address).hostname : '';
}

/**
 * Whether a request comes from this computer's own pages or programs. Any web page in the browser can send requests to
 * 127.0.0.1, and its `Origin` header shows it. A page whose own name was made to point to 127.0.0.1 counts as the same
 * origin, but sends that name in `Host`.
 */
export const isNear = ({ host = '', origin }: IncomingHttpHeaders) =>
  THIS_COMPUTER.test(hostOf(`http://${host}`)) && (origin === undefined || THIS_COMPUTER.test(hostOf(origin)));

/** Whether a request comes from a page of the same server, or from no page at all. */
export const isOwn = (headers: IncomingHttpHeaders) =>
  isNear(headers) && (headers.origin === undefined || headers.origin === `http://${headers.host}`);
