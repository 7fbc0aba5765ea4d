import { cancel, later, type Timer } from '@ember/runloop';
import type StreamService from '../../services/stream/index.ts';

const PAUSE = 1000;

/** Who shares a single window would draw unseen: the displays show the client's own window until the drawing is done. */
export default class SharedWindow {
  #replaced: string | null = null;
  #switching?: Timer;

  constructor(private stream: StreamService) {}

  showOwn() {
    const { stream } = this;
    const { ownWindowSourceId, sourceId } = stream;
    if (sourceId === null || ownWindowSourceId === null) return;
    this.#replaced = sourceId;
    stream.sourceId = ownWindowSourceId;
    this.#switching = later(() => void stream.resetWebRTCSource(), PAUSE);
  }

  async restore() {
    cancel(this.#switching);
    if (this.#replaced === null) return;
    const { stream } = this;
    // Without a share, the next one must not show a window that nobody has chosen for it.
    stream.sourceId = stream.streamer ? this.#replaced : null;
    this.#replaced = null;
    if (stream.streamer) await stream.resetWebRTCSource();
  }
}
