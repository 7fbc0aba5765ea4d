/** If the room hasn't answered a request after this time, busy controls, such as buttons, can be used again. */
const PATIENCE_MS = 5000;
const JUST_NOW_MS = 100;

interface Control {
  since: number;
  giveUp: () => void;
}

const busy = new Set<Control>();

/**
 * Call this when a request to the room is sent. It returns a function: call that function when the answer has come.
 * Without an answer in time, the waiting controls give up.
 */
export function expectAnswer() {
  const sent = performance.now();
  const timer = window.setTimeout(() => {
    for (const { giveUp, since } of busy) if (since <= sent) giveUp();
  }, PATIENCE_MS);
  return () => window.clearTimeout(timer);
}

/**
 * Resolves with true when `work`, which the user has started with a button or another control, has ended. Resolves with
 * false if the room leaves any request that was sent meanwhile unanswered for too long. The user may then try again,
 * but the work goes on.
 */
export function untilDoneOrSilent(work: PromiseLike<unknown>): Promise<boolean> {
  return new Promise((resolve) => {
    const end = (isDone: boolean) => () => {
      busy.delete(control);
      resolve(isDone);
    };
    // A busy control gives up only on requests that were sent after its `since`. `work` may have sent its first request
    // just before this call, so `since` lies a moment earlier.
    const control = { giveUp: end(false), since: performance.now() - JUST_NOW_MS };
    busy.add(control);
    work.then(end(true), end(true));
  });
}
