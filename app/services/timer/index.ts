import { service } from '@ember/service';
import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import type RouterService from '@ember/routing/router-service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import { TimerPhase, TimerPosition } from '../../lib/enums/index.ts';
import { twoDigits } from '../../lib/util/formatSeconds.ts';
import { untilDoneOrSilent } from '../socket/patience.ts';
import { setIntervalInRunLoop } from '../../lib/util/setIntervalInRunLoop.ts';
import type ConnectedDevicesService from '../connected-devices/index.ts';
import type CurrentUserService from '../current-user/index.ts';
import type PlatformService from '../platform/index.ts';
import type SocketService from '../socket/index.ts';
import type { DisplayRecord, TimerUpdate } from '../socket/index.ts';
import type StorageService from '../storage/index.ts';

const MINUTE_S = 60;
const DEFAULT_DURATION_S = 5 * MINUTE_S;
const LOW_TIME_S = 6;
/**
 * Each tick renders what depends on the time. More ticks would take a cheap laptop most of its processor, and a countdown
 * can run for a whole exam. Only for the last seconds, the timer's bar moves so fast that one would see it jump.
 */
const TICKS_A_SECOND = 4;
const LOW_TICKS_A_SECOND = 30;
const ALERT = `${import.meta.env.BASE_URL}audio/timer-alert.mp3`;

const PAUSED: TimerPhase[] = [TimerPhase.PAUSE, TimerPhase.PAUSE_LOW];
const TIMING: TimerPhase[] = [TimerPhase.START, TimerPhase.LOW, ...PAUSED];

/**
 * The countdown that the room's displays show with the shared content. The box runs the timer, and this service
 * controls and follows it. Durations are in seconds.
 */
export default class TimerService extends DuruService {
  @service declare connectedDevices: ConnectedDevicesService;
  @service declare currentUser: CurrentUserService;
  @service declare platform: PlatformService;
  @service declare router: RouterService;
  @service declare socket: SocketService;
  @service declare storage: StorageService;

  /** What the box last said of the timer. A lost link doesn't stop the timer, so this is kept until the user leaves. */
  @tracked private record: TimerUpdate | null = null;
  /** How long the timer has run since `record` came, in seconds. The box reports only now and then. */
  @tracked private elapsed = 0;
  @tracked minutesInput = '05';
  @tracked secondsInput = '00';
  /** The timer's panel is open in this client. */
  @tracked showTimer = false;
  /** The user is asked whether the timer may end with the last display that they want to stop. */
  @tracked showStopSharingModal = false;

  timerAudio: HTMLAudioElement | null = null;

  /** The player for the end of the countdown. Safari lets it sound only if a press has loaded it. */
  #alert?: HTMLAudioElement;
  #recordedAt = 0;
  #ticking?: number;

