import { next } from '@ember/runloop';
import type { PhoneEvents, PhoneApi } from '../../../../../../shells/phone/api.ts';
import { firstScreen } from '../../../../../lib/util/firstScreen.ts';
import type PlatformService from '../../../index.ts';
import { followLink } from '../../follow-link.ts';

/** The splash screen disappears after this time at the latest, so that the user sees a start that hangs. */
const SPLASH_TIMEOUT_MS = 2000;

/** Reacts when the user leaves the application, comes back to it, or opens it by a link or a shortcut. */
export function followLife(shell: PhoneApi, platform: PlatformService) {
  const { logger, signal } = platform;
  const listen = <Name extends keyof PhoneEvents>(name: Name, handler: (data: PhoneEvents[Name]) => void) =>
    signal.addEventListener('abort', shell.on(name, handler));

  setTimeout(() => platform.hidePhoneSplash(), SPLASH_TIMEOUT_MS);
  if (shell.info.system === 'ios') queueMicrotask(() => void platform.cleanLocalVideoFiles());
  // The constructor of `PlatformService` is still running. Lock the orientation when it has ended.
  queueMicrotask(() => platform.turnToOrientation());

  listen('pause', () => {
    logger.info('capacitor pause');
    next(() => platform.trigger('suspend'));
  });
  listen('resume', () => {
    logger.info('capacitor resume');
    next(() => {
      platform.trigger('resume');
      platform.trigger('window_focus');
    });
  });
  listen('back', () => document.dispatchEvent(new Event('backButton')));
  platform.on('orientation_change', () => {
    shell.screen.darkenStatusBar().catch((error: unknown) => logger.warn('a request to the phone failed', { error }));
  });

  const report = (error: unknown) => logger.error('a link was not followed', { error });
  const follow = (text: string) => void followLink(platform, text).catch(report);
  listen('link', follow);
  listen('shortcut', (id) => {
    joinRoom(platform, id).catch((error: unknown) => logger.info('the room was not joined', { error }));
  });
  shell.app.launch().then((text) => {
    if (text !== null) follow(text);
  }, report);

  listen('transfer', ({ loaded, total }) => {
    if (total) platform.logFileTransferProgress(loaded / total);
  });
}

/** Joins the room of a shortcut, without the notice that a link shows. */
async function joinRoom(platform: PlatformService, short: string) {
  await firstScreen;
  const { rooms } = await platform.links;
  await rooms.joinRoom.perform(short, false);
}
