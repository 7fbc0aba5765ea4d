import { associateDestroyableChild, registerDestructor } from '@ember/destroyable';
import type Transition from '@ember/routing/transition';
import { cancel, later, next, type Timer } from '@ember/runloop';
import { task } from 'ember-concurrency';
import { inTime } from '../../lib/util/inTime.ts';
import { notesOf } from '../../lib/util/notesOf.ts';
import { freezeDelay, moveOrMinimizeAndFreezeStream } from '../platform/freezing.ts';
import type PlatformService from '../platform/index.ts';
import { waitFor } from '../platform/window.ts';
import { isRefusedByBox } from '../socket/framing.ts';
import type { DisplayRecord, InstantPoll } from '../socket/index.ts';

const TIMEOUT_MS = 10_000;
/** If the box refuses to pause the share or to let it go on, it is asked again after this time. */
const REPEAT_MS = 1500;
const ROOM = 'home.rooms.room';
/** The teacher prepares questions and reads the answers on these screens. The class must see neither. */
const SCREENS = [`${ROOM}.student-assessment`, `${ROOM}.student-polling`];

const isForQuestions = (route?: string | null) => SCREENS.includes(route ?? '');

/** A pause of this client's share for the questions. `display` is the id of the share's display. */
type Pause =
  /** The client has asked the box to pause the share. */
  | { is: 'asked for'; display: string }
  /** The share is paused, until the teacher leaves the questions. */
  | { is: 'on'; display: string }
  /** The teacher has left the questions. Over the link with this `linkCount`, the client has asked the box to go on. */
  | { is: 'ending'; display: string; link: number };

/** Pauses the shared picture while the teacher is on one of the screens with questions and answers. */
export default class QuestionPause {
  /** Is null when nothing is paused for the questions. A pause that the teacher has made by hand doesn't count. */
  #pause: Pause | null = null;
  #again?: Timer;
  /** How often the box has refused since it last obeyed. Each time, the client waits longer before it asks again. */
  #refusals = 0;
  /** The id of the display with this client's share, if the last list had one that runs. */
  #shared?: string;
  /** The question whose answers the class could see when they closed because the link was lost. */
  #seen: InstantPoll | null = null;

