import { service } from '@ember/service';
import { next } from '@ember/runloop';
import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import type RouterService from '@ember/routing/router-service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import { TimerPhase, TimerPosition } from '../../lib/enums/index.ts';
import { twoDigits } from '../../lib/util/formatSeconds.ts';
import { untilDone } from '../../lib/util/patience.ts';
import { setIntervalInRunLoop } from '../../lib/util/setIntervalInRunLoop.ts';
import type CurrentUserService from '../current-user/index.ts';
import type PlatformService from '../platform/index.ts';
import type SocketService from '../socket/index.ts';
import type { DisplayRecord, TimerUpdate } from '../socket/index.ts';
import type StorageService from '../storage/index.ts';

const MINUTE_S = 60;
const DEFAULT_DURATION_S = 5 * MINUTE_S;
const LOW_TIME_S = 6;
const TICKS_A_SECOND = 30;
const ALERT = `${import.meta.env.BASE_URL}audio/timer-alert.mp3`;

const PAUSED: TimerPhase[] = [TimerPhase.PAUSE, TimerPhase.PAUSE_LOW];
const TIMING: TimerPhase[] = [TimerPhase.START, TimerPhase.LOW, ...PAUSED];

/**
 * The countdown that the room's displays show with the shared content. The box runs the timer, and this service
 * controls and follows it. Durations are in seconds.
 */
export default class TimerService extends DuruService {
  @service declare currentUser: CurrentUserService;
  @service declare platform: PlatformService;
  @service declare router: RouterService;
  @service declare socket: SocketService;
  @service declare storage: StorageService;

  @tracked currentTimeRemaining = DEFAULT_DURATION_S;
  @tracked originalTime = DEFAULT_DURATION_S;
  @tracked minutesInput = '05';
  @tracked secondsInput = '00';
  @tracked ownerSessionId: string | null = null;
  @tracked paused = false;
  @tracked timing = false;
  @tracked timerCompleted = false;
  @tracked position: TimerPosition;
  /** The timer's panel is open in this client. */
  @tracked showTimer = false;
  @tracked showStopSharingModal = false;
  /** Whether this client has started the timer. Only then does it sound the alert at the end. */
  @tracked didStartTimer = false;

  /**
   * Between two updates of the box, the client counts by itself: from this remaining time, which was right at
   * `timeUpdatedAt`.
   */
  previousUnpauseTime = DEFAULT_DURATION_S;
  timeUpdatedAt = 0;
  timerAudio: HTMLAudioElement | null = null;

  #ticking?: number;

  constructor(owner: Owner) {
    super(owner);
    this.position = this.storage.timerPosition;
    registerDestructor(this, () => this.stopTicking());
    next(this, () => {
      if (this.isDestroying) return;
      this.platform.on('resume', this.handleTimerResume);
      this.socket.on('timer_update', this.handleTimerUpdate);
    });
  }

  get minutes() {
    return Math.floor(this.currentTimeRemaining / MINUTE_S);
  }

  get seconds() {
    return Math.floor(this.currentTimeRemaining % MINUTE_S);
  }

  get formattedMinutes() {
    return twoDigits(this.minutes);
  }

  get formattedSeconds() {
    return twoDigits(this.seconds);
  }

  get formattedTime() {
    return `${this.formattedMinutes}:${this.formattedSeconds}`;
  }

  get formattedTimeButtonText() {
    return this.currentTimeRemaining < MINUTE_S ? `${this.seconds}s` : `${this.minutes}m`;
  }

  get isTimerLow() {
    return this.currentTimeRemaining < LOW_TIME_S;
  }

  get phase(): TimerPhase {
    if (this.timerCompleted) return TimerPhase.END;
    if (this.paused) return this.isTimerLow ? TimerPhase.PAUSE_LOW : TimerPhase.PAUSE;
    if (this.timing) return this.isTimerLow ? TimerPhase.LOW : TimerPhase.START;
    return TimerPhase.PRESTART;
  }

