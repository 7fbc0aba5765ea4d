import { associateDestroyableChild } from '@ember/destroyable';
import { task, timeout } from 'ember-concurrency';
import type { DisplayRecord } from '../socket/index.ts';
import { freezeDelay, moveOrMinimizeAndFreezeStream } from './freezing.ts';
import type PlatformService from './index.ts';
import { waitFor } from './window.ts';

const TIMEOUT_MS = 10_000;
const LOOK_EVERY_MS = 100;

/** Freezes the shared picture while the teacher is on the screen with the students' answers. */
export default class StudentFeedback {
  /**
   * The id of the display that the client has frozen while the answers are open. Only this display is unfrozen
   * afterwards. A display that the teacher had paused before stays paused.
   */
  #frozen?: string;

  constructor(readonly platform: PlatformService) {
    associateDestroyableChild(platform, this);
  }

  open = task({ restartable: true }, async (kind: 'assessment' | 'polling', minimise: boolean) => {
    const { platform } = this;
    const { intl, notifications, router, socket, storage } = platform;
    const display = socket.myDisplay;
    const before = router.currentRouteName;
    if (display && !socket.frozen) {
      this.#frozen = display.id;
      const delay = platform.isPhoneShell ? 0 : freezeDelay(platform, display);
      const pause = this.freeze(true, delay, display, minimise && storage.automaticMinimise);
      try {
        // A busy box pauses the share late. Wait for that, because nobody else would let the share go on.
        await pause;
        await waitFor(() => socket.frozen, TIMEOUT_MS + delay);
      } catch (error) {
        this.#frozen = undefined;
        throw error;
      } finally {
        void pause.then((bringBack) => bringBack?.());
      }
      notifications.show('display', intl.t('service_platform.paused_notification'));
    }

    // The box may have taken so long that the user has gone on to another screen.
    if (router.currentRouteName === before) {
      const screen = `home.rooms.room.student-${kind}`;
      const isOpen = () => router.currentRouteName === screen;
      // Don't watch for the open screen: the user may leave it again between two looks.
      await router.transitionTo(screen).catch(() => {});
      while (isOpen()) await timeout(LOOK_EVERY_MS);
    }

    const isOwnPause = display?.id === this.#frozen;
    this.#frozen = undefined;
    if (!display || !isOwnPause || !socket.frozen) return;
    void this.freeze(false, 0, display, false);
    await waitFor(() => !socket.frozen, TIMEOUT_MS);
    notifications.show('display', intl.t('service_platform.unpaused_notification'));
  });

  /** Asks the box to freeze or unfreeze the display. Callers watch `socket.frozen` to know when the box has done it. */
  private async freeze(...request: [freeze: boolean, delay: number, display: DisplayRecord, minimise: boolean]) {
    try {
      return await moveOrMinimizeAndFreezeStream(this.platform, ...request);
    } catch (error) {
      this.platform.logger.warn('the box did not change the frozen display', { error });
      return undefined;
    }
  }
}
