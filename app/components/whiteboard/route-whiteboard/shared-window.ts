import { cancel, later, type Timer } from '@ember/runloop';
import type StreamService from '../../../services/stream/index.ts';

const PAUSE_MS = 1000;

/**
 * While the user shares a single window and draws on a picture in Duru, the displays show Duru's window instead of the
 * shared window. When the user stops drawing, the shared window comes back.
 */
export default class SharedWindow {
  #replaced: string | null = null;
  #switching?: Timer;

  constructor(private stream: StreamService) {}

  showOwn() {
    const { stream } = this;
    const { ownWindowSourceId, sourceId, streamer } = stream;
    if (sourceId === null || ownWindowSourceId === null) return;
    // Nothing is shared now. Forget the window that the user chose earlier, or the next share would show that window
    // without asking.
    if (!streamer) {
      stream.sourceId = null;
      return;
    }
    this.#replaced = sourceId;
    stream.sourceId = ownWindowSourceId;
    this.#switching = later(() => void stream.resetWebRTCSource(), PAUSE_MS);
    // When this share ends, forget its window. Otherwise `restore` would put that window into the next share.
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
    // If the shared window can't return to the displays, for example because it has been closed, end the share.
    // Otherwise the displays would go on showing Duru's window.
    await stream.takeOff();
  }
}
