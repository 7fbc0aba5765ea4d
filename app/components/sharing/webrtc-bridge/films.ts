import type { LocalVideo } from '../../../services/stream/targets.ts';
import type WebrtcBridge from './index.gts';
import type { PlayedVideo } from './local-video.ts';
import type { Signalling } from './signalling.ts';

interface Film {
  /** The id of the film's item in the display's queue. */
  id: string;
  /** The film's player. Is null until the client has created it. */
  video: PlayedVideo | null;
}

/** Plays films of this computer in the room. Each display that plays one has its own connection. */
export class Films {
  /** The keys are ids of displays: several displays can play the same film, each at its own position. */
  #playing = new Map<string, Film>();
  #container?: HTMLElement;

  constructor(
    private bridge: WebrtcBridge,
    private signalling: Signalling,
  ) {}

  place = (container: HTMLElement) => {
    this.#container = container;
  };

  async start({ displayId, file, id }: LocalVideo) {
    this.#stop(displayId);
    const film: Film = { id, video: null };
    this.#playing.set(displayId, film);
    const isCurrent = () => this.#playing.get(displayId) === film;
    const fail = (error: unknown) => {
      if (isCurrent()) void this.#leaveOut(displayId, error);
    };
    const { bridge, signalling } = this;
    try {
      const [{ playVideo }, iceServers, address] = await Promise.all([
        import('./local-video.ts'),
        signalling.getIceServers(),
        bridge.platform.getFileSrc(file),
      ]);
      if (!isCurrent()) return;
      if (!this.#container) throw new Error('local video container missing');
      const connection = signalling.createConnection(iceServers, displayId);
      const { peer } = connection;
      film.video = playVideo(peer, this.#container, bridge.logger, fail);
      const { shrinkBy, stream } = await film.video.open(address);
      if (!isCurrent()) return;
      signalling.addTracks(connection, stream, '1080', shrinkBy);
      await signalling.makeOffer(connection, null, isCurrent);
    } catch (error) {
      fail(error);
    }
  }

  /** Skips a film that can't be played: the display shows the next item of its queue, or ends if there is none. */
  async #leaveOut(displayId: string, error: unknown) {
    const { logger, notifications, socket, t } = this.bridge;
    logger.error('failed to create stream', { error });
    this.#stop(displayId);
    const display = socket.getVideoDisplay(displayId);
    const { can_go_next: hasNext, title } = display?.data ?? {};
    notifications.showWarning(
      hasNext && title ? t('webrtc_bridge.film_left_out_icu', { title }) : t('service_socket.notice_video_error'),
    );
    if (!display) return;
    try {
      await (hasNext ? socket.nextVideo(displayId) : socket.displayNone(display.screens));
    } catch (failure) {
      logger.warn('the display stays with a film that does not play', { error: failure });
    }
  }

  /** Ends the films that their displays no longer show. */
  keepShown = () => {
    const { logger, socket } = this.bridge;
    for (const [displayId, { id: videoId }] of this.#playing) {
      if (socket.getVideoDisplay(displayId)?.data.video_id === videoId) continue;
      logger.info('removing video elements', { videoId });
      this.#stop(displayId);
    }
  };

  stopAll() {
    for (const displayId of this.#playing.keys()) this.#stop(displayId);
  }

  #stop(displayId: string) {
    this.#playing.get(displayId)?.video?.stop();
    this.#playing.delete(displayId);
  }
}
