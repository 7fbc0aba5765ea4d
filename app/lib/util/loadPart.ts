import { sleep } from './sleep.ts';

/** Pauses before the next try, in ms. */
const PAUSES = [200, 1000, 3000];

/**
 * For everything that is loaded late: `await loadPart(() => import('./heavy.ts'))` asks again when a file was lost.
 */
export async function loadPart<Part>(load: () => Promise<Part>): Promise<Part> {
  for (const pause of PAUSES) {
    try {
      return await load();
    } catch {
      await sleep(pause);
    }
  }
  return load();
}
