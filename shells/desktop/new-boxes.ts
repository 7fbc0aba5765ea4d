/**
 * Sends requests to new boxes, which all have the same address in their own network. The page can't do that itself,
 * because new boxes don't allow requests from the client's origin.
 */
import { networkInterfaces } from 'node:os';
import type { HostApi } from './api.ts';

const CONSOLE = 'http://192.168.123.1/';
/**
 * How long a box may take to answer a ping: a box that restarts may accept the ping and never answer it. Other requests
 * may take longer.
 */
const PING_TIMEOUT_MS = 15_000;

const simulated = process.env.DURU_NEW_BOXES;

/** Returns the address to which a request really goes. Requests to simulated new boxes go to the simulation. */
export const reachable = (url: string) =>
  simulated && url.startsWith(CONSOLE) ? `${simulated}/${url.slice(CONSOLE.length)}` : url;

export const newBoxes: HostApi['newBoxes'] = {
  async ask({ body, headers, method, url }) {
    if (!url.startsWith(CONSOLE)) throw new Error('no new box has this address');
    const signal = url === `${CONSOLE}ping` ? AbortSignal.timeout(PING_TIMEOUT_MS) : undefined;
    const response = await fetch(reachable(url), { body, headers, method, redirect: 'error', signal });
    return { status: response.status, text: await response.text() };
  },
  async adapters() {
    return Object.entries(networkInterfaces())
      .filter(([, addresses]) => addresses?.some(({ family, internal }) => family === 'IPv4' && !internal))
      .map(([name]) => name);
  },
};
