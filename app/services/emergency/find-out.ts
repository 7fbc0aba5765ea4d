import { inTime } from '../../lib/util/inTime.ts';
import { sleep } from '../../lib/util/sleep.ts';

/** A user who raises an emergency can't wait longer to hear whether it has worked. */
const TIMEOUT_MS = 5000;
const PAUSE = 1000;

interface Question {
  /** Asks for the list of emergencies. Resolves with false when the list didn't come. */
  ask: () => Promise<boolean>;
  /** Whether the list shows that the backend has carried out the request. */
  isDone: () => boolean;
  /** Is true when the backend may still be working on the request. */
  mayComeLate: boolean;
}

/**
 * Finds out whether the backend has carried out a request whose answer was lost. Only the list of emergencies can tell.
 */
export async function findOut({ ask, isDone, mayComeLate }: Question) {
  const end = performance.now() + TIMEOUT_MS;
  const left = () => Math.max(0, end - performance.now());
  let isKnown = false;
  while (left() > 0) {
    const hasCome = await inTime(ask(), left()).catch(() => false);
    if (hasCome && isDone()) return 'done';
    if (hasCome && !mayComeLate) return 'not done';
    isKnown ||= hasCome;
    await sleep(Math.min(PAUSE, left()));
  }
  return isKnown ? 'not done' : 'unknown';
}
