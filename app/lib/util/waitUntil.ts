import { sleep } from './sleep.ts';

/** Calls the predicate every `interval` ms until its result is true. Without a limit, this never gives up. */
export async function waitUntil(predicate: () => unknown, interval = 100, limit?: number) {
  const begin = performance.now();
  while (!(await predicate())) {
    await sleep(interval);
    // Callers compare the failure with this text, so don't change it.
    // eslint-disable-next-line @typescript-eslint/only-throw-error
    if (limit && performance.now() - begin >= limit) throw 'waitUntil timed out';
  }
}
