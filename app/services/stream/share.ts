import type { StreamType } from '../../lib/enums/index.ts';

/** The network's quality, measured during a share. Unknown values are null. */
export interface StreamStats {
  count_lost: number | null;
  count_sent: number | null;
  rtt_ms: number | null;
  target_bitrate?: number;
  actual_bitrate?: number;
}

/**
 * What a shell adds to sharing. A shell is the application in which the client's page runs, such as the desktop
 * application.
 */
export interface ShellSharing {
  /**
   * Shares the screen by the shell's own means, without WebRTC. Resolves with false if nothing was started. Rejects on
   * failure.
   */
  start: (share: Share) => Promise<boolean>;
  /** Makes the device ready for a share over WebRTC, which the page captures. */
  prepare: (share: Share, camera?: MediaDeviceInfo) => Promise<void>;
  /**
   * Moves the computer's sound from its loudspeakers to the room, when the room sees a share that was hidden until now.
   */
  showSound?: () => Promise<void>;
  /** Whether the client's window lies on a display that only the room sees. */
  coversWindow?: () => Promise<boolean>;
}

/** The running share. It starts in several steps, and the user may stop it between any two of them. */
export default class Share {
  isStopped = false;
  /** The display that the box has ordered this share for. Is set only for shares over WebRTC. */
  displayId?: string;
  /** Returns the network's quality for the box. A native streamer may return other fields, which are sent unchanged. */
  getNetworkStats?: () => Promise<StreamStats | undefined>;
  /** The computer's display that is captured, if the shell knows it. */
  getStreamingDisplayId?: () => Promise<number>;
  setConsumerCount?: (count: number) => void;

  #undo: (() => void)[] = [];

  constructor(readonly streamType: StreamType) {}

  /** Registers how a step is undone when the share stops. If the share has already stopped, `undo` runs at once. */
  onStop(undo: () => void) {
    if (this.isStopped) undo();
    else this.#undo.unshift(undo);
  }

  /** Stops the share, and undoes its steps, the latest one first. */
  stop() {
    this.isStopped = true;
    for (const undo of this.#undo.splice(0)) undo();
  }
}
