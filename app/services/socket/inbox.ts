/**
 * Hands out what a box sends one by one, and gives whoever awaits a reply its turn before the next message.
 * The socket itself hands out a whole batch at once: the first state would be read before the handshake that it follows.
 */
export default class Inbox {
  #waiting: (() => void)[] = [];
  #paused = false;
  // Timers would do, but hidden pages slow them down to one a second.
  #nextTurn = new MessageChannel();

  constructor() {
    this.#nextTurn.port1.onmessage = () => {
      this.#paused = false;
      this.#handOut();
    };
  }

  push(handle: () => void) {
    this.#waiting.push(() => handle());
    this.#handOut();
  }

  reply(handle: () => void) {
    this.#waiting.push(() => {
      this.#paused = true;
      this.#nextTurn.port2.postMessage(null);
      handle();
    });
    this.#handOut();
  }

  clear() {
    this.#waiting = [];
  }

  #handOut() {
    while (!this.#paused) {
      const handle = this.#waiting.shift();
      if (!handle) return;
      try {
        handle();
      } catch (error) {
        // Thrown into the socket it would end the link without a word, and all that follows would be lost.
        reportError(error);
      }
    }
  }
}
