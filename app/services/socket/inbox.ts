/**
 * Hands the box's messages to their handlers one after the other. After a reply, the next message waits for a moment,
 * so that the code that awaits the reply runs first. Otherwise the room's first state would be handled before the
 * handshake has stored this client's id.
 */
export default class Inbox {
  #waiting: (() => void)[] = [];
  #paused = false;
  // The pause after a reply is ended by a message channel, because timers fire only once a second while the page is
  // hidden.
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
        // An error that reaches the socket library could keep it from receiving further messages.
        reportError(error);
      }
    }
  }
}