  /**
   * The remaining time in per cent, as the length of the timer's bar. For the last seconds, the bar becomes full again
   * and shows only these.
   */
  get timerProgress() {
    return (this.currentTimeRemaining / (this.isTimerLow ? LOW_TIME_S : this.originalTime)) * 100;
  }

  /** True when another client has started the timer. */
  get isTimerDisabled() {
    return this.ownerSessionId !== null && this.ownerSessionId !== this.currentUser.sessionId;
  }

  get isTimerEnabled() {
    return (
      this.currentUser.enableShareScreenTimer &&
      this.socket.hasShareScreenTimerFeature &&
      this.currentUser.isPresenter &&
      !this.socket.portraitMode
    );
  }

  get showButtonTimerText() {
    return this.timing && !this.isTimerDisabled && !this.showTimer;
  }

  get showRoomTimer() {
    const { currentRouteName } = this.router;
    const onRoomScreen = currentRouteName === 'home.rooms.room.index' || currentRouteName === 'home.rooms.room.applets';
    return this.showTimer && !this.platform.isMobile && onRoomScreen;
  }

  get showWhiteboardTimerButton() {
    return this.isTimerEnabled && !this.platform.isMobile && this.socket.visibleDisplays.length > 0;
  }

  get styleTimerButtonText() {
    return (this.showTimer || this.timing) && !this.isTimerDisabled;
  }

  get isPositionTopLeft() {
    return this.position === TimerPosition.TOP_LEFT;
  }

  get isPositionBottomRight() {
    return this.position === TimerPosition.BOTTOM_RIGHT;
  }

  get timerButtonColour() {
    if (this.isTimerDisabled) return '#370b6e';
    if (this.showTimer && !this.timing) return '#ffffff';
    if (this.paused) return this.isTimerLow ? '#f5e1ab' : '#e4f2fd';
    if (this.timing) return this.isTimerLow ? '#f8bc1c' : '#7de2b8';
    return '#370b6e';
  }

  get timerButtonTextColour() {
    if (this.showTimer && !this.timing) return 'blue';
    return this.paused ? 'lightPurple' : 'purple';
  }

  async startTimer() {
    await this.socket.startTimer();
    this.didStartTimer = true;
    this.countFromNow();
  }

  async unpauseTimer() {
    await this.socket.startTimer();
    this.countFromNow();
  }

  async pauseTimer() {
    this.stopTicking();
    await this.socket.pauseTimer();
  }

  async reset() {
    this.stopTicking();
    await this.socket.resetTimer(DEFAULT_DURATION_S * 1000, this.position);
  }

  async fullReset() {
    this.stopTicking();
    this.stopTimerAudio();
    this.paused = false;
    this.timing = false;
    this.timerCompleted = false;
    this.didStartTimer = false;
    this.showTimer = false;
    this.showStopSharingModal = false;
    this.currentTimeRemaining = DEFAULT_DURATION_S;
    this.resetTimerInput();
    await this.socket.resetTimer(DEFAULT_DURATION_S * 1000, this.position);
  }

  /** Sends the box the time that the user has typed. */
  async setSocketTimer() {
    const total = MINUTE_S * parseInt(this.minutesInput, 10) + parseInt(this.secondsInput, 10);
    await this.socket.resetTimer(total * 1000, this.position);
  }

  increment = () => this.socket.adjustTimer(MINUTE_S * 1000);
  decrement = () => this.socket.adjustTimer(-MINUTE_S * 1000);
  incrementByFiveMinutes = () => this.socket.adjustTimer(5 * MINUTE_S * 1000);

  setTimerPositionTopLeft = () => this.socket.adjustTimerPosition(TimerPosition.TOP_LEFT);
  setTimerPositionBottomRight = () => this.socket.adjustTimerPosition(TimerPosition.BOTTOM_RIGHT);

