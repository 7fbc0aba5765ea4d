import { cancel, later, type Timer } from '@ember/runloop';
import type Share from '../../../services/stream/share.ts';
import type StreamService from '../../../services/stream/index.ts';

const PAUSE_MS = 1000;

/**
 * While the user shares a single window and draws on a picture in Duru, the displays show Duru's window instead of the
 * shared window. When the user stops drawing, the shared window comes back.
 */
export default class SharedWindow {
  /** The share that shows Duru's window now, in place of its own. */
  #share: Share | null = null;
  #switching?: Timer;

  constructor(private stream: StreamService) {}

  showOwn() {
    const { stream } = this;
    const { ownWindowSourceId, streamer } = stream;
    if (!streamer?.sourceId || ownWindowSourceId === null) return;
    this.#share = streamer;
    this.#switching = later(() => {
      if (stream.streamer === streamer) void stream.resetWebRTCSource(undefined, ownWindowSourceId);
    }, PAUSE_MS);
  }

  async restore() {
    const { stream } = this;
    const share = this.#share;
    cancel(this.#switching);
    this.#share = null;
    if (!share || stream.streamer !== share) return;
    const outcome = await stream.resetWebRTCSource();
    if (outcome === 'switched' || outcome === 'replaced' || stream.streamer !== share) return;
    // If the shared window can't return to the displays, for example because it has been closed, end the share.
    // Otherwise the displays would go on showing Duru's window.
    await stream.takeOff();
  }
}
