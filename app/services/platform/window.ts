import { registerDestructor } from '@ember/destroyable';
import Holds from '../../lib/util/holds.ts';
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

/** The way in which a phone or a tablet is held. With "any", the picture turns with the device. */
export type Orientation = 'any' | 'landscape-primary' | 'portrait-primary';

/**
 * Knows which screens need full screen, or an orientation of the device. The next screen begins before the last one has
 * ended. So what a screen has asked for ends only when no other screen needs it.
 */
export class WindowHolds {
  #fullscreen = new Holds<'fullscreen'>(() => this.#leaveFullscreen());
  #orientations = new Holds<Orientation>(() => this.turn());
  #wasFullscreen = false;

  constructor(private platform: PlatformService) {}

  fullscreen(holder: object) {
    if (!this.#fullscreen.has('fullscreen')) this.#wasFullscreen = this.platform.getIsFullscreen();
    const letGo = this.#fullscreen.hold('fullscreen');
    registerDestructor(holder, letGo);
    return letGo;
  }

  orientation(holder: object, orientation: Orientation) {
    registerDestructor(holder, this.#orientations.hold(orientation));
    this.turn();
  }

  /** Turns the picture as the newest screen wants it. Otherwise phones are upright, and tablets turn freely. */
  turn() {
    const { host, isPhone } = this.platform;
    const wanted = this.#orientations.latest ?? (isPhone ? 'portrait-primary' : 'any');
    if (wanted === 'any') host.window.unlockOrientation();
    else host.window.lockOrientation(wanted);
  }

  #leaveFullscreen() {
    const { logger } = this.platform;
    if (this.#wasFullscreen) return;
    this.platform.exitFullscreen().catch((error: unknown) => logger.info('the window stays in full screen', { error }));
  }
}
