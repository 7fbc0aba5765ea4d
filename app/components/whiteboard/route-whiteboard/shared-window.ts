import { cancel, later, type Timer } from '@ember/runloop';
import type StreamService from '../../../services/stream/index.ts';

const PAUSE = 1000;

/** While somebody draws, the displays show the client's own window in place of the single one that is shared. */
export default class SharedWindow {
  #replaced: string | null = null;
  #switching?: Timer;

  constructor(private stream: StreamService) {}

  showOwn() {
    const { stream } = this;
    const { ownWindowSourceId, sourceId, streamer } = stream;
    if (sourceId === null || ownWindowSourceId === null) return;
    // Without a share, the next one must not show a window that nobody has chosen for it.
    if (!streamer) {
      stream.sourceId = null;
      return;
    }
    this.#replaced = sourceId;
    stream.sourceId = ownWindowSourceId;
    this.#switching = later(() => void stream.resetWebRTCSource(), PAUSE);
    // When this share ends, the next one has a source of its own. Don't bring the old window back then.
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
    // The window has been closed meanwhile, and the displays would go on showing the client's own.
    await stream.takeOff();
  }
}