  constructor(private platform: PlatformService) {
    associateDestroyableChild(platform, this);
    const { router, socket } = platform;
    this.#shared = this.#runningShare?.id;
    router.on('routeDidChange', this.#followRoute);
    registerDestructor(this, () => {
      router.off('routeDidChange', this.#followRoute);
      cancel(this.#again);
    });
    socket.listen(this, { display_list: this.#readList });
  }

  open = task({ restartable: true }, async (kind: 'assessment' | 'polling', minimise: boolean) => {
    const { notifications, router, socket } = this.platform;
    const display = socket.myDisplay;
    const before = router.currentRouteName;
    const { ownInstantPoll } = socket;
    const isSeen =
      this.#seen !== null && ownInstantPoll !== null && this.#seen.started_at === ownInstantPoll.started_at;
    try {
      if (display && !socket.frozen && !isSeen) {
        // The box may never answer. If it answers later, `#begin` ends the pause.
        await inTime(this.#begin(display, minimise), TIMEOUT_MS + freezeDelay(this.platform, display));
      }
    } catch (error) {
      // The user may have opened the questions in another way meanwhile, or left them again.
      this.repeat();
      if (router.currentRouteName === before) notifications.sorry();
      throw error;
    }
    // The box may have taken so long that the user has gone on to another screen.
    if (router.currentRouteName === before) await router.transitionTo(`${ROOM}.student-${kind}`).catch(() => {});
    next(this.#checkPause);
  });

  async #begin(display: DisplayRecord, minimise: boolean) {
    const { platform } = this;
    const { intl, isPhoneShell, storage } = platform;
    const delay = isPhoneShell ? 0 : freezeDelay(platform, display);
    await this.pause(display, delay, minimise && storage.automaticMinimise);
    if (this.#pause?.is === 'on') this.#tell(intl.t('service_platform.paused_notification'));
  }

  /** Pauses the share until the teacher leaves the questions. Resolves when the box has done it. */
  async pause(display: DisplayRecord, delay: number, minimise: boolean) {
    const { socket } = this.platform;
    const asked: Pause = { is: 'asked for', display: display.id };
    this.#pause = asked;
    let bringBack: (() => void) | undefined;
    try {
      // A busy box pauses the share late. Wait for that, because nobody else would let the share go on.
      bringBack = await this.#freeze(true, delay, display, minimise);
      // The box may answer only after the client has asked it once more.
      if (this.#pause !== asked) return;
      await waitFor(() => socket.frozen, TIMEOUT_MS + delay);
      cancel(this.#again);
      if (this.#pause !== asked) return;
      this.#pause = { ...asked, is: 'on' };
      // The teacher may have left the questions meanwhile.
      next(this.#checkPause);
    } catch (error) {
      if (this.#pause === asked) this.#pause = null;
      throw error;
    } finally {
      bringBack?.();
    }
  }

  /** The browser's Back and Forward also lead to these screens. */
  #followRoute = (transition: Transition) => {
    const { from } = transition;
    const { isLinkLost, isPaused } = notesOf(transition);
    const { isMobile, socket } = this.platform;
    this.#seen = isLinkLost && isForQuestions(from?.name) && !this.#pause ? socket.lastPoll : null;
    // If the link is already back, the answers open again now.
    if (isLinkLost && socket.ownInstantPoll && !isMobile) return;
    if (isForQuestions(from?.name) || isPaused) this.#checkPause();
    else this.#pauseOrCheck();
  };

  #pauseOrCheck = (isRepeated = false) => {
    if (!this.#pauseQuestions(isRepeated)) this.#checkPause();
  };

  /** Asks the box again after this time, if the class still sees the questions, or a picture that should go on. */
  repeat(delay = REPEAT_MS) {
    cancel(this.#again);
    this.#again = later(this.#pauseOrCheck, true, delay);
  }

  /**
   * The teacher pauses the share by hand, or lets it go on. So it stays like this, even if the box does only now what it
   * was asked before.
   */
  leaveToHand() {
    this.#pause = null;
  }

  get #runningShare() {
    const { isSharingScreen, myDisplay } = this.platform.socket;
    return isSharingScreen ? myDisplay : null;
  }

  /**
   * Pauses the share if the class sees how the teacher prepares questions. Returns whether it does. If the box hasn't
   * done this at once, the question may run by now, and the class sees its answers.
   */
  #pauseQuestions(isRepeated = false) {
    const { currentUser, router, socket } = this.platform;
    const share = this.#runningShare;
    const isShown = share && !socket.frozen && isForQuestions(router.currentRouteName) && socket.canPauseStream(share);
    if (!isShown || !currentUser.enableStreamFreeze) return false;
    if (socket.ownInstantPoll && !isRepeated) return false;
    this.#pauseAtOnce(share);
    return true;
  }

  #pauseAtOnce(display: DisplayRecord) {
    // The box may never answer.
    this.repeat(TIMEOUT_MS + freezeDelay(this.platform, display));
    this.#begin(display, false).catch((error: unknown) => {
      this.platform.logger.warn('could not pause the share', { error });
    });
  }

  #readList = () => {
    // The box's message may also have the teacher's question, whose answers then open again. Read the whole message.
    next(() => {
      const before = this.#shared;
      this.#shared = this.#runningShare?.id;
      // A colleague can start this share, too.
      if (this.#shared !== undefined && this.#shared !== before && this.#pauseQuestions()) return;
      this.#checkPause();
    });
  };

  /** Lets the share go on when the teacher has left the screens. */
  #checkPause = () => {
    const { intl, router, socket } = this.platform;
    const { displayTransferring, frozen, linkCount, myDisplay, notReceivedDisplays } = socket;
    const pause = this.#pause;
    // Without a link, the screens close, and the display stays as it is. The next list decides.
    if (!pause || pause.is === 'asked for' || this.open.isRunning || notReceivedDisplays || displayTransferring) return;
    const { display } = pause;
    const isOpen = isForQuestions(router.currentRouteName);
    if (myDisplay?.id !== display) this.#pause = null;
    else if (frozen) {
      // What the client has asked over an earlier link won't be done any more.
      if (pause.is === 'ending' && pause.link === linkCount) return;
      this.#pause = isOpen ? { is: 'on', display } : { is: 'ending', display, link: linkCount };
      if (!isOpen) void this.#freeze(false, 0, myDisplay, false);
    } else if (isOpen && pause.is === 'ending') {
      // The teacher has come back before the box has let the share go on.
      this.#pauseAtOnce(myDisplay);
    } else {
      this.#pause = null;
      // If a colleague has let the share go on, `StreamService` tells the user.
      if (pause.is === 'ending') this.#tell(intl.t('service_platform.unpaused_notification'));
    }
  };

  /** The user is just changing to another screen, and shall read this there. */
  #tell(text: string) {
    this.platform.notifications.show('display', text, [], { persistAfterTransition: true });
  }

  /** Asks the box to freeze or unfreeze the display. Callers watch `socket.frozen` to know when the box has done it. */
  async #freeze(freeze: boolean, delay: number, display: DisplayRecord, minimise: boolean) {
    try {
      const bringBack = await moveOrMinimizeAndFreezeStream(this.platform, freeze, delay, display, minimise);
      this.#refusals = 0;
      return bringBack;
    } catch (error) {
      this.platform.logger.warn('the box did not change the frozen display', { error });
      // After a lost link, the next list decides.
      if (!isRefusedByBox(error)) return undefined;
      if (this.#pause?.is === 'ending') this.#pause = { is: 'on', display: this.#pause.display };
      this.#refusals += 1;
      this.repeat(this.#refusals * REPEAT_MS);
      // No pause will come, so `#begin` needn't wait for it.
      if (freeze) throw error;
      return undefined;
    }
  }
}
