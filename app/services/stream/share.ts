import type { StreamType } from '../../lib/enums/index.ts';

/** What a share measures of the network. Null is unknown. */
export interface StreamStats {
  count_lost: number | null;
  count_sent: number | null;
  rtt_ms: number | null;
  target_bitrate?: number;
  actual_bitrate?: number;
}

/** What a shell adds to sharing. */
export interface ShellSharing {
  /** Sends the screen without the page. Resolves with false when nothing was started, and rejects when that failed. */
  start: (share: Share) => Promise<boolean>;
  /** Makes the device ready for a share that the page captures. */
  prepare: (share: Share, camera?: MediaDeviceInfo) => Promise<void>;
  /** Sends the sound of a share that was hidden until now. */
  showSound?: () => Promise<void>;
  /** Whether the client's window lies on a display that only the room sees. */
  coversWindow?: () => Promise<boolean>;
}

/** The share that runs. Its start has several steps, and a stop can come between any two of them. */
export default class Share {
  isStopped = false;
  /** The display that the box has ordered this share for. Set where the page sends the picture. */
  displayId?: string;
  /** A native streamer has a record of its own, which the box gets as it is. */
  getNetworkStats?: () => Promise<StreamStats | undefined>;
  /** The display that is captured, where a shell knows it. */
  getStreamingDisplayId?: () => Promise<number>;
  setConsumerCount?: (count: number) => void;

  #undo: (() => void)[] = [];

  constructor(readonly streamType: StreamType) {}

  /** Says how a step is undone. That happens at once if the share has been stopped meanwhile. */
  onStop(undo: () => void) {
    if (this.isStopped) undo();
    else this.#undo.unshift(undo);
  }

  /** Undoes the latest step first. */
  stop() {
    this.isStopped = true;
    for (const undo of this.#undo.splice(0)) undo();
  }
}
