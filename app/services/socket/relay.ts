import Logger from '../../lib/logger/index.ts';
import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import { uuid } from '../../lib/util/uuid.ts';
import type { BoxSocket } from './framing.ts';
import type Link from './link.ts';
import { commonClientOptions } from './link.ts';
import { logCopy } from './log-copy.ts';

const RELAY = 'relay';

type Handler = (...values: unknown[]) => void;

/**
 * The callbacks of a message that asks the box for an answer. `reject` is called when the box reports an error, or when
 * the connection is lost.
 */
interface Acknowledgement {
  resolve: (value: unknown) => void;
  reject: (error: Error) => void;
}

type Message = Record<string, unknown>;

/**
 * Connects to a box through the backend's relay. Raises "connect" when the connection to the box is open, and "refused"
 * when the relay has refused the user.
 */
export default class RelaySocket implements BoxSocket {
  status: 'disconnected' | 'connectedToRelay' | 'identifiedToRelay' | 'connectedToBox' = 'disconnected';

  #logger = Logger.createWithName('RelaySocket');
  #handlers = new Map<string, Handler[]>();
  #acknowledgements = new Map<string, Acknowledgement>();
  #link: Link;
  #room: string;
  #client: BoxSocket;

  constructor(open: (address: string, options: object) => BoxSocket, link: Link, roomId: string) {
    const { platform, supportedFeatures } = link;
    this.#link = link;
    this.#room = roomId;
    this.#logger.info('starting', { backend: platform.backendRelay, room_id: roomId });
    this.#client = open(platform.backendRelay, {
      ...commonClientOptions,
      path: '/relay/v1',
      query: { features: JSON.stringify(supportedFeatures) },
      // The relay recognises a client's requests by a cookie. Where the browser blocks it, only a WebSocket works.
      transports: [platform.blocksThirdPartyCookies ? 'websocket' : 'polling'],
    });
    this.#client.on('connect', this.#identify);
    this.#client.on('disconnect', this.#dropped);
    this.#client.on('pong', () => this.#raise('pong'));
    this.#client.on('error', (error) => this.#raise('error', error));
    this.#client.on('message', this.#receive);
  }

  /** Is true while there is a connection to the box, and not just to the relay. */
  get connected() {
    return this.status === 'connectedToBox';
  }

  on(name: string, handler: Handler) {
    this.#handlers.set(name, [...(this.#handlers.get(name) ?? []), handler]);
  }

  off(name: string) {
    this.#handlers.delete(name);
  }

  emit(name: string, payload: object, acknowledgement?: Acknowledgement) {
    if (!this.connected) {
      const { status } = this;
      this.#logger.error('invalid status for emit', { data: logCopy(payload), messageName: name, status });
      return;
    }
    if (!acknowledgement) return this.#tellBox({ type: 'message', name, payload });
    const ack_id = uuid();
    this.#acknowledgements.set(ack_id, acknowledgement);
    this.#tellBox({ type: 'message_with_ack', name, payload, ack_id });
  }

  close() {
    this.#tellBox({ type: 'disconnect' });
    this.#client.close();
  }

  disconnect() {
    this.#tellBox({ type: 'disconnect' });
    this.#client.disconnect();
  }

  #send(destination: string, message: Message) {
    // Without a connection, drop the message. The library would keep it, and send it after the next connect.
    if (this.#client.connected) this.#client.emit('message', { destination, message });
  }

  #tellBox(message: Message) {
    this.#send(this.#room, message);
  }

  #raise(name: string, ...values: unknown[]) {
    for (const handler of this.#handlers.get(name) ?? []) handler(...values);
  }

  #isIn(status: RelaySocket['status'], step: string) {
    if (this.status === status) return true;
    this.#logger.error(`invalid status for ${step}`, { status: this.status });
    return false;
  }

  #identify = () => {
    this.#logger.info('socket connected');
    if (!this.#isIn('disconnected', 'handleSocketConnect')) return;
    this.status = 'connectedToRelay';
    const { guest, user } = this.#link.currentUser;
    if (user) this.#send(RELAY, { type: 'identify_client', email: user.email, token: user.auth_token });
    else if (guest) {
      this.#send(RELAY, { type: 'identify_client_guest', code: guest.code, token: guest.authentication_token });
    } else this.#logger.error('cannot identify to relay service, user/guest app does not exist');
  };

  #dropped = () => {
    this.status = 'disconnected';
    const waiting = [...this.#acknowledgements.values()];
    this.#acknowledgements.clear();
    for (const { reject } of waiting) reject(new Error('the connection to the box was lost'));
    this.#raise('disconnect');
  };

  #receive = (record: unknown) => {
    const { message, source } = isPlainRecord(record) ? record : {};
    const received = isPlainRecord(message) ? message : {};
    if (source === RELAY) this.#hearRelay(received);
    // The relay sends the room's id as a text or as a number.
    else if (String(source) === this.#room) this.#hearBox(received);
    else this.#logger.error('invalid source', { source });
  };

  #hearRelay(message: Message) {
    const { type } = message;
    const original_message = logCopy(message);
    if (type === 'client_identified') this.#askForBox();
    else if (type === 'error') {
      this.#logger.error('relay service error', { original_message });
      // If the backend's relay reports an error before it has recognised the user, it refuses the user. Later errors
      // are only logged.
      if (this.status === 'connectedToRelay') this.#raise('refused');
    } else if (type === 'connected' || type === 'disconnected') this.#logger.info(type, { original_message });
    else this.#logger.error('unrecognised relay message', { original_message });
  }

  #askForBox() {
    if (!this.#isIn('connectedToRelay', 'handleClientIdentified')) return;
    this.#logger.info('socket identified');
    this.status = 'identifiedToRelay';
    this.#send(RELAY, { type: 'connect', destination_type: 'box', new_destination: this.#room });
  }

  #hearBox(message: Message) {
    const { ack_id, name, payload, type } = message;
    if (type === 'connect') this.#accepted();
    else if (type === 'disconnect') this.#client.disconnect();
    else if (type === 'message') this.#raise(String(name), payload);
    else if (type === 'message_with_ack') {
      this.#raise(String(name), payload, () => this.#tellBox({ type: 'ack', ack_id, payload: null }));
    } else if (type === 'ack') {
      const acknowledgement = this.#takeAcknowledgement(ack_id);
      if (acknowledgement) acknowledgement.resolve(payload);
      else this.#logger.error('unsolicited Acknowledgement', { ack_id, payload: logCopy(payload) });
    } else if (type === 'error') this.#refused(message);
    else this.#logger.error('unrecognised box message', { message: logCopy(message) });
  }

  #accepted() {
    if (!this.#isIn('identifiedToRelay', 'handleConnected')) return;
    this.status = 'connectedToBox';
    this.#logger.info('socket connected to box');
    this.#raise('connect');
  }

  #refused({ ack_id, error_type, remark }: Message) {
    if (!ack_id) return this.#logger.error('relay socket error', { error_type, remark });
    const acknowledgement = this.#takeAcknowledgement(ack_id);
    if (acknowledgement) acknowledgement.reject(new Error(`${String(error_type)}: ${String(remark)}`));
    else this.#logger.error('unsolicited Error', { ack_id, error_type, remark });
  }

  #takeAcknowledgement(id: unknown) {
    const acknowledgement = this.#acknowledgements.get(String(id));
    this.#acknowledgements.delete(String(id));
    return acknowledgement;
  }
}
