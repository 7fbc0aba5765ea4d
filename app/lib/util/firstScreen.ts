import { sleep } from './sleep.ts';

const seen = Promise.withResolvers<void>();

/** Settles when somebody can see the client's first screen. What nobody waits for begins only then. */
export const firstScreen = seen.promise;

let starting: Promise<void> | undefined;

/** For what the first screen can do without until it stands. Once it does, or takes too long, this acts at once. */
export function afterFirstScreen(act: () => void) {
  if (starting) void starting.then(act);
  else act();
}

/** To be called when the client starts. */
export function awaitFirstScreen() {
  starting = Promise.race([firstScreen, sleep(1000)]).then(() => void (starting = undefined));
}

/** To be called when it has been rendered; the browser has yet to paint it, which it never does in a hidden tab. */
export function firstScreenRendered() {
  requestAnimationFrame(() => setTimeout(seen.resolve));
  void sleep(1000).then(seen.resolve);
}
