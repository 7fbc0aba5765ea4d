/**
 * A room's box for development and tests. It speaks the protocol of the real box: it lets clients in, obeys their
 * requests, decodes their streams, and serves a page that shows what the displays show.
 * Tests start it with `startBox()`, people with `npm start`.
 */
import { randomUUID } from 'node:crypto';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { readSubjects } from '../subjects.ts';
import { isNear } from '../visitors.ts';
import { converse, obey, type Fault } from './conversation.ts';
import { Door, type People } from './door.ts';
import type { FeatureOptions } from './features.ts';
import listen, { type Socket } from './link.ts';
import { DisplayPage } from './page/index.ts';
import { Room, type RoomOptions } from './room.ts';
import type { Subject } from './subject.ts';
import type { Alert } from './subjects/emergency/index.ts';
import type { Device, Fields, Person } from './types.ts';
import { answerWeb } from './web.ts';

export { colourOf } from './picture.ts';
export type { Device, Display } from './types.ts';
export type { Fault };

/** Clients always use this port, so several boxes on one computer need different addresses. */
const PORT = 12_800;

export interface BoxOptions extends RoomOptions {
  host?: string;
  port?: number;
  people?: People;
  alertOf?: AlertOf;
}

/** Returns what displays show of an emergency, if the token is right. Boxes ask the backend for this. */
type AlertOf = (id: string, token: string) => Alert | undefined;

const anyAlert: AlertOf = (id) => ({ id, message: 'Emergency', splash_url: '', user_id: null });
const teacher = (email: string): Person => ({ name: email.split('@')[0] ?? email, presenter: true });

export class Box {
  room: Room;
  door: Door;
  page: DisplayPage;
  alertOf: AlertOf;
  faults: Record<string, Fault> = {};
  /** The latest messages from clients, oldest first. */
  log: { name: string; data: Fields }[] = [];

  #address: { host: string; port: number };
  #sockets = new Set<Socket>();
  /** The requests that wait because the box hangs, oldest first. */
  #unattended?: (() => Promise<void>)[];
  #close?: () => Promise<void>;

  constructor(
    private subjects: Map<string, Subject>,
    { host = '127.0.0.1', alertOf = anyAlert, people = teacher, port = PORT, ...room }: BoxOptions = {},
  ) {
    this.#address = { host, port };
    this.alertOf = alertOf;
    this.room = new Room([...subjects.values()], room);
    this.door = new Door(this.room, people);
    this.page = new DisplayPage(this.room, [...subjects.keys()]);
  }

  get url() {
    return this.room.url;
  }

  async start() {
    const { host, port } = this.#address;
    const subjects = [...this.subjects.values()];
    const answer = answerWeb(this, subjects);
    const server = createServer((request, response) => void answer(request, response));
    this.page.attach(server);
    const link = listen(server, {
      allowRequest: ({ headers }: IncomingMessage, answer: (refusal: string | null, isAllowed: boolean) => void) =>
        isNear(headers) ? answer(null, true) : answer('Only for this computer', false),
      // Messages can be large: a long document comes with a preview of each page.
      maxHttpBufferSize: 100_000_000,
      serveClient: false,
      transports: ['polling'],
    });
    link.on('connection', (socket) => {
      this.#sockets.add(socket);
      socket.on('disconnect', () => this.#sockets.delete(socket));
      for (const { onLink } of subjects) onLink?.(this, socket);
      converse(this, socket);
    });
    await new Promise<void>((resolve, reject) => server.once('error', reject).listen(port, host, resolve));
    // With port 0 the system chooses a port. Keep it, because a restarted box must come back on the same port.
    this.#address.port = (server.address() as AddressInfo).port;
    this.room.url = `http://${host}:${this.#address.port}`;
    const endings = subjects.flatMap((subject) => subject.start?.(this) ?? []);
    this.#close = async () => {
      for (const end of endings) end();
      this.page.close();
      this.dropLinks();
      link.close();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    };
    return this;
  }

  /** Ends the box like a power cut: clients get no message, and the displays are empty afterwards. */
  async close() {
    await this.#close?.();
    this.#close = undefined;
    this.room.empty();
  }

  async restart(pause = 0) {
    await this.close();
    await wait(pause);
    await this.start();
  }

  /** Makes the box as new, or turns it into another kind of box: `{ profile: 'old' }`. */
  reset(options: FeatureOptions = {}) {
    this.faults = {};
    this.#unattended = undefined;
    this.dropLinks();
    this.door.reset();
    this.room.reset(options);
    this.log = [];
  }

  /** Makes the box hang: until `wake` is called, it handles no request. */
  hang() {
    this.#unattended ??= [];
  }

  /** Handles one after the other what has come in while the box was hanging. */
  async wake() {
    for (const answer of this.#unattended ?? []) await answer();
    this.#unattended = undefined;
  }

  /** Answers a request now, or later if the box hangs. */
  attend(answer: () => Promise<void>) {
    if (this.#unattended) this.#unattended.push(answer);
    else void answer();
  }

  /**
   * Ends the links of all clients, or of one device. With `isMeant` the box says goodbye, otherwise it looks like a
   * network failure. Clients connect again.
   */
  dropLinks(isMeant = false, device?: Device) {
    for (const socket of this.#sockets) {
      if (device && device.socket !== socket) continue;
      if (isMeant) socket.disconnect(true);
      else socket.conn.close(true);
    }
  }

  /** Adds a person who has no client. `act` sends requests for them. */
  enter({ name, presenter }: Person): Device {
    const id = randomUUID();
    const features = ['quadrants', 'unsolicited_preview'];
    const person = { name, presenter, userId: `${id}@box.example`, userType: 'user' as const };
    const device = { ...person, features, follows: new Set<string>(), id, platform: 'mac', socket: { emit() {} } };
    this.room.join(device);
    return device;
  }

  /** Handles a request as if this device had sent it. */
  async act(device: Device, name: string, data: Fields = {}): Promise<object> {
    const { answer, finish } = await obey(this, device, name, data);
    finish();
    return answer;
  }

  /** The names of the logged requests, without the two that clients send all the time. */
  get requests() {
    return this.log
      .map(({ name }) => name)
      .filter((name) => name !== 'stream_network_stats' && name !== 'webrtc_message');
  }
}

export async function startBox(options?: BoxOptions) {
  const subjects = await readSubjects<Subject>(new URL('subjects/', import.meta.url));
  return new Box(subjects, options).start();
}
