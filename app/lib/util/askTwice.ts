import { sleep } from './sleep.ts';

const PAUSE = 500;

/** Sends a request once more when it was lost on its way. Use this only for requests that change nothing. */
export async function askTwice<Reply>(
  ask: () => Promise<Reply>,
  wasLost: (error: unknown) => boolean,
  pause = PAUSE,
): Promise<Reply> {
  try {
    return await ask();
  } catch (error) {
    if (!wasLost(error)) throw error;
    await sleep(pause);
    return ask();
  }
}