  toggleTimerVisible = async () => {
    const show = !this.showTimer;
    if (!this.timing && !this.timerCompleted) {
      await (show ? this.socket.showTimer() : this.socket.hideTimer());
    }
    // Show or hide the timer's panel only after the box's reply: before the reply, the box sends an update of the
    // timer, which may have closed the panel.
    this.showTimer = show;
  };

  resetTimerInput() {
    this.minutesInput = this.formattedMinutes;
    this.secondsInput = this.formattedSeconds;
  }

  /**
   * Tells whether to ask the user before they stop what this display shows. If nothing else is shown in the room, the
   * running timer ends, too.
   */
  shouldShowTimerModal(display: DisplayRecord) {
    const { displayList } = this.socket;
    if (!displayList || !this.timing || this.showStopSharingModal) return false;
    const covered = displayList.reduce((count, { screens }) => count + screens.length, 0);
    return covered - display.screens.length <= 0;
  }

  closeStopSharingModal = () => {
    this.showStopSharingModal = false;
  };

  closeStreamWhileTimerRunning = async () => {
    const stop = this.socket.displayNone();
    await untilDone(stop.catch((error: unknown) => this.logger.warn('failed to stop stream', { error })));
    this.closeStopSharingModal();
  };

  handleTimerUpdate = (update: TimerUpdate | null) => {
    if (!update) return;
    const wasCompleted = this.timerCompleted;
    this.timing = TIMING.includes(update.phase);
    this.paused = PAUSED.includes(update.phase);
    this.timerCompleted = update.phase === TimerPhase.END;
    if (!this.timing || this.paused) this.stopTicking();
    if (wasCompleted && update.phase === TimerPhase.PRESTART) {
      this.stopTimerAudio();
      this.showTimer = false;
    } else if (this.timerCompleted) {
      this.timerComplete();
    }
    // The timer isn't running now, so close the question whether to stop the last shared content, and the timer with
    // it. A late answer would stop the content that others show by now.
    if (!this.timing) this.closeStopSharingModal();

    this.originalTime = update.duration / 1000;
    this.currentTimeRemaining = update.remainingTime / 1000;
    this.resetTimerInput();
    this.ownerSessionId = update.ownerSessionId ?? null;
    if (update.position === this.position) this.countFrom(this.currentTimeRemaining);
    else if (update.position) {
      this.position = update.position;
      void this.storage.write('timer_position', update.position);
    }
    if (this.isTimerDisabled || update.visible === false) this.showTimer = false;
  };

  handleTimerResume = () => {
    const isMine = this.timing && !this.isTimerDisabled;
    if (!isMine || this.socket.visibleDisplays.length === 0) return;
    this.socket.showTimer().catch((error: unknown) => this.logger.warn('failed to show the timer again', { error }));
  };

  private timerComplete() {
    this.stopTicking();
    this.showTimer = true;
    if (!this.didStartTimer) return;
    this.didStartTimer = false;
    this.timerAudio = new Audio(ALERT);
    // Don't await the sound: this update of the timer must be applied completely before the box's next update comes.
    this.timerAudio.play().catch((error: unknown) => this.logger.warn('failed to play the timer alert', { error }));
  }

  private stopTimerAudio() {
    this.timerAudio?.pause();
    this.timerAudio = null;
  }

  private countFrom(remaining: number) {
    this.previousUnpauseTime = remaining;
    this.timeUpdatedAt = performance.now();
  }

  private countFromNow() {
    this.countFrom(this.currentTimeRemaining);
    this.stopTicking();
    this.#ticking = setIntervalInRunLoop(this.tick, 1000 / TICKS_A_SECOND);
  }

  private tick = () => {
    const elapsed = (performance.now() - this.timeUpdatedAt) / 1000;
    this.currentTimeRemaining = Math.max(0, this.previousUnpauseTime - elapsed);
  };

  private stopTicking() {
    clearInterval(this.#ticking);
  }
}
