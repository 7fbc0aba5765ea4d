import { FileGone } from './bringPart.ts';
import { sleep } from './sleep.ts';

/** Before each further try, in ms. */
const PAUSES = [200, 1000, 3000];

/** For everything that is loaded late: `await loadPart(() => import('./heavy.ts'))` asks again when a file was lost. */
export async function loadPart<Part>(load: () => Promise<Part>): Promise<Part> {
  for (const pause of PAUSES) {
    try {
      return await load();
    } catch (error) {
      if (error instanceof FileGone) throw error;
      await sleep(pause);
    }
  }
  // The development server's scripts come one by one, and the browser never asks again for a lost one: a new page does.
  if (import.meta.env.DEV && !isReloaded()) location.reload();
  return load();
}

/** A script with a mistake in it must not reload the page for ever. */
function isReloaded() {
  return performance.getEntriesByType('navigation').some((entry) => 'type' in entry && entry.type === 'reload');
}
