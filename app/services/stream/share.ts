import { tracked } from '@glimmer/tracking';
import type { StreamType } from '../../lib/enums/index.ts';
import { WHOLE_SCREEN, type ShareSource } from './source.ts';

/** What is measured of the network during a share. Unknown counts and times are null, unknown bit rates are missing. */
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
   * Starts a share by a streaming method other than WebRTC, such as a native streamer. Resolves with false if it has
   * started none: the client then drops the share.
   */
  start: (share: Share) => Promise<boolean>;
  /** Does the shell's part of a share over WebRTC, such as keeping the device awake. */
  prepare: (share: Share) => Promise<void>;
  /**
   * Is called when the room sees a share that was hidden until now. Silences the computer's loudspeakers if the
   * settings ask for that.
   */
  showSound?: () => Promise<void>;
  /** Whether the client's window lies on a display of the computer that only the room sees. */
  coversWindow?: () => Promise<boolean>;
}

/** One share from this device. It starts in several steps, and may end between any two of them. */
export default class Share {
  isStopped = false;
  /** Whether the share has muted this Windows computer, so that its sound comes from the room's display only. */
  isMuting = false;
  /** What the user has chosen to show. Only `webrtc-bridge` changes it, when it captures something else. */
  @tracked source: ShareSource;
  /** Is what the displays show instead while the user draws. */
  standIn: ShareSource | null = null;
  /** The id of the display that the box lists for this share. */
  displayId?: string;
  /**
   * Returns statistics about the share's connection, which the client sends to the box. A native streamer may return
   * fields that `StreamStats` doesn't have. They are sent unchanged.
   */
  getNetworkStats?: () => Promise<StreamStats | undefined>;
  /** The computer's display that is captured, if the shell knows it. */
  getStreamingDisplayId?: () => Promise<number>;
  setConsumerCount?: (count: number) => void;

  #undo: (() => void)[] = [];

  constructor(
    readonly streamType: StreamType,
    source = WHOLE_SCREEN,
  ) {
    this.source = source;
  }

  /** What the displays show of this device now. */
  get shown() {
    return this.standIn ?? this.source;
  }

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
