/** The client handles messages for this long. Then the user's clicks get as much time. */
const TURN_MS = 10;

/**
 * Returns a queue that passes its messages to `handle` in their order. While more messages come than the client can
 * handle, it pauses again and again, because the user could no longer click otherwise.
 */
export function inTurns<Message>(handle: (message: Message) => void) {
  let waiting: Message[] = [];
  let worked = 0;
  let pause: number | undefined;

  const work = () => {
    pause = undefined;
    let done = 0;
    // Nobody clicks in a hidden page, and its timers are slow.
    while (done < waiting.length && (worked < TURN_MS || document.hidden)) {
      const begin = performance.now();
      handle(waiting[done++]!);
      worked += performance.now() - begin;
    }
    waiting.splice(0, done);
    if (worked < TURN_MS) return;
    worked = 0;
    pause = window.setTimeout(work, TURN_MS);
  };

  return {
    add(message: Message) {
      waiting.push(message);
      if (pause === undefined) work();
    },
    end() {
      window.clearTimeout(pause);
      waiting = [];
    },
  };
}
