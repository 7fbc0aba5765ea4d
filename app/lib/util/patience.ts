/** In ms. So long a control waits for one answer of the room. */
const PATIENCE = 5000;
const JUST_NOW = 100;

interface Control {
  since: number;
  giveUp: () => void;
}

const busy = new Set<Control>();

/** For each request to the room. Call the result when its answer has come. */
export function expectAnswer() {
  const sent = performance.now();
  const timer = window.setTimeout(() => {
    for (const { giveUp, since } of busy) if (since <= sent) giveUp();
  }, PATIENCE);
  return () => window.clearTimeout(timer);
}

/**
 * How long a control is busy with the work that it has just begun: until that ends, or until the room has left one of its
 * requests without an answer for too long. Then the user may try again; the work itself goes on, and a late answer still
 * counts. Resolves with false when the room was silent.
 */
export function untilDone(work: PromiseLike<unknown>): Promise<boolean> {
  return new Promise((resolve) => {
    const end = (isDone: boolean) => () => {
      busy.delete(control);
      resolve(isDone);
    };
    // The work may have sent its first request by now.
    const control = { giveUp: end(false), since: performance.now() - JUST_NOW };
    busy.add(control);
    work.then(end(true), end(true));
  });
}
