import { getStoredHardwareId, hashHardwareId } from '../../hardware-id.ts';
import type PlatformService from '../../index.ts';
import { followStartLink } from '../../links/start.ts';
import { readUserAgent } from '../../user-agent.ts';
import { followLocalNetwork } from './local-network.ts';

const FULLSCREEN_EVENTS = ['fullscreenchange', 'webkitfullscreenchange', 'mozfullscreenchange', 'MSFullscreenChange'];

/**
 * Otherwise the browser would open a dropped file or link in place of the client. Text fields take a dropped link, and
 * the area for files has already taken the event. Elsewhere, the pointer shows that nothing can be dropped. Without
 * `dropEffect`, the drop would count as a move, and the whiteboard or another program would delete the dragged text.
 */
function keepClient(event: DragEvent) {
  if (event.defaultPrevented) return;
  const { dataTransfer, target } = event;
  const isOnField = target instanceof Element && target.matches(':read-write');
  if (isOnField && !dataTransfer?.types.includes('Files')) return;
  event.preventDefault();
  if (dataTransfer) dataTransfer.dropEffect = 'none';
}

/**
 * Notices when the window changes to or from full screen, or gets the focus, and keeps dropped files from replacing the
 * client. All shells except phones call this.
 */
export function listenToPage(platform: PlatformService) {
  const { signal } = platform;
  for (const name of FULLSCREEN_EVENTS) document.addEventListener(name, platform.fullscreenChanged, { signal });
  for (const name of ['dragover', 'drop'] as const) document.addEventListener(name, keepClient, { signal });
  window.addEventListener('focus', () => focused(platform), { signal });
}

export function setUpBrowser(platform: PlatformService) {
  platform.logger.info('running in a browser');
  const { friendlyName, ...traits } = readUserAgent(platform.userAgent);
  Object.assign(platform, traits);
  platform.osVersionFriendly = Promise.resolve(friendlyName);
  platform.hardwareId = hashHardwareId(getStoredHardwareId(platform.logger));
  platform.hardwareId.catch((error: unknown) => platform.logger.warn('no hardware id', { error }));
  platform.isPwa = platform.isHttpsContext || matchMedia('(display-mode: standalone)').matches;

  listenToPage(platform);
  followLocalNetwork(platform).catch(() => platform.logger.info('this browser asks nobody about the local network'));
  // Follow the link in the page's address only when the constructor of `PlatformService` has ended.
  queueMicrotask(() => void followStartLink(platform).catch(startLinkFailed(platform)));

  platform.deviceLocales = [navigator.language];
  // Set the language only when the constructor of `PlatformService` has ended. Until then, a service that asks for
  // `PlatformService` would create a second one.
  queueMicrotask(() => platform.storeDeviceLocales(platform.deviceLocales));

  // Ask for the permission to show notifications only at the user's first click. Some browsers ignore the request
  // without a click.
  document.addEventListener('click', () => askForNotices(platform), { once: true, signal: platform.signal });
}

function askForNotices({ logger }: PlatformService) {
  if (!('Notification' in window) || Notification.permission !== 'default') return;
  Notification.requestPermission().catch((error: unknown) => logger.warn('could not ask for notifications', { error }));
}

function startLinkFailed(platform: PlatformService) {
  return (error: unknown) => platform.logger.error('the link of the page was not followed', { error });
}

function focused(platform: PlatformService) {
  platform.logger.info('browser focus');
  platform.trigger('window_focus');
}
