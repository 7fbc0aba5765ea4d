import { sleep } from '../../lib/util/sleep.ts';
import { waitUntil } from '../../lib/util/waitUntil.ts';
import { isRefusedByBox } from '../socket/framing.ts';
import type StreamService from './index.ts';
import type Share from './share.ts';
import { nameForBox, type ShareSource } from './source.ts';

/** The displays keep a shared window for this long, until the drawing has covered what Duru's window showed before. */
const OPENING_MS = 1000;

/**
 * Shows what the user draws on a picture, in place of the window or the camera that this client shares. At its end, the
 * displays show again what the user has chosen. If that can't be captured any more, the share ends.
 */
export default class Drawing {
  /** Is what the displays show instead: Duru's window, or else a screen. */
  #standIn: ShareSource | null = null;
  #isCaptured = false;
  #isOver = false;

  constructor(
    private stream: StreamService,
    private share: Share,
  ) {
    void this.#show();
  }

  /** Resolves when the displays show again what the user has chosen, or when the share has ended. */
  async end() {
    const { share, stream } = this;
    this.#isOver = true;
    stream.platform.off('fullscreen_change', this.#cover);
    if (!this.#standIn || share.standIn !== this.#standIn) return;
    share.standIn = null;
    if (stream.streamer !== share) return;
    const isNamed = this.#tellBox(share.source);
    const outcome = this.#isCaptured ? await stream.resetWebRTCSource() : 'switched';
    const isBack = outcome === 'switched' || outcome === 'replaced';
    const isRight = isBack && (await isNamed);
    if (!isRight && stream.streamer === share) await stream.takeOff();
  }

  /** Ends the drawing while another screen opens, which the class must not see. */
  leave() {
    const { share, stream } = this;
    if (this.#isCaptured && share.standIn === this.#standIn) stream.trigger('hidePicture', true);
    void this.end();
  }

  async #show() {
    const { share, stream } = this;
    const { platform } = stream;
    const isWindow = share.source.kind === 'window';
    const id = await platform.host.capture?.findOwnWindow();
    if (isWindow && !id) return;
    if (isWindow) await sleep(OPENING_MS);
    // The desktop application captures the whole screen without a question. Only Duru may be on it then.
    const fillsScreen = !id && platform.isDesktopShell;
    if (fillsScreen) await waitUntil(() => this.#isOver || platform.isFullscreen);
    if (this.#isOver || stream.streamer !== share) return;

    this.#standIn = id ? { kind: 'window', id } : { kind: 'screen' };
    share.standIn = this.#standIn;
    const isAccepted = await this.#tellBox(this.#standIn);
    if (this.#isOver) return;
    if (!isAccepted) {
      share.standIn = null;
      return;
    }
    this.#isCaptured = true;
    if (fillsScreen) platform.on('fullscreen_change', this.#cover);
    const outcome = await stream.resetWebRTCSource();
    if (fillsScreen) this.#cover();
    if (outcome === 'switched' || outcome === 'replaced') return;
    // The old picture still runs, for example because the user has closed the browser's picker.
    if (outcome === 'unchanged') this.#isCaptured = false;
    await this.end();
  }

  #cover = () => {
    const { platform } = this.stream;
    if (!this.#isOver) this.stream.trigger('hidePicture', !platform.isFullscreen);
  };

  /** Resolves with false if the box refuses the new source. Windows and the screen have the same name there. */
  async #tellBox(source: ShareSource) {
    const { logger, platform, socket } = this.stream;
    if (this.share.source.kind !== 'camera') return true;
    try {
      await socket.setStreamSource(nameForBox(source));
    } catch (error) {
      logger.warn('the box keeps the source of the share', { error });
      // Without a link, the box hears of the source when it is back.
      if (!isRefusedByBox(error)) return true;
      const text = platform.intl.t('service_notifications.sorry');
      platform.notifications.showWarning(text, [], { persistAfterTransition: true });
      return false;
    }
    return true;
  }
}

/**
 * Shows the user's drawing in place of the shared window, or of the shared camera if `isOnCamera` says that this is what
 * the user draws on. Returns undefined if the displays go on showing what they show.
 */
export function showDrawing(stream: StreamService, isOnCamera: boolean) {
  const { platform, socket, streamer } = stream;
  const kind = streamer?.source.kind;
  const isCovered = kind === 'window' || (kind === 'camera' && isOnCamera && socket.hasSetStreamSourceFeature);
  const mayChange = platform.canSwitchStreamSource && platform.pageCapturesScreen;
  return streamer && isCovered && mayChange ? new Drawing(stream, streamer) : undefined;
}
