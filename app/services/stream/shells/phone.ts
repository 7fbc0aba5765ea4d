import type StreamService from '../index.ts';
import type { ShellSharing } from '../share.ts';
import type Share from '../share.ts';
import { announce } from './airplay.ts';

/** On Android, starts the plugin that captures and sends the screen without WebRTC. */
function sendByPlugin(stream: StreamService, share: Share) {
  const { logger, platform, socket, streamRoomHost, streamRoomName } = stream;
  const { screenshare } = platform;
  if (!screenshare) throw new Error('Android screenshare plugin not present');
  if (!socket.room || !streamRoomHost) throw new Error('room unavailable');
  const says = (message: unknown) => logger.info(String(message));
  screenshare.startScreenShare(
    says,
    (error) => void stream.failNative(share, error),
    streamRoomName,
    streamRoomHost,
    platform.makeRoomLink(socket.room),
    stream.targetWidth ?? 0,
    stream.targetHeight ?? 0,
    stream.targetQualityBitrate ?? 0,
    stream.targetQualityAudioBitrate ?? 0,
    stream.targetVideoPort,
    stream.targetAudioPort,
  );
  share.onStop(() => screenshare.stopScreenShare(says, (error) => logger.error('the share did not stop', { error })));
}

/** Sharing from phones and tablets. */
export default (stream: StreamService): ShellSharing => ({
  start: async (share) => {
    if (stream.platform.platform === 'ios') return announce(stream, share);
    sendByPlugin(stream, share);
    return true;
  },
  prepare: (share) => {
    stream.keepAwake(share);
    return Promise.resolve();
  },
});
