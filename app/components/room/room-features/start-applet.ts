import type { Place } from './index.ts';

/** Tells the user when the box doesn't start the applet. */
export async function startApplet({ logger, notifications, t }: Place, start: () => Promise<void>) {
  try {
    await start();
  } catch (error) {
    logger.warn('the applet did not start', { error });
    notifications.showWarning(t('applet_container.applet_error'));
  }
}
