import type Logger from '../../lib/logger/index.ts';
import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import { uuid } from '../../lib/util/uuid.ts';
import Inbox from './inbox.ts';
import { logCopy } from './log-copy.ts';

/** A direct link to a box and one through the backend's relay look alike from here on. */
export interface BoxSocket {
  connected: boolean;
  on(name: string, handler: (...values: unknown[]) => void): unknown;
  off(name: string): unknown;
  emit(name: string, record: object): unknown;
  close(): unknown;
  disconnect(): unknown;
}

export type Reply = Record<string, unknown> & { success?: unknown; reason?: unknown };

interface Pending {
  eventName: string;
  resolve: (reply: Reply) => void;
  reject: (reason: Reply) => void;
}

const isCallback = (value: unknown): value is () => void => typeof value === 'function';

/** Boxes may want to know that a message has arrived, also one that says nothing else. */
export const acknowledged =
  (handle: (record: unknown) => void) =>
  (...values: unknown[]) => {
    const acknowledge = values.at(-1);
    if (isCallback(acknowledge)) {
      values.pop();
      acknowledge();
    }
    handle(values[0]);
  };

/** Every request is a message with an id, and the box answers with a message of the same name and id. */
export default class Framing {
  inbox = new Inbox();
  #logger: Logger;
  #pending = new Map<string, Pending>();

  constructor(logger: Logger) {
    this.#logger = logger;
  }

  /** Settles with the box's reply; a refusal rejects with the whole of it. */
  request(socket: BoxSocket, eventName: string, record: object | undefined, quiet: boolean): Promise<Reply> {
    return new Promise((resolve, reject) => {
      this.#listenForReply(socket, eventName, quiet);
      const id = this.send(socket, eventName, record, quiet);
      this.#pending.set(id, { eventName, resolve, reject });
    });
  }

  /** A quiet message leaves no trace in the usual log. */
  send(socket: BoxSocket | null, eventName: string, record: object = {}, quiet = false) {
    this.#logger[quiet ? 'debug' : 'info'](`sending ${JSON.stringify(eventName)}`, logCopy(record));
    const request_id = uuid();
    if (socket?.connected) socket.emit(eventName, { ...record, request_id });
    return request_id;
  }

  /** The link has gone, and with it every reply that somebody still waits for. */
  clear(socket: BoxSocket | null) {
    const pending = [...this.#pending.values()];
    this.#pending.clear();
    this.inbox.clear();
    for (const { eventName, reject } of pending) {
      socket?.off(eventName);
      reject({});
    }
  }

  /** One listener a name, for as long as requests of that name wait. */
  #listenForReply(socket: BoxSocket, eventName: string, quiet: boolean) {
    if (this.#isAwaited(eventName)) return;
    const receive = (reply: unknown) => this.inbox.reply(() => this.#receiveReply(socket, eventName, reply, quiet));
    socket.on(eventName, acknowledged(receive));
  }

  #receiveReply(socket: BoxSocket, eventName: string, message: unknown, quiet: boolean) {
    const { request_id, ...reply }: Reply = isPlainRecord(message) ? message : {};
    this.#logger[quiet ? 'debug' : 'info'](`received framed ${JSON.stringify(eventName)}`, logCopy(reply));
    const pending = this.#pending.get(String(request_id));
    if (!pending) return this.#logger.warn('...but no one was listening');
    this.#pending.delete(String(request_id));
    if (!this.#isAwaited(eventName)) socket.off(eventName);
    if (reply.success === true) pending.resolve(reply);
    else pending.reject(reply);
  }

  #isAwaited(eventName: string) {
    return [...this.#pending.values()].some((pending) => pending.eventName === eventName);
  }
}
