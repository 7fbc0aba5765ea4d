import type Logger from '../../../lib/logger/index.ts';
import { resizeToTarget } from '../../../lib/util/letterbox.ts';
import { tryParseJson } from '../../../lib/util/tryParseJson.ts';
import PaceWorker from './pace-worker.ts?worker&inline';

const FULL_HD = { height: 1080, width: 1920 };
const CANVAS_FRAME_RATE = 30;

export interface PlayedVideo {
  /**
   * Resolves with the stream for the box, as soon as there is a picture. `shrinkBy` says how many times smaller the
   * picture must be sent, so that it isn't larger than Full HD.
   */
  open: (address: string) => Promise<{ stream: MediaStream; shrinkBy: number }>;
  stop: () => void;
}

type Capturable = HTMLVideoElement & { captureStream?: () => MediaStream };

/**
 * Captures the film from a canvas, for browsers that can't capture a video element. A worker sets the pace, because
 * browsers stop the animations and slow down the timers of a page that nobody sees.
 */
function captureDrawing(video: HTMLVideoElement, canvas: HTMLCanvasElement, sound: MediaStream) {
  const { height, width } = canvas;
  const pace = new PaceWorker();
  const draw = () => {
    if (video.isConnected) canvas.getContext('2d')?.drawImage(video, 0, 0, width, height);
    else pace.terminate();
  };
  pace.addEventListener('message', draw);
  pace.postMessage(1000 / CANVAS_FRAME_RATE);
  draw();
  return new MediaStream([...canvas.captureStream(CANVAS_FRAME_RATE).getVideoTracks(), ...sound.getAudioTracks()]);
}

const opened = (channel: RTCDataChannel) =>
  new Promise<void>((resolve) => {
    if (channel.readyState === 'open') resolve();
    else channel.addEventListener('open', () => resolve(), { once: true });
  });

/**
 * Plays a film of this computer unseen and unheard, to stream its picture and sound to a box. The box controls the film
 * by messages on the same connection. `onBroken` is called when the film can't be played, which can also happen in the
 * middle.
 */
export function playVideo(
  peer: RTCPeerConnection,
  container: HTMLElement,
  logger: Logger,
  onBroken: (error: Error) => unknown,
): PlayedVideo {
  const video: Capturable = document.createElement('video');
  video.playsInline = true;
  container.append(video);
  const channel = peer.createDataChannel('duru');
  const audio = new AudioContext();

  const tell = (type: 'eos' | 'meta', data: object = {}) => {
    logger.info('sending message over data channel', { data, type });
    if (channel.readyState === 'open') channel.send(JSON.stringify({ type, ...data }));
  };
  const play = () => video.play().catch((error: unknown) => logger.warn('the film did not play', { error }));

  const orders = new Map<unknown, (position: unknown) => void>([
    ['video_play', () => void play()],
    [
      'video_pause',
      () => {
        video.pause();
        tell('meta', { position: Math.round(video.currentTime) });
      },
    ],
    [
      'video_seek',
      (position) => {
        if (typeof position === 'number' && Number.isFinite(position)) video.currentTime = position;
      },
    ],
  ]);
  channel.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
    logger.info('message from data channel', { data });
    const message = tryParseJson(String(data)) as { type?: unknown; position?: unknown } | null | undefined;
    orders.get(message?.type)?.(message?.position);
  });
  video.addEventListener('ended', () => tell('eos'));
  video.addEventListener('error', () => onBroken(new Error(video.error?.message ?? 'no film')));

  /** Returns the film's sound as a stream. On this computer, the film stays silent. */
  function route() {
    const source = audio.createMediaElementSource(video);
    const silence = audio.createGain();
    silence.gain.setValueAtTime(0, audio.currentTime);
    source.connect(silence).connect(audio.destination);
    const sound = audio.createMediaStreamDestination();
    source.connect(sound);
    return sound.stream;
  }

  async function open(address: string) {
    const ready = new Promise<void>((resolve) => video.addEventListener('loadeddata', () => resolve(), { once: true }));
    video.src = address;
    const sound = route();
    await ready;
    const size = resizeToTarget(video.videoWidth, video.videoHeight, FULL_HD.width, FULL_HD.height);
    logger.info('calculated local video stream resolution', size);
    const whole = video.captureStream?.();
    const stream = whole ?? captureDrawing(video, Object.assign(document.createElement('canvas'), size), sound);
    void opened(channel).then(() => {
      logger.info('data channel open');
      void play();
      const { length } = stream.getAudioTracks();
      tell('meta', { duration: Math.round(video.duration), n_audio_tracks: length, position: 0 });
    });
    return { stream, shrinkBy: whole ? Math.max(1, video.videoHeight / size.height) : 1 };
  }

  function stop() {
    channel.close();
    peer.close();
    video.pause();
    const { src } = video;
    video.removeAttribute('src');
    video.load();
    video.remove();
    if (src) URL.revokeObjectURL(src);
    void audio.close();
  }

  return { open, stop };
}
