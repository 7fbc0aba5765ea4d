import { cancel, later, type Timer } from '@ember/runloop';
import type StreamService from '../../../services/stream/index.ts';

const PAUSE = 1000;

/** While the user shares a single window and draws on a picture, the displays show the client's own window instead. */
export default class SharedWindow {
  #replaced: string | null = null;
  #switching?: Timer;

  constructor(private stream: StreamService) {}

  showOwn() {
    const { stream } = this;
    const { ownWindowSourceId, sourceId, streamer } = stream;
    if (sourceId === null || ownWindowSourceId === null) return;
    // Nothing is shared. Forget the window that was chosen, or the next share would show it without a question.
    if (!streamer) {
      stream.sourceId = null;
      return;
    }
    this.#replaced = sourceId;
    stream.sourceId = ownWindowSourceId;
    this.#switching = later(() => void stream.resetWebRTCSource(), PAUSE);
    // When this share ends, the next share has a source of its own. Don't bring the old window back then.
    streamer.onStop(() => {
      if (this.#replaced === null) return;
      cancel(this.#switching);
      this.#replaced = null;
      stream.sourceId = null;
    });
  }

  async restore() {
    const { stream } = this;
    const { streamer } = stream;
    cancel(this.#switching);
    if (this.#replaced === null) return;
    stream.sourceId = this.#replaced;
    this.#replaced = null;
    const outcome = await stream.resetWebRTCSource();
    if (outcome === 'switched' || outcome === 'replaced' || stream.streamer !== streamer) return;
    // The shared window has been closed meanwhile. End the share, or the displays would go on showing the client's own
    // window.
    await stream.takeOff();
  }
}
