import { FileGone } from './bringPart.ts';
import { sleep } from './sleep.ts';

/** The pauses before the second, the third and the fourth try to load a part of the client. */
const PAUSES_MS = [200, 1000, 3000];

/** Loads a part of the client, and tries again when a file was lost: `await loadPart(() => import('./heavy.ts'))`. */
export async function loadPart<Part>(load: () => Promise<Part>): Promise<Part> {
  for (const pause of PAUSES_MS) {
    try {
      return await load();
    } catch (error) {
      if (error instanceof FileGone) throw error;
      await sleep(pause);
    }
  }
  // In a finished build, `bringPart` downloads the scripts, and can repeat a lost download. The development server
  // works without it, and the browser never retries a lost script, so only a reload of the page helps.
  if (import.meta.env.DEV && !isReloaded()) location.reload();
  return load();
}

/** Tells whether this page is already a reload. A script with a mistake in it must not reload the page for ever. */
function isReloaded() {
  return performance.getEntriesByType('navigation').some((entry) => 'type' in entry && entry.type === 'reload');
}
