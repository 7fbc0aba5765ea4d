import { inTime } from '../../lib/util/inTime.ts';

const TIMEOUT_MS = 1000;

/**
 * Waits for the backend's answer whether a stored session is still valid, but not long: the first screen waits for it,
 * too. The home screen asks again, and a later refusal still ends the session.
 */
export const checkAtStart = <Answer>(answer: Promise<Answer>) => inTime(answer, TIMEOUT_MS);
