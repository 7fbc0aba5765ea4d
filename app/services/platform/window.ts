import type { ToolbarPosition } from '../../lib/enums/index.ts';
import { unreachable } from '../../lib/util/unreachable.ts';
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
  if (platform.isPhoneShell || platform.getIsFullscreen() === wanted) return;
  await platform.host.window.setFullscreen(wanted);
  await waitFor(() => platform.isFullscreen === wanted, FULLSCREEN_TIMEOUT_MS);
}

const SHARES = new Map([
  ['left', 0],
  ['top', 0],
  ['center', 0.5],
  ['right', 1],
  ['bottom', 1],
]);

/** Returns the coordinates of a window that lies at `position` on a monitor, such as "top_right". */
export function toolbarCoords(
  position: ToolbarPosition,
  width: number,
  height: number,
  displayWidth: number,
  displayHeight: number,
  displayLeft = 0,
  displayTop = 0,
) {
  const [row, column] = position.split('_').map((side) => SHARES.get(side));
  if (row === undefined || column === undefined) return unreachable(position as never);
  return {
    x: Math.floor((displayWidth - width) * column + displayLeft),
    y: Math.floor((displayHeight - height) * row + displayTop),
  };
}
