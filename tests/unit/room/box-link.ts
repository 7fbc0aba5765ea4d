import type { BoxSocket } from 'duru/services/socket/wire.ts';

type Handler = (...values: unknown[]) => void;

/** A link without a network: what the client sends is kept, what the box says is said by the test. */
export default class BoxLink implements BoxSocket {
  connected = true;
  sent: { name: string; record: Record<string, unknown> }[] = [];
  #handlers = new Map<string, Handler[]>();

  on(name: string, handler: Handler) {
    this.#handlers.set(name, [...(this.#handlers.get(name) ?? []), handler]);
  }

  off(name: string) {
    this.#handlers.delete(name);
  }

  emit(name: string, record: object) {
    this.sent.push({ name, record: { ...record } });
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

  /** Answers the request that was sent as the given one of its name. */
  answer(name: string, reply: object, index = 0) {
    const request_id = this.sent.filter((message) => message.name === name)[index]?.record.request_id;
    this.say(name, { request_id, ...reply });
  }
}
