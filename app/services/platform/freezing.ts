import { task } from 'ember-concurrency';
import { waitUntil } from '../../lib/util/waitUntil.ts';
import type { DisplayRecord } from '../socket/index.ts';
import type PlatformService from './index.ts';
import { waitFor } from './window.ts';

const PATIENCE = 10_000;

/** In ms: so long a hidden window may still be in the picture. */
const HIDING = { capacitor: 0, electron: 1000, chrome: 1000, browser: 0 };
/** Phones put a screen of their own in front of the page first. */
const FREEZING = { ...HIDING, capacitor: 10_000 };

const delayWith =
  (margins: typeof HIDING) =>
  ({ socket, wrapper }: PlatformService, display: DisplayRecord | null | undefined) =>
    display && socket.displayIsMyActiveStream(display) ? socket.smoothness + margins[wrapper] : 0;

/** How long the box waits, in ms, until its picture of this client's own share is up to date. */
export const freezeDelay = delayWith(FREEZING);
export const screenshotDelay = delayWith(HIDING);

export async function moveOrMinimizeAndFreezeStream(
  { host, socket }: PlatformService,
  freeze: boolean,
  delay: number,
  { id }: DisplayRecord,
  minimise: boolean,
) {
  const moved = await host.window.leaveSharedDisplay();
  if (!moved && minimise) host.window.minimize();
  await socket.freezeStream(freeze, delay, id);
}

/** Holds the picture that a class is asked about, for as long as the teacher is on the screen with the answers. */
export class StudentFeedback {
  constructor(readonly platform: PlatformService) {}

  open = task({ restartable: true }, async (kind: 'assessment' | 'polling', minimise: boolean) => {
    const { platform } = this;
    const { intl, notifications, router, socket, storage } = platform;
    const display = socket.myDisplay;
    if (display && !socket.frozen) {
      const minimised = minimise && storage.automaticMinimise;
      const delay = platform.isPhoneShell ? 0 : freezeDelay(platform, display);
      try {
        this.freeze(true, delay, display, minimised);
        await waitFor(() => socket.frozen, PATIENCE + delay);
      } finally {
        if (minimised) platform.unminimize();
      }
      notifications.show('display', intl.t('service_platform.paused_notification'));
    }

    const screen = `home.rooms.room.student-${kind}`;
    const isOpen = () => router.currentRouteName === screen;
    router.transitionTo(screen);
    await waitFor(isOpen, PATIENCE);
    await waitUntil(() => !isOpen());

    if (!display || !socket.frozen) return;
    this.freeze(false, 0, display, false);
    await waitFor(() => !socket.frozen, PATIENCE);
    notifications.show('display', intl.t('service_platform.unpaused_notification'));
  });

  /** The box's list of displays tells whether it has worked. */
  private freeze(...request: [freeze: boolean, delay: number, display: DisplayRecord, minimise: boolean]) {
    moveOrMinimizeAndFreezeStream(this.platform, ...request).catch((error: unknown) =>
      this.platform.logger.warn('the box did not change the frozen display', { error }),
    );
  }
}
