import type Logger from '../../lib/logger/index.ts';
import { sleep } from '../../lib/util/sleep.ts';

const ATTEMPTS = 100;
/** The pause after the first failure. It doubles after each further failure, up to `LONGEST_PAUSE_MS`. */
const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 600_000;

/** Repeats the acknowledgement of an alert until the backend has accepted it. Gives up after some fifteen hours. */
export async function repeatAcknowledgement<Reply>(id: string, send: () => Promise<Reply>, logger: Logger) {
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    try {
      return await send();
    } catch (error) {
      logger.error('request error', { attempt, error, logRef: { id } });
      if (attempt < ATTEMPTS) await sleep(Math.min(LONGEST_PAUSE_MS, FIRST_PAUSE_MS * 2 ** (attempt - 1)));
    }
  }
  throw new Error(`Request failed after ${ATTEMPTS} attempts`);
}
