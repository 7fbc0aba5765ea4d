import { next } from '@ember/runloop';
import { sleep } from './sleep.ts';
import { whenIdle } from './whenIdle.ts';

const seen = Promise.withResolvers<void>();

/** Resolves soon after the client's first screen is rendered. Work that the user doesn't wait for begins only then. */
export const firstScreen = seen.promise;

let starting: Promise<void> | undefined;

/**
 * Runs `act` after the current render. While the client starts, `act` waits until the first screen is shown, but no
 * longer than a second.
 */
export function afterScreen(act: () => void) {
  if (starting) void starting.then(act);
  else next(act);
}

/** Call this when the client starts, so that `afterScreen` waits for the first screen. */
export function awaitFirstScreen() {
  starting = Promise.race([firstScreen, sleep(1000)]).then(() => void (starting = undefined));
}

/**
 * Call this when the first screen is rendered. The browser paints it a moment later, and in a hidden tab never, so the
 * wait for the paint is limited.
 */
export function firstScreenRendered() {
  requestAnimationFrame(() => whenIdle(() => seen.resolve()));
  void sleep(1000).then(seen.resolve);
}
