import { sleep } from './sleep.ts';

const PAUSE_MS = 500;

/**
 * Sends a request once more if `wasLost` returns true for its error. Use this only for requests that change nothing.
 */
export async function askTwice<Reply>(
  ask: () => Promise<Reply>,
  wasLost: (error: unknown) => boolean,
  pause = PAUSE_MS,
): Promise<Reply> {
  try {
    return await ask();
  } catch (error) {
    if (!wasLost(error)) throw error;
    await sleep(pause);
    return ask();
  }
}
