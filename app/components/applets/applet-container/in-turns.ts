/** The client handles messages for this long. Then the user's clicks get as much time. */
const TURN_MS = 10;
/**
 * While the browser has many messages to deliver, the timer for the next turn can fire minutes late. Then the next
 * message begins the turn, but only this much later. In that time the browser delivers messages faster than they come.
 * Otherwise the user would wait for all of them after each click.
 */
const CATCH_UP_MS = 40;

/**
 * Returns a queue that passes its messages to `handle` in their order. While more messages come than the client can
 * handle, it pauses again and again, because the user could no longer click otherwise.
 */
export function inTurns<Message>(handle: (message: Message) => void) {
  let waiting: Message[] = [];
  let worked = 0;
  let isPaused = false;
  let pauseEnds = 0;
  let timer: number | undefined;
  const nextTurn = new MessageChannel();

  const work = () => {
    window.clearTimeout(timer);
    isPaused = false;
    let done = 0;
    while (done < waiting.length && worked < TURN_MS) {
      const begin = performance.now();
      handle(waiting[done++]!);
      worked += performance.now() - begin;
    }
    waiting.splice(0, done);
    if (worked < TURN_MS) return;
    worked = 0;
    isPaused = true;
    pauseEnds = performance.now() + TURN_MS;
    // In a hidden page, nobody clicks, and a timer would fire only after a second or later.
    if (document.hidden) nextTurn.port2.postMessage(null);
    else timer = window.setTimeout(work, TURN_MS);
  };
  nextTurn.port1.onmessage = work;

  return {
    add(message: Message) {
      waiting.push(message);
      if (!isPaused || performance.now() >= pauseEnds + CATCH_UP_MS) work();
    },
    end() {
      nextTurn.port1.close();
      waiting = [];
    },
  };
}
