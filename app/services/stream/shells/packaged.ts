import type StreamService from '../index.ts';
import type { ShellSharing } from '../share.ts';

/** Sharing without WebRTC from the application for Chromebooks. The component `stream-bridge` does the work. */
export default (stream: StreamService): ShellSharing => ({
  start: (share) => {
    if (!stream.streamRoomHost) throw new Error('stream room host undefined');
    stream.trigger('startSharing', share);
    share.onStop(() => stream.trigger('stopSharing'));
    return Promise.resolve(true);
  },
  prepare: () => Promise.resolve(),
});
