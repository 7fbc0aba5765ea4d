import { next } from '@ember/runloop';
import { sleep } from './sleep.ts';
import { whenIdle } from './whenIdle.ts';

const seen = Promise.withResolvers<void>();

/** Settles when somebody can see the client's first screen. What nobody waits for begins only then. */
export const firstScreen = seen.promise;

let starting: Promise<void> | undefined;

/** For what a screen can do without for a moment: the first one until it stands, the others until they are rendered. */
export function afterScreen(act: () => void) {
  if (starting) void starting.then(act);
  else next(act);
}

/** To be called when the client starts. */
export function awaitFirstScreen() {
  starting = Promise.race([firstScreen, sleep(1000)]).then(() => void (starting = undefined));
}

/** To be called when it has been rendered; the browser has yet to paint it, which it never does in a hidden tab. */
export function firstScreenRendered() {
  requestAnimationFrame(() => whenIdle(() => seen.resolve()));
  void sleep(1000).then(seen.resolve);
}
