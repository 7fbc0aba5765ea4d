import type Owner from '@ember/owner';
import { registerDestructor } from '@ember/destroyable';
import { tracked } from '@glimmer/tracking';
import type { DisplayRecord } from '../../services/socket/index.ts';
import { VideoTypes } from '../enums/index.ts';
import { formatSeconds } from '../util/formatSeconds.ts';
import { setIntervalInRunLoop } from '../util/setIntervalInRunLoop.ts';
import DuruComponent from './duru-component.ts';

const TICK_MS = 500;

/**
 * The base of the controls for playing content. The box reports the position only when something changes, so the client
 * moves the shown position in between. The buttons follow the box's reports, not the user's press.
 */
export default abstract class PlayControls<Signature = unknown> extends DuruComponent<Signature> {
  abstract get display(): DisplayRecord | null;

  /** The time since the box's last report, in ms. It is updated only while the content plays. */
  @tracked localPositionOffset = 0;
  /**
   * The position that the user has chosen on the position bar, and the display to which it belongs. While this is set,
   * the bar shows it for this display, instead of the position that the box has reported.
   */
  @tracked private wish: { displayId: string; seconds: number } | null = null;
  isSeeking = false;

  constructor(owner: Owner, args: Signature extends { Args: infer Args } ? Args : never) {
    super(owner, args);
    const { socket } = this;
    const tick = setIntervalInRunLoop(this.movePosition, TICK_MS);
    socket.listen(this, { display_list: this.followBox });
    registerDestructor(this, () => {
      clearInterval(tick);
    });
  }

  private movePosition = () => {
    if (!this.played.playing) return;
    this.localPositionOffset = performance.now() - this.socket.displayListLastReceivedAt;
  };

  private followBox = () => {
    this.localPositionOffset = 0;
    // The position bar can disappear while the user drags it. Then no event tells that the drag has ended.
    const hasBar = this.isSeekable && !this.isPlayingStaticContent;
    if (!hasBar) this.isSeeking = false;
    if (!this.isSeeking && (this.played.playing || !hasBar)) this.wish = null;
  };

  /** The box's last report about the content on the display. */
  get played(): DisplayRecord['data'] {
    return this.display?.data ?? {};
  }

  get canControl() {
    return this.display !== null && this.socket.canControlDisplay(this.display);
  }

  private get isReady() {
    return this.canControl && this.played.ready === true;
  }

  get canGoPrevious() {
    return this.isReady && this.played.can_go_previous === true;
  }

  get canGoNext() {
    return this.isReady && this.played.can_go_next === true;
  }

  get canTogglePause() {
    return this.isReady && !this.isPlayingStaticContent && !this.played.buffering;
  }

  get canSetSubtitles() {
    return this.canControl && this.played.has_subtitles === true;
  }

  get isSeekable() {
    return this.played.seekable ?? true;
  }

  get isPlayingStaticContent() {
    return this.played.video?.type === VideoTypes.IMAGE;
  }

  get subtitlesIcon() {
    return this.played.subtitles ? 'thic-captions-on' : 'thic-captions-off';
  }

  get privacyIcon() {
    return this.played.privacy_mode ? 'privacy-on' : 'privacy-off';
  }

  // The position, in seconds

  get seekPosition() {
    return this.wish && this.wish.displayId === this.display?.id ? this.wish.seconds : null;
  }

  get position() {
    if (this.isPlayingStaticContent) return 0;
    const { playing, position } = this.played;
    // Add the time since the box's last report only while the content plays. For paused content, `localPositionOffset`
    // may still belong to the display that was shown before.
    const offset = playing ? this.localPositionOffset : 0;
    return this.seekPosition ?? Math.round((position ?? 0) + offset / 1000);
  }

  get duration() {
    return this.played.duration ?? 0;
  }

  get time() {
    return [this.position, this.duration].map((value) => formatSeconds([value], { hideHoursIfZero: true })).join(' / ');
  }

  handleBeginSeek = () => {
    this.isSeeking = true;
  };

  handleSeek = (seconds: number) => {
    this.wish = this.display && { displayId: this.display.id, seconds };
  };

  handleEndSeek = () => {
    this.isSeeking = false;
    const { display, seekPosition, wish } = this;
    if (!display || seekPosition === null) return;
    this.socket.seekVideo(seekPosition, display.id).catch((error: unknown) => {
      this.logger.info('the box did not move the position', { error });
      if (this.wish === wish) this.wish = null;
    });
  };

  // These methods return the request, so that their buttons are busy until the box has answered.

  previous = () => this.display && this.socket.previousVideo(this.display.id);
  play = () => this.display && this.socket.resumeVideo(this.display.id);
  pause = () => this.display && this.socket.pauseVideo(this.display.id);
  next = () => this.display && this.socket.nextVideo(this.display.id);
  toggleSubtitles = () => this.display && this.socket.subtitlesVideo(!this.played.subtitles, this.display.id);
  togglePrivacyMode = () => this.display && this.socket.togglePrivacyMode(this.display);
}
