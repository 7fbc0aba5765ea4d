import { next } from '@ember/runloop';
import type { PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import type PlatformService from '../../../index.ts';
import { openDefaultRoom } from '../../default-room.ts';
import { followLink } from '../../follow-link.ts';

/**
 * Keeps F5 and Control-R from reloading the page. Teachers press F5 for slide shows while they share, and a reload ends
 * a share. Control-Shift-R still reloads.
 */
function blockReloadKey(event: KeyboardEvent) {
  const { ctrlKey, key, shiftKey } = event;
  if (key === 'F5' || (key.toLowerCase() === 'r' && ctrlKey && !shiftKey)) event.preventDefault();
}

/**
 * Follows links into the application, may enter the default room when the user starts it again, and tells the client
 * when the user is back at the device.
 */
export function followLife({ background, on }: PackagedAppApi, platform: PlatformService) {
  const { logger, signal } = platform;
  const report = (error: unknown) => logger.error('a link was not followed', { error });

  const stopped = [
    on('launch', (launch) => {
      if (launch.message === 'foregrounded') return openDefaultRoom(platform);
      platform.show();
      followLink(platform, launch.url).catch(report);
    }),
    on('idle', (state) => {
      logger.info(`chrome ${state}`);
      if (state !== 'active') return;
      next(() => {
        platform.trigger('resume');
        platform.trigger('window_focus');
      });
    }),
  ];
  document.addEventListener('keydown', blockReloadKey, { capture: true, signal });
  for (const stop of stopped) signal.addEventListener('abort', stop);
  background.connect().catch((error: unknown) => logger.error('failed to listen for links', { error }));
}
