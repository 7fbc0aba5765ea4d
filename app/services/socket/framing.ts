import { uuid } from '../../lib/util/uuid.ts';
import Inbox from './inbox.ts';
import { logCopy } from './log-copy.ts';
import Waits from './waits.ts';
import { acknowledged, type BoxSocket, type Reply } from './wire.ts';

interface Request {
  eventName: string;
  requestData?: object;
}

interface Pending {
  eventName: string;
  resolve: (reply: Reply) => void;
  reject: (reason: Reply) => void;
}

/** Every request is a message with an id, and the box answers with a message of the same name and id. */
export default class Framing extends Waits {
  /** The one open link; while it isn't connected nothing is sent, since the box would get it before the handshake. */
  protected socket: BoxSocket | null = null;
  protected inbox = new Inbox();

  #pending = new Map<string, Pending>();

  /** Settles with the box's reply; a refusal rejects with the whole of it. A quiet request leaves no trace in the usual log. */
  framedSend({ eventName, requestData }: Request, quiet = false): Promise<Reply> {
    // eslint-disable-next-line @typescript-eslint/prefer-promise-reject-errors -- as every refusal, a reply
    if (!this.socket?.connected) return Promise.reject({});
    return new Promise((resolve, reject) => {
      this.listenForReply(eventName, quiet);
      const id = this._send(eventName, requestData, quiet);
      this.#pending.set(id, { eventName, resolve, reject });
    });
  }

  _send(eventName: string, record: object = {}, quiet = false) {
    this.logger[quiet ? 'debug' : 'info'](`sending ${JSON.stringify(eventName)}`, logCopy(record));
    const request_id = uuid();
    if (this.socket?.connected) this.socket.emit(eventName, { ...record, request_id });
    return request_id;
  }

  /** Who still waits for a reply won't get one. */
  protected clearRequests() {
    const pending = [...this.#pending.values()];
    this.#pending.clear();
    this.inbox.clear();
    for (const { eventName, reject } of pending) {
      this.socket?.off(eventName);
      reject({});
    }
  }

  /** One listener a name, for as long as requests of that name wait. */
  private listenForReply(eventName: string, quiet: boolean) {
    if (this.isAwaited(eventName)) return;
    const receive = (reply: unknown) => this.inbox.reply(() => this.receiveReply(eventName, reply, quiet));
    this.socket?.on(eventName, acknowledged(receive));
  }

  private receiveReply(eventName: string, message: unknown, quiet: boolean) {
    const { request_id, ...reply } = { ...(message as Reply | null) };
    this.logger[quiet ? 'debug' : 'info'](`received framed ${JSON.stringify(eventName)}`, logCopy(reply));
    const pending = this.#pending.get(request_id as string);
    if (!pending) return this.logger.warn('...but no one was listening');
    this.#pending.delete(request_id as string);
    if (!this.isAwaited(eventName)) this.socket?.off(eventName);
    if (reply.success === true) pending.resolve(reply);
    else pending.reject(reply);
  }

  private isAwaited(eventName: string) {
    return [...this.#pending.values()].some((pending) => pending.eventName === eventName);
  }
}
