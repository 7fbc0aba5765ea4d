import type { Heard } from '../../../platform/modules.ts';
import type Share from '../../share.ts';
import type { StreamStats } from '../../share.ts';
import type Desktop from './desktop.ts';

/** The functions that share from one operating system. */
export interface System {
  /**
   * Starts the streamer program, which shares without WebRTC. For AirPlay on a Mac, only adds the box to the system's
   * menu, where the user starts the share. Resolves with false if the share has ended or can't start.
   */
  start: (desktop: Desktop, share: Share) => Promise<boolean>;
  /** Prepares the computer for a share over WebRTC, for example its sound and a second display. */
  prepare: (desktop: Desktop, share: Share) => Promise<void>;
}

/** Loads the system's streamer for a share. When the share ends, the streamer ends too, and the other way round. */
export async function loadStreamer({ modules, stream, wish }: Desktop, share: Share, heard: Heard) {
  const streamer = await modules.load('streamer', (event, ...data) => {
    if (event === 'ended' && !share.isStopped) void stream.failNative(share, new Error('the streamer has ended'));
    else heard(event, ...data);
  });
  share.getNetworkStats = () => streamer.getNetworkStats() as Promise<StreamStats | undefined>;
  share.onStop(() => wish(streamer.stop().finally(streamer.end)));
  return streamer;
}
