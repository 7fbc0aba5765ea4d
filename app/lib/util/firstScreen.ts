import { sleep } from './sleep.ts';

const seen = Promise.withResolvers<void>();

/** Settles when somebody can see the client's first screen. What nobody waits for begins only then. */
export const firstScreen = seen.promise;

/** To be called when it has been rendered; the browser has yet to paint it, which it never does in a hidden tab. */
export function firstScreenRendered() {
  requestAnimationFrame(() => setTimeout(seen.resolve));
  void sleep(1000).then(seen.resolve);
}
