import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
import type PlatformService from '../../../index.ts';
import { openDefaultRoom } from '../../default-room.ts';
import { followLink } from '../../follow-link.ts';
import { guardReloadKey } from '../../reload-key.ts';

/** Links of the application's own scheme open it on every system. */
const SCHEME = 'duru:';

/** The system has started the application, and no window is open yet. */
const AT_LOGIN = '--was-opened-at-login';

/** Follows the application from its start until the host ends it. */
export function followLife(shell: DesktopApi, platform: PlatformService) {
  const { logger, signal } = platform;
  const listen: DesktopApi['on'] = (name, handler) => {
    const stop = shell.on(name, handler);
    signal.addEventListener('abort', stop);
    return stop;
  };

  /** Since the window was closed, a link has opened it and leads elsewhere than to the default room. */
  let hasLink = false;
  const follow = (args: string[]) => {
    const link = args.find((argument) => argument.startsWith(SCHEME));
    if (link === undefined) return;
    hasLink = true;
    void followLink(platform, link);
  };
  const fail = (error: unknown) => logger.error('the start tells no link', { error });
  const followStart = () => shell.system.launch().then(follow, fail);

  listen('window.closed', () => {
    platform.closed = true;
    hasLink = false;
    platform.trigger('window_close');
    const { intl, notifications, socket } = platform;
    if (socket.isSharingScreen) {
      notifications.show('screen-share', intl.t('service_platform.still_sharing_notification'));
    } else platform.markActiveOnDisk(false);
  });
  listen('window.shown', () => {
    if (!platform.closed) return;
    platform.closed = false;
    platform.trigger('window_show');
    if (platform.socket.isConnected) platform.markActiveOnDisk(true);
    else void followStart().then(() => hasLink || openDefaultRoom(platform));
  });

  // What belongs before the sleep happens after it: nobody else could have run in between.
  listen('woken', () => {
    logger.info('the computer has slept');
    platform.trigger('suspend');
    platform.trigger('resume');
  });

  listen('transfer', ({ loaded, total }) => {
    if (total) platform.logFileTransferProgress(loaded / total);
  });

  // Not before the settings are read: their default is on.
  void Promise.resolve()
    .then(() => platform.storage.restore())
    .then(() => platform.applyOpenAtLogin(platform.storage.openAtLogin));

  // The host has shown the window already.
  listen('launched', () => void followStart());
  const begin = (args: string[]) => {
    platform.launchArguments = args;
    if (args.includes(AT_LOGIN)) platform.closed = true;
    follow(args);
  };
  shell.system.launch().then(begin, fail);

  guardReloadKey(platform);
  listen('quitting', ({ shutdown }) => void cleanUp(shell, platform, shutdown));
  if (shell.info.system === 'mac') followQuitKey(shell, platform);
}

/** Command-Q only closes the window, so that alerts still reach the user. Who gets none wants to end the application. */
function followQuitKey({ system }: DesktopApi, platform: PlatformService) {
  const quit = (event: KeyboardEvent) => {
    const { currentUser } = platform;
    const staysForAlerts = currentUser.canUseDeviceAlerts && !currentUser.enableMacCmdQOverride;
    if (!event.metaKey || event.key.toLowerCase() !== 'q' || staysForAlerts) return;
    event.preventDefault();
    void system.quit();
  };
  document.addEventListener('keydown', quit, { signal: platform.signal });
}

/** Neither a box that is silent nor a full disk keeps the other steps from being done. */
async function cleanUp(shell: DesktopApi, platform: PlatformService, shutdown: boolean) {
  const { logBackup, logger, socket, storage } = platform;
  if (shutdown) {
    void storage.write('last_os_shutdown_time', Date.now());
    logger.info('saved os shutdown time');
  }
  // The computer gets its sound and its displays back, whatever the box says.
  platform.stream.stopSharing();
  const steps = await Promise.allSettled([logBackup.backupAndRotateLogs(false), socket.stopMyDisplay()]);
  for (const step of steps)
    if (step.status === 'rejected') logger.warn('not all is cleaned up', { error: step.reason as unknown });
  await shell.system.cleanedUp();
}
