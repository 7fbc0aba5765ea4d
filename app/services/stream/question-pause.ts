import { associateDestroyableChild, registerDestructor } from '@ember/destroyable';
import { next } from '@ember/runloop';
import { task } from 'ember-concurrency';
import { freezeDelay, moveOrMinimizeAndFreezeStream } from '../platform/freezing.ts';
import type PlatformService from '../platform/index.ts';
import { waitFor } from '../platform/window.ts';
import type { DisplayRecord } from '../socket/index.ts';

const TIMEOUT_MS = 10_000;
const ROOM = 'home.rooms.room';
/** The teacher prepares questions and reads the answers on these screens. */
const SCREENS = [`${ROOM}.student-assessment`, `${ROOM}.student-polling`];

interface Manner {
  delay?: number;
  minimise?: boolean;
  /** The pause stays when the teacher leaves the questions, like one by hand. */
  stays?: boolean;
}

/** Pauses this client's share while the teacher is on one of the screens with questions and answers. */
export default class QuestionPause {
  /** The id of the display that goes on when the teacher leaves the questions. */
  #paused: string | null = null;

  constructor(private platform: PlatformService) {
    associateDestroyableChild(platform, this);
    const { router, socket } = platform;
    router.on('routeDidChange', this.#goOn);
    registerDestructor(this, () => router.off('routeDidChange', this.#goOn));
    // The box's message may also have the teacher's question, whose answers then open again. Read the whole message.
    socket.listen(this, { display_list: () => next(this.#goOn) });
  }

  /** Opens one of the screens, but only when the class no longer sees what happens on this computer. */
  open = task({ restartable: true }, async (kind: 'assessment' | 'polling', minimise: boolean, stays: boolean) => {
    const { isPhoneShell, notifications, router, socket, storage } = this.platform;
    const before = router.currentRouteName;
    const delay = isPhoneShell || stays ? 0 : freezeDelay(this.platform, socket.myDisplay);
    try {
      await this.hide({ delay, minimise: minimise && storage.automaticMinimise, stays });
    } catch (error) {
      if (router.currentRouteName === before) notifications.sorry();
      throw error;
    }
    // The box may have taken so long that the user has gone on to another screen.
    if (router.currentRouteName === before) await router.transitionTo(`${ROOM}.student-${kind}`).catch(() => {});
    next(this.#goOn);
  });

  /** Pauses a share that isn't paused yet, before the class sees how the teacher prepares a question. */
  async hide(manner?: Manner) {
    const { intl, socket } = this.platform;
    const { frozen, myDisplay, resumedDisplayId } = socket;
    // The box may still have to end the last pause.
    if (!myDisplay || (frozen && myDisplay.id !== resumedDisplayId)) return;
    await this.pause(myDisplay, manner);
    this.#tell(intl.t('service_platform.paused_notification'));
  }

  async pause(display: DisplayRecord, { delay = 0, minimise = false, stays = false }: Manner = {}) {
    const { socket } = this.platform;
    this.#paused = stays ? null : display.id;
    const freezing = moveOrMinimizeAndFreezeStream(this.platform, true, delay, display, minimise);
    try {
      await Promise.all([freezing, waitFor(() => socket.frozen, TIMEOUT_MS + delay)]);
    } finally {
      freezing.then(
        (bringBack) => bringBack(),
        () => {},
      );
    }
  }

  /** The teacher pauses the share by hand, or lets it go on. So it stays like this after the questions. */
  leaveToHand() {
    this.#paused = null;
  }

  /**
   * Lets the share go on when the teacher has left the questions. The box may have paused it only after that, or the link
   * was lost meanwhile, so this also runs after each list of displays.
   */
  #goOn = () => {
    const { intl, logger, router, socket } = this.platform;
    const { frozen, myDisplay } = socket;
    if (this.open.isRunning || SCREENS.includes(router.currentRouteName ?? '')) return;
    if (!frozen || myDisplay?.id !== this.#paused) return;
    this.#paused = null;
    moveOrMinimizeAndFreezeStream(this.platform, false, 0, myDisplay, false).then(
      () => this.#tell(intl.t('service_platform.unpaused_notification')),
      (error: unknown) => logger.warn('the share stays paused', { error }),
    );
  };

  /** The user is just changing to another screen, and shall read this there. */
  #tell(text: string) {
    this.platform.notifications.show('display', text, [], { persistAfterTransition: true });
  }
}
