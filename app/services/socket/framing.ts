import type Logger from '../../lib/logger/index.ts';
import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import { expectAnswer } from './patience.ts';
import { uuid } from '../../lib/util/uuid.ts';
import Inbox from './inbox.ts';
import { logCopy } from './log-copy.ts';

/** The part of a socket that the room link uses. Direct sockets to a box have it, and so does `RelaySocket`. */
export interface BoxSocket {
  connected: boolean;
  on(name: string, handler: (...values: unknown[]) => void): unknown;
  off(name: string): unknown;
  emit(name: string, record: object): unknown;
  close(): unknown;
  disconnect(): unknown;
}

export type Reply = Record<string, unknown> & { success?: unknown; reason?: unknown };

/** A refusal of the box has a `reason`. An error from a lost connection has none. */
export const isRefusedByBox = (error: unknown) => Boolean((error as Reply | undefined)?.reason);

interface Pending {
  eventName: string;
  resolve: (reply: Reply) => void;
  reject: (reason: Reply) => void;
  /**
   * Called when the request is over. Stops the timer that makes waiting buttons usable again when the box stays silent.
   */
  settle: () => void;
}

const isCallback = (value: unknown): value is () => void => typeof value === 'function';

/**
 * Makes a handler for the box's messages. If the last argument of a message is a callback, it is called at once, to
 * confirm to the box that the message has arrived.
 */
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

/** Sends requests and finds their replies. A reply is a message with the name and the `request_id` of its request. */
export default class Framing {
  inbox = new Inbox();
  #logger: Logger;
  #pending = new Map<string, Pending>();

  constructor(logger: Logger) {
    this.#logger = logger;
  }

  /** Resolves with the box's reply, and rejects with it when the box refuses. */
  request(socket: BoxSocket, eventName: string, record: object | undefined, quiet: boolean): Promise<Reply> {
    return new Promise((resolve, reject) => {
      this.#listenForReply(socket, eventName, quiet);
      const id = this.send(socket, eventName, record, quiet);
      // Start no timeout for quiet requests: they only send statistics, so no button waits for their reply.
      this.#pending.set(id, { eventName, resolve, reject, settle: quiet ? () => {} : expectAnswer() });
    });
  }

  /** Sends a message to the box. Statistics are sent with `quiet`, and are then logged only at debug level. */
  send(socket: BoxSocket | null, eventName: string, record: object = {}, quiet = false) {
    // What a student answers is for their teacher only.
    const logged = eventName === 'poll_respond' ? {} : logCopy(record);
    this.#logger[quiet ? 'debug' : 'info'](`sending ${JSON.stringify(eventName)}`, logged);
    const request_id = uuid();
    if (socket?.connected) socket.emit(eventName, { ...record, request_id });
    return request_id;
  }

  /** Rejects all requests that still wait for their reply, and drops the messages that aren't handled yet. */
  clear(socket: BoxSocket | null) {
    const pending = [...this.#pending.values()];
    this.#pending.clear();
    this.inbox.clear();
    for (const { eventName, reject, settle } of pending) {
      settle();
      socket?.off(eventName);
      reject({});
    }
  }

  /**
   * Listens for the reply to a request. Requests of the same name share one listener, which stays until no request of
   * this name waits any more.
   */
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
    pending.settle();
    if (!this.#isAwaited(eventName)) socket.off(eventName);
    if (reply.success === true) pending.resolve(reply);
    else pending.reject(reply);
  }

  #isAwaited(eventName: string) {
    // Search the map itself, without copying it into a list: thousands of requests may wait when the box is silent, and
    // mostly the first one matches.
    for (const pending of this.#pending.values()) if (pending.eventName === eventName) return true;
    return false;
  }
}
