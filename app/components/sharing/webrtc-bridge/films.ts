import { loadPart } from '../../../lib/util/loadPart.ts';
import type { LocalVideo } from '../../../services/stream/targets.ts';
import type WebrtcBridge from './index.gts';
import type { PlayedVideo } from './local-video.ts';
import type { Connection, Signalling } from './signalling.ts';

/** The films of this computer that play in the room. Each has a connection of its own. */
export class Films {
  /** By the item of the queue. */
  #playing = new Map<string, PlayedVideo>();
  #container?: HTMLElement;

  constructor(
    private bridge: WebrtcBridge,
    private signalling: Signalling,
  ) {}

  place = (container: HTMLElement) => {
    this.#container = container;
  };

  async start({ displayId, file, id }: LocalVideo) {
    this.#stop(id);
    const { logger, notifications, platform, socket } = this.bridge;
    const { signalling } = this;
    let connection: Connection | undefined;
    try {
      if (!this.#container) throw new Error('local video container missing');
      const [{ playVideo }, iceServers] = await Promise.all([
        loadPart(() => import('./local-video.ts')),
        signalling.getIceServers(),
      ]);
      connection = signalling.createConnection(iceServers, displayId);
      const { peer } = connection;
      const isCurrent = () => peer.signalingState !== 'closed';
      const video = playVideo(peer, this.#container, logger);
      this.#playing.set(id, video);
      const stream = await video.open(await platform.getFileSrc(file));
      if (!isCurrent()) return;
      for (const track of stream.getTracks()) peer.addTrack(track, stream);
      await signalling.makeOffer(connection, null, isCurrent);
    } catch (error) {
      if (connection?.peer.signalingState === 'closed') return;
      logger.error('failed to create stream', { error });
      this.#stop(id);
      notifications.showWarning(this.bridge.t('service_socket.notice_video_error'));
      const display = socket.getVideoDisplay(displayId);
      if (!display) return;
      await socket.displayNone(display.screens).catch((reason: unknown) => {
        logger.warn('failed to stop stream', { error: reason });
      });
    }
  }

  /** Ends the films that the room no longer shows. */
  keepShown = () => {
    const { logger, socket } = this.bridge;
    const shown = socket.videoDisplays.map(({ data }) => data.video_id);
    for (const videoId of this.#playing.keys()) {
      if (shown.includes(videoId)) continue;
      logger.info('removing video elements', { videoId });
      this.#stop(videoId);
    }
  };

  stopAll() {
    for (const id of this.#playing.keys()) this.#stop(id);
  }

  #stop(id: string) {
    this.#playing.get(id)?.stop();
    this.#playing.delete(id);
  }
}
