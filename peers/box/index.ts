/**
 * A room's box for development and for tests, on the wire as the real one: it lets clients in, obeys them, decodes
 * their streams, and serves a page with the displays as people in the room see them.
 */
import { createServer } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import listen, { type Socket } from 'socket.io-2';
import { Door } from './door.ts';
import { featuresOf, type Profile } from './features.ts';
import { DisplayPage } from './page/index.ts';
import { displayRequests } from './requests/displays.ts';
import { roomRequests } from './requests/room.ts';
import { Room, type RoomOptions } from './room.ts';
import { Refusal, type Device, type Person } from './types.ts';

export { colourOf } from './receiver.ts';
export type { Display } from './types.ts';

/** Every client knows this port by heart; a box of its own needs an address of its own. */
const PORT = 12_800;

export interface BoxOptions extends RoomOptions {
  host?: string;
  profile?: Profile;
  /** Who may enter, by e-mail. */
  people?: (email: string) => Person | undefined;
}

/** Trouble on demand, for each request by its name. */
export interface Fault {
  refuse?: string;
  delay?: number;
  silent?: boolean;
}

const HANDLERS = { ...displayRequests, ...roomRequests };
const teacher = (email: string): Person => ({ name: email.split('@')[0] ?? email, presenter: true });

export class Box {
  room: Room;
  door: Door;
  profile: Profile;
  faults: Record<string, Fault> = {};
  /** What clients have sent, in order. */
  log: { name: string; data: Record<string, unknown>; at: number }[] = [];
  url: string;

  #host: string;
  #sockets = new Set<Socket>();
  #close?: () => Promise<void>;

  constructor({ host = '127.0.0.1', people = teacher, profile = 'current', ...room }: BoxOptions = {}) {
    this.#host = host;
    this.url = `http://${host}:${PORT}`;
    this.profile = profile;
    this.room = new Room(room);
    this.door = new Door(people);
  }

  async start() {
    const page = new DisplayPage(this.room);
    const server = createServer(page.answer);
    page.attach(server);
    const link = listen(server, { serveClient: false, transports: ['polling'] });
    link.on('connection', (socket) => this.#welcome(socket));
    await new Promise<void>((resolve, reject) => server.once('error', reject).listen(PORT, this.#host, resolve));
    this.#close = async () => {
      page.close();
      this.dropLinks();
      link.close();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    };
    return this;
  }

  async close() {
    await this.#close?.();
    this.#close = undefined;
    this.room.reset();
  }

  /** As after a power cut: nobody is in the room, and nothing is shown. */
  async restart(pause = 0) {
    await this.close();
    await wait(pause);
    await this.start();
  }

  reset(profile: Profile = 'current') {
    this.profile = profile;
    this.faults = {};
    this.dropLinks();
    this.door.reset();
    this.room.reset();
    this.log = [];
  }

  /** The network fails for a moment; clients come back by themselves. */
  dropLinks() {
    for (const socket of this.#sockets) socket.conn.close();
  }

  /** The requests that came, by name; those that come all the time are left out. */
  get requests() {
    return this.log
      .map(({ name }) => name)
      .filter((name) => name !== 'stream_network_stats' && name !== 'webrtc_message');
  }

  #welcome(socket: Socket) {
    this.#sockets.add(socket);
    let device: Device | undefined;
    socket.on('disconnect', () => {
      this.#sockets.delete(socket);
      if (device) this.room.leave(device);
    });
    socket.use(([name, record], next) => {
      const data = (record ?? {}) as Record<string, unknown>;
      this.log.push({ name, data, at: performance.now() });
      if (name === 'handshake' || name === 'handshake_guest') {
        void this.#answer(socket, name, data, () => {
          const { room_code_token, ...entered } = this.#enter(socket, name, data);
          device = entered.device;
          return { features: featuresOf(this.profile), id: device.id, room_code_token };
        }).then(() => device && this.room.join(device));
      } else if (name !== 'disconnecting') void this.#obey(socket, name, data, device);
      next();
    });
  }

  #enter(socket: Socket, name: string, data: Record<string, unknown>) {
    const isGuest = name === 'handshake_guest';
    const { person, room_code_token } = this.door.enter(data, isGuest);
    const device: Device = {
      ...person,
      features: data.features as string[],
      id: String(data.session_id),
      platform: String(data.platform),
      socket,
      userId: String(isGuest ? data.code : data.email),
      userType: isGuest ? 'guest' : 'user',
    };
    return { device, room_code_token };
  }

  async #obey(socket: Socket, name: string, data: Record<string, unknown>, device?: Device) {
    const later: (() => void)[] = [];
    await this.#answer(socket, name, data, () => {
      const handler = HANDLERS[name];
      if (!device) throw new Refusal('unauthenticated');
      if (!handler) throw new Refusal('parameters');
      return handler(this.room, { afterReply: (task) => later.push(task), data, device });
    });
    for (const task of later) task();
  }

  async #answer(
    socket: Socket,
    name: string,
    { request_id }: Record<string, unknown>,
    work: () => object | void | Promise<object | void>,
  ) {
    const { delay, refuse, silent } = this.faults[name] ?? {};
    if (delay) await wait(delay);
    if (silent) return;
    try {
      if (refuse) throw new Refusal(refuse);
      socket.emit(name, { request_id, success: true, ...(await work()) });
    } catch (error) {
      const { details, message } = error instanceof Refusal ? error : new Refusal('internal');
      if (!(error instanceof Refusal)) console.error(`the box failed at ${name}`, error);
      socket.emit(name, { request_id, success: false, reason: message, ...details });
    }
  }
}

export const startBox = (options?: BoxOptions) => new Box(options).start();
