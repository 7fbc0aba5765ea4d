/**
 * New boxes near a computer or phone, with their Wi-Fi networks. Each box opens a network of its own, and all boxes
 * have the same address: a device reaches the box whose network it has joined.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { isOwn } from '../visitors.ts';
import { NewBox, type NewBoxOptions } from './box.ts';

export { FACTORY_PASSWORD, type NewBox } from './box.ts';

/** The network of the school. The device uses it whenever it hasn't joined the network of a box. */
const HOME_NETWORK = 'School';

/** Requests to the device's simulated Wi-Fi, such as "POST join". */
type Wishes = Record<string, (wish: { network: string; password: string }) => { status?: number; answer?: object }>;

export class NewBoxes {
  boxes: NewBox[];
  url = '';

  #joined?: NewBox;
  #http = createServer((request, response) => {
    this.#answer(request, response).catch(() => request.socket.destroy());
  });

  #wishes: Wishes = {
    'GET networks': () => ({ answer: { current: this.current, networks: this.networks } }),
    'POST join': ({ network, password }) => {
      const box = this.#inRange.find((one) => one.network === network);
      if (!box) return { status: 404 };
      if (box.password !== password) return { status: 403 };
      this.#joined = box;
      return {};
    },
    'POST forget': ({ network }) => {
      if (this.current === network) this.#joined = undefined;
      return {};
    },
  };

  constructor(boxes: NewBoxOptions[]) {
    this.boxes = boxes.map((options) => new NewBox(options));
  }

  get #inRange() {
    return this.boxes.filter(({ isInService, isLost }) => !isInService && !isLost);
  }

  get networks() {
    return [HOME_NETWORK, ...this.#inRange.map(({ network }) => network), 'Café next door'];
  }

  get #reached() {
    return this.#joined && this.#inRange.includes(this.#joined) ? this.#joined : undefined;
  }

  get current() {
    return this.#reached?.network ?? HOME_NETWORK;
  }

  async start() {
    await new Promise<void>((resolve, reject) => this.#http.once('error', reject).listen(0, '127.0.0.1', resolve));
    this.url = `http://127.0.0.1:${(this.#http.address() as AddressInfo).port}`;
    return this;
  }

  async close() {
    this.#http.closeAllConnections();
    await new Promise((resolve) => this.#http.close(resolve));
  }

  async #answer(request: IncomingMessage, response: ServerResponse) {
    if (!isOwn(request.headers)) return void response.writeHead(403).end();
    const [, wanted] = /^\/air\/(.*)$/.exec(request.url ?? '') ?? [];
    if (wanted === undefined) {
      // While the device is in the school's network, the address of new boxes belongs to nobody.
      if (this.#reached) await this.#reached.answer(request, response);
      else request.socket.destroy();
      return;
    }
    const wish = this.#wishes[`${request.method} ${wanted}`];
    const body = request.method === 'POST' ? await json(request) : {};
    const { answer = {}, status = 200 } = wish?.(body as never) ?? { status: 404 };
    response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(answer));
  }
}

export const startNewBoxes = (boxes: NewBoxOptions[]) => new NewBoxes(boxes).start();
