import { sleep } from './sleep.ts';

const PAUSE = 500;

/** For requests that only read: one that was lost on its way is sent once more. */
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
