import { waitUntil } from '../../lib/util/waitUntil.ts';
import type PlatformService from './index.ts';

const FULLSCREEN_TIMEOUT_MS = 5000;

export async function waitFor(predicate: () => boolean, limitMs: number) {
  await waitUntil(predicate, 50, limitMs).catch(() => {
    throw new Error('timed out');
  });
}

export function fullscreenChanged(platform: PlatformService) {
  platform.isFullscreen = platform.getIsFullscreen();
  platform.trigger('fullscreen_change');
}

export function orientationChanged(platform: PlatformService) {
  const newOrientation = screen.orientation?.type;
  const oldOrientation = platform.currentOrientation;
  if (!newOrientation || newOrientation === oldOrientation) return;
  platform.logger.info('orientation changed', { newOrientation, oldOrientation });
  platform.currentOrientation = newOrientation;
  platform.trigger('orientation_change');
}

/**
 * Enters or leaves full screen. Resolves when the window has changed. Does nothing on phones, where the client always
 * fills the screen.
 */
export async function changeFullscreen(platform: PlatformService, wanted: boolean) {
  if (platform.isPhoneShell) return;
  await platform.host.window.setFullscreen(wanted);
  await waitFor(() => platform.isFullscreen === wanted, FULLSCREEN_TIMEOUT_MS);
}
