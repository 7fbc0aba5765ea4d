import { waitUntil } from '../../lib/util/waitUntil.ts';
import type PlatformService from './index.ts';

const PATIENCE = 5000;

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

/** Settles once the window has the wanted size. Phones show the client alone anyway. */
export async function changeFullscreen(platform: PlatformService, wanted: boolean) {
  if (platform.isPhoneShell || platform.getIsFullscreen() === wanted) return;
  await (wanted ? document.documentElement.requestFullscreen() : document.exitFullscreen());
  await waitUntil(() => platform.isFullscreen === wanted, 50, PATIENCE);
}