  constructor(owner: Owner) {
    super(owner);
    registerDestructor(this, () => clearInterval(this.#ticking));
  }

  protected created() {
    this.platform.on('resume', this.handleTimerResume);
    this.socket.on('timer_update', this.handleTimerUpdate);
  }

  get timing() {
    return this.record !== null && TIMING.includes(this.record.phase);
  }

  get paused() {
    return this.record !== null && PAUSED.includes(this.record.phase);
  }

  get timerCompleted() {
    return this.record?.phase === TimerPhase.END;
  }

  get originalTime() {
    return this.record ? this.record.duration / 1000 : DEFAULT_DURATION_S;
  }

  get currentTimeRemaining() {
    return this.record ? Math.max(0, this.record.remainingTime / 1000 - this.elapsed) : DEFAULT_DURATION_S;
  }

  get position() {
    return this.record?.position ?? this.storage.timerPosition;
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

  /** True when another client has started the timer. Once that client has left the room, any presenter may stop it. */
  get isTimerDisabled() {
    const owner = this.record?.ownerSessionId ?? null;
    return owner !== null && owner !== this.currentUser.sessionId && !this.connectedDevices.hasLeft(owner);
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
    return this.showTimer && !this.platform.isMobile && onRoomScreen && this.socket.isConnected;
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

  /** Starts the timer, or lets a paused one go on. */
  startTimer = () => {
    this.#alert ??= new Audio(ALERT);
    this.#alert.load();
    return this.socket.startTimer();
  };

  pauseTimer = () => this.socket.pauseTimer();
  reset = () => this.socket.resetTimer(DEFAULT_DURATION_S * 1000, this.position);

  async fullReset() {
    this.forget();
    await this.reset();
  }

  /** Forgets the room's timer in this client. In the room it goes on. */
  forget() {
    this.record = null;
    this.followTime();
    this.stopTimerAudio();
    this.showTimer = false;
    this.closeStopSharingModal();
    this.resetTimerInput();
  }

  /** Sends the box the time that the user has typed. */
  async setSocketTimer() {
    const total = MINUTE_S * parseInt(this.minutesInput, 10) + parseInt(this.secondsInput, 10);
    await this.socket.resetTimer(total * 1000, this.position);
  }

  increment = () => this.adjust(MINUTE_S);
  decrement = () => this.adjust(-MINUTE_S);
  incrementByFiveMinutes = () => this.adjust(5 * MINUTE_S);

  /** Returns no promise, because the button would then take no press until the box has answered. Each press counts. */
  private adjust(seconds: number) {
    this.socket.adjustTimer(seconds * 1000).catch((error: unknown) => {
      this.logger.info('the box did not adjust the timer', { error });
    });
  }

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

  /** Stops all that the room shows, and the timer with it. */
  closeStreamWhileTimerRunning = async () => {
    const stop = this.socket.displayNone();
    await untilDoneOrSilent(stop.catch((error: unknown) => this.logger.warn('failed to stop stream', { error })));
    this.closeStopSharingModal();
  };

  handleTimerUpdate = (update: TimerUpdate | null) => {
    if (!update) return;
    const before = this.record;
    this.record = update;
    this.followTime();
    this.resetTimerInput();
    if (update.position && update.position !== this.storage.timerPosition) {
      void this.storage.write('timer_position', update.position);
    }
    if (this.timerCompleted && before?.phase !== TimerPhase.END) {
      this.showTimer = true;
      // The sound belongs to the client that has started this countdown, even if the box no longer names an owner. Without
      // `before`, the countdown has ended while the user was out of the room.
      const owner = update.ownerSessionId ?? before?.ownerSessionId;
      if (before && owner === this.currentUser.sessionId) this.playTimerAudio();
    } else if (before?.phase === TimerPhase.END && update.phase === TimerPhase.PRESTART) {
      this.stopTimerAudio();
      this.showTimer = false;
    }
    // The timer isn't running now, so close the question whether to stop the last shared content, and the timer with
    // it. A late answer would stop the content that others show by now.
    if (!this.timing) this.closeStopSharingModal();
    if (this.isTimerDisabled || update.visible === false) this.showTimer = false;
  };

  handleTimerResume = () => {
    const isMine = this.timing && !this.isTimerDisabled;
    if (!isMine || this.socket.visibleDisplays.length === 0) return;
    this.socket.showTimer().catch((error: unknown) => this.logger.warn('failed to show the timer again', { error }));
  };

  private playTimerAudio() {
    this.timerAudio = this.#alert ?? new Audio(ALERT);
    // The network may have been away when the countdown began. Without a new try, the player stays silent.
    if (this.timerAudio.error) this.timerAudio.load();
    this.timerAudio.play().catch((error: unknown) => this.logger.warn('failed to play the timer alert', { error }));
  }

  private stopTimerAudio() {
    this.timerAudio?.pause();
    this.timerAudio = null;
  }

  /** Counts on from the box's latest record while a timer runs that this client may stop, now or later. */
  private followTime() {
    this.elapsed = 0;
    this.#recordedAt = performance.now();
    this.startTicking();
  }

  private startTicking() {
    clearInterval(this.#ticking);
    const runs = this.timing && !this.paused && (this.currentUser.isPresenter || !this.isTimerDisabled);
    if (!runs) return;
    const { isTimerLow } = this;
    const tick = () => {
      this.elapsed = (performance.now() - this.#recordedAt) / 1000;
      if (this.isTimerLow !== isTimerLow) this.startTicking();
    };
    this.#ticking = setIntervalInRunLoop(tick, 1000 / (isTimerLow ? LOW_TICKS_A_SECOND : TICKS_A_SECOND));
  }
}
