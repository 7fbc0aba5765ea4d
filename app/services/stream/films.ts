import { VideoTypes } from '../../lib/enums/index.ts';
import type { OpaqueFile } from '../platform/index.ts';
import type { DisplayRecord } from '../socket/index.ts';
import type StreamService from './index.ts';

/** Sends a film from this computer's disk to the box, in the way that the display names. */
export async function serveFilm(stream: StreamService, { data, id: displayId }: DisplayRecord) {
  const { logger, platform, socket } = stream;
  logger.info(`serving video for ${platform.wrapper}`);
  const id = data.video_id ?? '';
  const served = socket.hasVideoQueuesFeature ? socket.videoFiles[id] : undefined;
  if (served?.type !== VideoTypes.LOCAL) return logger.warn('trying to play non-existent video file');
  const file = served.file as OpaqueFile;
  const { local_video_type: way } = data;
  if (way === 'webrtc') return stream.trigger('startWebRTC', { video: { displayId, file, id } });
  if (way === 'websockets' && platform.canOpenPorts) {
    return logger.warn('only browser supports websocket local video, not proceeding');
  }
  if (way === 'tcp' && !platform.canOpenPorts) {
    return logger.warn("browser doesn't support tcp local video, not proceeding");
  }
  const wakeLock = platform.keepAwake();
  const ended = () => {
    logger.info('video control disconnected');
    void wakeLock.then((lock) => lock?.release());
  };
  try {
    await platform.films.serve(file, { host: stream.streamRoomHost ?? '', port: stream.targetVideoProxyPort }, ended);
    logger.info('video control connected');
  } catch (error) {
    logger.warn('video control error', { error });
  }
}
