import type Logger from '../../lib/logger/index.ts';
import { sleep } from '../../lib/util/sleep.ts';

interface RetryOptions {
  /** Seconds to wait after the first failure; doubled after each further one … */
  base: number;
  /** … up to so many. */
  maximum: number;
  attempts: number;
  logRef: unknown;
}

export async function retryRequest<Reply>(
  request: () => Promise<Reply>,
  { base, maximum, attempts, logRef }: RetryOptions,
  logger: Logger,
): Promise<Reply> {
  for (let attempt = 1; attempt <= attempts; attempt++) {
    try {
      return await request();
    } catch (error) {
      logger.error('request error', { attempt, error, logRef });
      if (attempt < attempts) await sleep(Math.min(maximum, base * 2 ** (attempt - 1)) * 1000);
    }
  }
  throw new Error(`Request failed after ${attempts} attempts`);
}

/** Waits a random time first, so that the clients of a school don't all ask in the same moment. */
export async function jitter<Reply>(maximum: number, request: () => Promise<Reply>): Promise<Reply> {
  await sleep(Math.random() * maximum * 1000);
  return request();
}
