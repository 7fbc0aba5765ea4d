import { inTime } from '../../lib/util/inTime.ts';
import type SessionService from './index.ts';

const TIMEOUT_MS = 1000;

/**
 * Asks the backend whether a stored session is still valid, but doesn't wait long: the first screen waits for it, too.
 * The home screen asks again, and a later refusal still ends the session. So a session that comes back after the start
 * isn't checked here at all.
 */
export function checkAtStart<Answer>({ isLate }: SessionService, ask: () => Promise<Answer>) {
  return isLate ? Promise.reject(new Error('the session came late')) : inTime(ask(), TIMEOUT_MS);
}
