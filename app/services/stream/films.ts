import { VideoTypes } from '../../lib/enums/index.ts';
import { inTime } from '../../lib/util/inTime.ts';
import type { Wrapper } from '../platform/host/index.ts';
import type { OpaqueFile } from '../platform/index.ts';
import type { DisplayRecord } from '../socket/index.ts';
import type StreamService from './index.ts';

const SOCKETS = { connected: 'video control connect', failed: 'video control connect' };
/** The support team searches the logs for these words. */
const LOGS: Record<Wrapper, typeof SOCKETS> = {
  browser: { connected: 'video control connected', failed: 'video control receive error' },
  electron: { connected: 'video control connected', failed: 'video control error' },
  capacitor: SOCKETS,
  chrome: SOCKETS,
};

/** Where a network lets nothing through to this port of the box, no answer comes at all. */
const REACH_MS = 8000;
/** The notice about this says what to do, so it takes longer to read than others. */
const NOTICE_MS = 15_000;

/** Sends a film from this device to the box. The display's record says whether to use WebRTC, a WebSocket or TCP. */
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
  const { streamRoomHost: host, targetVideoProxyPort: port } = stream;
  if (!host) return logger.warn('tcp create handler: no host address');
  const log = LOGS[platform.wrapper];
  const wakeLock = platform.keepAwake();
  const ended = () => {
    logger.info('video control disconnected');
    void wakeLock.then((lock) => lock?.release());
  };
  try {
    await inTime(platform.host.films.serve(file, { host, port }, ended, logger), REACH_MS);
    logger.info(log.connected);
  } catch (err) {
    logger.warn(log.failed, { err });
    // The display may show something else by now, or the film itself: on a busy computer, the answer comes late.
    const display = socket.getVideoDisplay(displayId);
    if (display?.data.video_id !== id || display.data.ready) return;
    const text = socket.intl.t('service_socket.films_blocked', { port: String(port) });
    socket.notifications.showWarning(text, [], { duration: NOTICE_MS });
  }
}
