import type Logger from '../../lib/logger/index.ts';

export interface WakeLock {
  release(): Promise<void>;
}

/** Keeps the screen on, or gives null where the browser refuses. */
export async function requestWakeLock(logger: Logger): Promise<WakeLock | null> {
  logger.info('requesting wake lock');
  try {
    const lock = await navigator.wakeLock.request('screen');
    logger.info('acquired wake lock');
    return { release: () => release(lock, logger) };
  } catch (error) {
    logger.warn('failed to acquire wake lock', { error });
    return null;
  }
}

async function release(lock: WakeLockSentinel, logger: Logger) {
  logger.info('releasing wake lock');
  try {
    await lock.release();
    logger.info('released wake lock');
  } catch (error) {
    logger.warn('failed to release wake lock', { error });
  }
}
