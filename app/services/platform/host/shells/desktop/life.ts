import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
import type PlatformService from '../../../index.ts';
import { openDefaultRoom } from '../../default-room.ts';
import { followLink } from '../../follow-link.ts';
import { sharingNotice } from '../../still-sharing.ts';

/** Links with this scheme open the application. */
const SCHEME = 'duru:';

/** Reacts to the events of the application, from its start until the host ends it. */
export function followLife(shell: DesktopApi, platform: PlatformService) {
  const { logger, signal } = platform;
  const listen: DesktopApi['on'] = (name, handler) => {
    const stop = shell.on(name, handler);
    signal.addEventListener('abort', stop);
    return stop;
  };

  /**
   * Is true if the client has followed a link since the window was last closed. The link decides where the user goes,
   * so the client doesn't enter the default room.
   */
  let hasLink = false;
  const follow = (args: string[]) => {
    const link = args.find((argument) => argument.startsWith(SCHEME));
    if (link === undefined) return;
    hasLink = true;
    void followLink(platform, link);
  };
  const fail = (error: unknown) => logger.error('failed to read the arguments of this start', { error });
  const followStart = () => shell.system.launch().then(follow, fail);

  listen('window.closed', () => {
    platform.closed = true;
    hasLink = false;
    platform.trigger('window_close');
    const notice = sharingNotice(platform);
    if (notice) platform.notifications.show(notice.icon, notice.text);
    else platform.markActiveOnDisk(false);
  });
  listen('window.shown', () => {
    if (!platform.closed) return;
    platform.closed = false;
    platform.trigger('window_show');
    if (platform.socket.isConnected) platform.markActiveOnDisk(true);
    else void followStart().then(() => hasLink || openDefaultRoom(platform));
  });

  // Trigger `suspend` only now, after the sleep: the program around the page notices the sleep only when the computer
  // wakes.
  listen('woken', () => {
    logger.info('the computer has slept');
    platform.trigger('suspend');
    platform.trigger('resume');
  });

  listen('transfer', ({ loaded, total }) => {
    if (total) platform.logFileTransferProgress(loaded / total);
  });

  // Wait until the settings are read. Before that, `openAtLogin` is true even if the user has switched it off.
  void Promise.resolve()
    .then(() => platform.storage.restore())
    .then(() => platform.applyOpenAtLogin(platform.storage.openAtLogin));

  // The user has started the application again, maybe by a link. The host shows the window, and the page follows the
  // link.
  listen('launched', () => void followStart());
  const begin = (args: string[]) => {
    platform.launchArguments = args;
    follow(args);
  };
  shell.system.launch().then(begin, fail);
  // The page may have been loaded for a window that is already hidden.
  const note = (isClosed: boolean) => void (platform.closed = isClosed);
  shell.window.isClosed().then(note, (error: unknown) => logger.error('the window may be closed', { error }));

  listen('quitting', ({ shutdown }) => void cleanUp(shell, platform, shutdown));
  if (shell.info.system === 'mac') followQuitKey(shell, platform);
}

/**
 * On a Mac, Command-Q only closes the window, so that alerts still reach the user. This makes Command-Q end the
 * application for users who get no alerts, and for users with the switch `enableMacCmdQOverride`.
 */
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

/** Runs before the application ends. Each step is done even if another step fails, for example on a full disk. */
async function cleanUp(shell: DesktopApi, platform: PlatformService, shutdown: boolean) {
  const { logBackup, logger, socket, storage } = platform;
  if (shutdown) {
    void storage.write('last_os_shutdown_time', Date.now());
    logger.info('saved os shutdown time');
  }
  // First end the share on this computer, without waiting for the box's answer, so that the computer gets its sound and
  // its displays back.
  platform.stream.stopSharing();
  const steps = await Promise.allSettled([logBackup.backupAndRotateLogs(false), socket.stopMyDisplay()]);
  for (const step of steps)
    if (step.status === 'rejected') logger.warn('a step of the clean-up failed', { error: step.reason as unknown });
  await shell.system.cleanedUp();
}
