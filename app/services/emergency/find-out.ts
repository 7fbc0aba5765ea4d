import { inTime } from '../../lib/util/inTime.ts';
import { sleep } from '../../lib/util/sleep.ts';

/** The search for the outcome of a request ends after this time, because the user waits for the result. */
const TIMEOUT_MS = 5000;
const PAUSE_MS = 1000;

interface Question {
  /** Asks for the list of emergencies. Resolves with false when the list didn't come. */
  ask: () => Promise<boolean>;
  /** Whether the list of emergencies shows that the backend has raised or ended the emergency. */
  isDone: () => boolean;
  /** Is true when the backend may still be working on the request, so that the list may not show the result yet. */
  mayComeLate: boolean;
}

/**
 * After a failed request, finds out from the list of emergencies whether the backend has carried it out after all. While
 * the backend may still be working on it, nobody can say that it won't.
 */
export async function findOut({ ask, isDone, mayComeLate }: Question) {
  const end = performance.now() + TIMEOUT_MS;
  const left = () => Math.max(0, end - performance.now());
  while (left() > 0) {
    const hasCome = await inTime(ask(), left()).catch(() => false);
    if (hasCome && isDone()) return 'done';
    if (hasCome && !mayComeLate) return 'not done';
    await sleep(Math.min(PAUSE_MS, left()));
  }
  return 'unknown';
}
