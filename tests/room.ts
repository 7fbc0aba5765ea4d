import type SocketService from 'duru/services/socket/index.ts';
import type { BoxSocket, DisplayRecord } from 'duru/services/socket/index.ts';
import { listenForMessages } from 'duru/services/socket/messages.ts';

type Handler = (...values: unknown[]) => void;
type Sent = { name: string; record: Record<string, unknown> };

/** A link to a box without a network. It keeps what the client sends, and the test sends the messages of the box. */
export class BoxLink implements BoxSocket {
  connected = true;
  sent: Sent[] = [];
  /** When true, every request succeeds at once. */
  agrees = false;
  #handlers = new Map<string, Handler[]>();

  on(name: string, handler: Handler) {
    this.#handlers.set(name, [...(this.#handlers.get(name) ?? []), handler]);
  }

  off(name: string) {
    this.#handlers.delete(name);
  }

  emit(name: string, { ...record }: Record<string, unknown>) {
    this.sent.push({ name, record });
    if (this.agrees) queueMicrotask(() => this.say(name, { request_id: record.request_id, success: true }));
  }

  close() {
    this.connected = false;
  }

  disconnect() {
    this.connected = false;
  }

  say(name: string, ...values: unknown[]) {
    for (const handler of this.#handlers.get(name) ?? []) handler(...values);
  }

  /** Pushes a part of the room's state: `box.push({ presenter_lock: true })`. */
  push(state: Record<string, unknown>) {
    this.say('state', state);
  }

  /** The records of all requests with this name, without the ids that only the link needs. */
  requests(name: string) {
    return this.sent
      .filter((message) => message.name === name)
      .map(({ record: { request_id: _, ...fields } }) => fields);
  }

  /** Answers a request with this name: the first one, or the one at `index`. */
  answer(name: string, reply: object, index = 0) {
    const request_id = this.sent.filter((message) => message.name === name)[index]?.record.request_id;
    this.say(name, { request_id, ...reply });
  }
}

interface Options {
  /** The requests that the box understands, with their versions: `{ set_quadrants: [1, 2] }`. */
  features?: Record<string, number[]>;
  isPresenter?: boolean;
  /** The state that the box pushes when the client enters. */
  state?: Record<string, unknown>;
}

/** Puts the client into a room, as the device "me" of the user me@x. */
export function enterRoom(
  owner: { lookup(name: string): unknown },
  { features = {}, isPresenter = false, state = {} }: Options = {},
) {
  const socket = owner.lookup('service:socket') as SocketService;
  const user = { auth_token: 'secret', email: 'me@x', id: '1', is_presenter: isPresenter, name: 'Me' };
  Object.defineProperty(socket.currentUser, 'user', { configurable: true, value: user });
  socket.currentUser.sessionId = 'me';
  const box = new BoxLink();
  Object.assign(socket, {
    features: Object.entries(features).map(([endpoint, versions]) => ({ endpoint, versions: versions.map(String) })),
    id: 'me',
    socket: box,
    status: 'connected',
  });
  // Handle each message at once, because the test decides about their order. The real link waits between messages, so
  // that code that awaits a reply can go on first.
  listenForMessages(socket, box, (handle) => handle());
  box.push(state);
  return { box, socket };
}

/** A presenter's stream. The id of its device is also the name of the user. */
export const stream = (id: string, device: string, data: object = {}, screens = [1]): DisplayRecord => ({
  id,
  type: 'stream',
  screens,
  client: { id: device, name: device, presenter: true, user_id: `${device}@x`, user_type: 'user' },
  data,
});
