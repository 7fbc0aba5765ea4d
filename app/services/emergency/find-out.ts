import { inTime } from '../../lib/util/inTime.ts';
import { sleep } from '../../lib/util/sleep.ts';

/** In ms. Whoever raises an emergency can't wait longer to hear what has become of it. */
const PATIENCE = 5000;
const PAUSE = 1000;

interface Question {
  /** Asks for the list of emergencies. False when it didn't come. */
  ask: () => Promise<boolean>;
  /** Whether the list shows that it is done. */
  isDone: () => boolean;
  /** The backend may still be working on it. */
  mayComeLate: boolean;
}

/** The backend may have done what it was asked to, though its answer was lost. Only the list of emergencies tells. */
export async function findOut({ ask, isDone, mayComeLate }: Question) {
  const end = performance.now() + PATIENCE;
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
