import type Logger from '../../lib/logger/index.ts';

export interface WakeLock {
  release(): Promise<void>;
}

/**
 * Keeps the screen on until the lock is released. Resolves with null when the browser refuses. Once the signal `gone` is
 * aborted, the lock is no longer renewed.
 */
export async function requestWakeLock(logger: Logger, gone?: AbortSignal): Promise<WakeLock | null> {
  const ending = new AbortController();
  gone?.addEventListener('abort', () => ending.abort());
  let lock = acquire(logger);
  if (!(await lock) && document.visibilityState === 'visible') return null;
  // The browser ends the lock when the page is hidden, for example behind the shared slides, and refuses a hidden page.
  // Get a new lock when the page is visible again.
  const renew = () => {
    if (document.visibilityState === 'visible') lock = acquire(logger);
  };
  document.addEventListener('visibilitychange', renew, { signal: ending.signal });
  return {
    release: async () => {
      ending.abort();
      await release(await lock, logger);
    },
  };
}

async function acquire(logger: Logger) {
  logger.info('requesting wake lock');
  try {
    const lock = await navigator.wakeLock.request('screen');
    logger.info('acquired wake lock');
    return lock;
  } catch (error) {
    logger.warn('failed to acquire wake lock', { error });
    return null;
  }
}

async function release(lock: WakeLockSentinel | null, logger: Logger) {
  logger.info('releasing wake lock');
  try {
    await lock?.release();
    logger.info('released wake lock');
  } catch (error) {
    logger.warn('failed to release wake lock', { error });
  }
}
