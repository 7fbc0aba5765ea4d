import type PlatformService from './index.ts';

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
