import { bringPart, download, FileGone } from './bringPart.ts';
import { sleep } from './sleep.ts';

/** The pauses before the second, the third and the fourth try to load a part of the client. */
const PAUSES_MS = [200, 1000, 3000];

/**
 * Loads a part of the client, and tries again when a download has failed: `await loadPart(() => import('./heavy.ts'))`.
 */
export async function loadPart<Part>(load: () => Promise<Part>): Promise<Part> {
  for (const pause of PAUSES_MS) {
    try {
      return await load();
    } catch (error) {
      if (error instanceof FileGone) throw error;
      await sleep(pause);
    }
  }
  // In a finished build, `bringPart` can repeat a failed download. The development server works without `bringPart`,
  // and the browser may never load a failed script again, so reload the page.
  if (import.meta.env.DEV && !isReloaded()) location.reload();
  return load();
}

/**
 * Loads the script of a worker into the browser's cache. Call this before a worker starts: when the page has been open
 * for days, the cache may have lost the script, and the server may have only a newer build. The worker would then never
 * answer.
 */
export const loadWorker = (address: string) => loadPart(() => bringPart(() => download(address)));

/** Tells whether this page is already a reload. A script with a mistake in it must not reload the page for ever. */
function isReloaded() {
  return performance.getEntriesByType('navigation').some((entry) => 'type' in entry && entry.type === 'reload');
}
