import type StreamService from '../index.ts';
import type { ShellSharing } from '../share.ts';

/** Sharing from the packaged application. The component `stream-bridge` captures the screen and has it encoded. */
export default (stream: StreamService): ShellSharing => ({
  start: (share) => {
    if (!stream.streamRoomHost) throw new Error('stream room host undefined');
    stream.trigger('startSharing', share);
    share.onStop(() => stream.trigger('stopSharing'));
    return Promise.resolve(true);
  },
  prepare: () => Promise.resolve(),
});
