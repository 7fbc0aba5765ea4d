import type { Place } from './index.ts';

/** Starts an applet. If that fails, a notice tells the user. */
export async function startApplet({ logger, notifications, t }: Place, start: () => Promise<void>) {
  try {
    await start();
  } catch (error) {
    logger.warn('the applet did not start', { error });
    notifications.showWarning(t('applet_container.applet_error'));
  }
}
