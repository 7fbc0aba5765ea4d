import { next } from '@ember/runloop';
import type Owner from '@ember/owner';
import { registerDestructor } from '@ember/destroyable';
import { StreamTypes, StreamingMethod, VideoTypes } from '../../lib/enums/index.ts';
import { setIntervalInRunLoop } from '../../lib/util/setIntervalInRunLoop.ts';
import type { OpaqueFile } from '../platform/index.ts';
import type { DisplayRecord, Source } from '../socket/index.ts';
import StreamTargets, { type ShareHandle, type StreamStats } from './targets.ts';

export const NETWORK_STATS_INTERVAL = 1000;
/** Boxes send the order to start a share right after they have listed its display. */
const ORDER_PATIENCE = 2000;

const ROOM = 'home.rooms.room';

/** After a change between screen and camera: the new picture runs, the old one still runs, or none does. */
export type SwitchOutcome = 'switched' | 'unchanged' | 'ended';

/** Starts and ends this client's share. The component `webrtc-bridge` captures and sends the picture. */
export default class StreamService extends StreamTargets {
  networkTimer?: number;

  /** The display whose share the box has last told this client to start. */
  #orderedDisplay?: string;
  #orderTimer?: number;
  /** The `linkCount` of the last display list. */
  #listedLink = 0;

  constructor(owner: Owner) {
    super(owner);
    registerDestructor(this, () => {
      this.stopMonitoring();
      clearTimeout(this.#orderTimer);
    });
    next(this, () => {
      if (this.isDestroying) return;
      this.socket.on('my_display_stopped', this.stopMonitoring);
      this.socket.on('start_stream', this.noteOrder);
      this.socket.on('display_list', this.stopWhenUnseen);
      this.socket.on('display_list', this.endForgottenShare);
      this.socket.on('stop_stream', this.forgetToolbarRoute);
    });
  }

  /** Resolves with false when this device may not share. The caller must then take the display off. */
  async startSharing(): Promise<boolean> {
    this.stopSharing();
    this.logStart();
    await this.startRtc();
    return true;
  }

  async startSharingCamera(): Promise<boolean> {
    this.stopSharing();
    const { preferredCamera } = this.mediaDevices;
    if (!preferredCamera) return false;
    this.logStart({ camera: preferredCamera });
    await this.startRtc(preferredCamera);
    return true;
  }

  /** Only ends the capture. The caller takes the display off, unless the box has done so already. */
  stopSharing() {
    this.logger.info(`stopping sharing ${this.platform.platform}`, { isCurrentlySharing: this.streamer !== null });
    this.stopMonitoring();
    const { streamer } = this;
    if (!streamer) return;
    this.awaitedClick = null;
    this.streamer = null;
    streamer.stop();
  }

  /** Changes between screen and camera within the running stream. Resolves with false when that isn't possible. */
  async switchStreamSource(navigate: boolean, source: Source) {
    const { socket, streamer } = this;
    if (!socket.hasSetStreamSourceFeature || !this.platform.canSwitchStreamSource) return false;
    const before: Source = socket.streamSource === 'camera' ? 'camera' : 'screen';
    const isShared = source === 'camera' ? socket.isSharingCamera : socket.isSharingScreen;
    if (!isShared) await socket.setStreamSource(source);
    if (this.streamer !== streamer) return true;
    const screen = navigate ? this.#screenFor(source) : null;
    void this.finishSwitch(source, before, screen);
    if (screen) this.router.transitionTo(screen);
    return true;
  }

  #screenFor(source: Source) {
    if (source === 'camera') return `${ROOM}.camera-preview`;
    return this.toolbarAfterSharing ? `${ROOM}.stream-toolbar` : ROOM;
  }

  resetWebRTCSource(camera?: MediaDeviceInfo) {
    return new Promise<SwitchOutcome>((resolve) => this.trigger('resetWebRTCSource', camera, resolve));
  }

  /** Runs an action that the browser allows only in a click. When the share ends first, it never runs. */
  afterClick<Value>(action: () => Promise<Value>) {
    return new Promise<Value>((resolve, reject) => {
      this.awaitedClick = () => {
        this.awaitedClick = null;
        action().then(resolve, reject);
      };
    });
  }

  getWebRTCStreamNetworkStats = () =>
    new Promise<StreamStats | undefined>((resolve) => this.trigger('getWebRTCStats', resolve));

  /** The box plays a film of this computer on this display, and fetches it in the way that the display names. */
  async serveVideo({ data, id: displayId }: DisplayRecord) {
    this.stopSharing();
    const { logger, platform, socket } = this;
    logger.info(`serving video for ${platform.wrapper}`);
    const id = data.video_id ?? '';
    const served = socket.hasVideoQueuesFeature ? socket.videoFiles[id] : undefined;
    if (served?.type !== VideoTypes.LOCAL) return logger.warn('trying to play non-existent video file');
    const file = served.file as OpaqueFile;
    const { local_video_type: way } = data;
    if (way === 'webrtc') return this.trigger('startWebRTC', { video: { displayId, file, id } });
    if (way === 'websockets' && platform.canOpenPorts) {
      return logger.warn('only browser supports websocket local video, not proceeding');
    }
    if (way === 'tcp' && !platform.canOpenPorts) {
      return logger.warn("browser doesn't support tcp local video, not proceeding");
    }
    const wakeLock = platform.requestWakeLock().catch(() => null);
    const ended = () => {
      logger.info('video control disconnected');
      void wakeLock.then((lock) => lock?.release());
    };
    try {
      await platform.films.serve(file, { host: this.streamRoomHost ?? '', port: this.targetVideoProxyPort }, ended);
      logger.info('video control connected');
    } catch (error) {
      logger.warn('video control error', { error });
    }
  }

  /** Tells the box which of its ports this client reaches. A browser page can't open any. */
  startPortCheck(_tcpPorts?: number[] | null, _udpPorts?: number[] | null) {
    this.stopSharing();
    this.logger.info(`starting port check ${this.platform.wrapper}`);
  }

  /** Sends the sound of a share that was hidden until now. Browser pages send it from the start. */
  activateStreamAudio() {}

  private async startRtc(camera?: MediaDeviceInfo) {
    if (this.streamingMethod === StreamingMethod.BRIMRTC) {
      this.logger.error('BrimRTC is not yet implemented');
      await this.socket.displayNone();
      return;
    }
    this.startWebRTC(camera);
  }

  private startWebRTC(camera?: MediaDeviceInfo) {
    const { sourceId } = this;
    // `stop` releases the lock even when the browser grants it later than that.
    const wakeLock = this.platform.requestWakeLock().catch(() => null);
    const streamer: ShareHandle = {
      getNetworkStats: this.getWebRTCStreamNetworkStats,
      stop: () => {
        void wakeLock.then((lock) => lock?.release());
        if (!camera && this.sourceId === sourceId) this.sourceId = null;
        this.trigger('stopWebRTC');
      },
      streamType: StreamTypes.WEBRTC,
    };
    this.streamer = streamer;
    void this.startMonitoring(streamer);
    this.trigger('startWebRTC', { camera });
  }

  /**
   * The box and the screen have changed to the new source already. When the capture then fails, both are taken back, so
   * that nobody reads "camera" below a shared screen.
   */
  private async finishSwitch(source: Source, before: Source, screen: string | null) {
    const camera = source === 'camera' ? (this.mediaDevices.preferredCamera ?? undefined) : undefined;
    const outcome = await this.resetWebRTCSource(camera);
    if (outcome === 'switched') return;
    const { currentRouteName } = this.router;
    if (screen && [screen, `${ROOM}.index`].includes(currentRouteName ?? '')) this.router.transitionTo(ROOM);
    try {
      if (outcome === 'unchanged' && source !== before) await this.socket.setStreamSource(before);
      if (outcome === 'ended') await this.socket.stopMyDisplay();
    } catch (error) {
      this.logger.warn('failed to undo the change of the source', { error });
    }
  }

  private async startMonitoring(streamer: ShareHandle) {
    if (!this.socket.hasStreamNetworkStatsFeature) return;
    try {
      await this.socket.waitForMyStream();
    } catch (error) {
      this.logger.error('error waiting for stream to start before stats timer', { error });
      return;
    }
    if (this.streamer !== streamer) return;
    streamer.setConsumerCount?.(this.socket.classroomStreamViewerCount);
    this.stopMonitoring();
    this.networkTimer = setIntervalInRunLoop(() => void this.sendStats(streamer), NETWORK_STATS_INTERVAL);
  }

  private async sendStats(streamer: ShareHandle) {
    try {
      const values = await streamer.getNetworkStats?.();
      const { myDisplay } = this.socket;
      if (!values || !myDisplay || Object.values(values).includes(null)) return;
      await this.socket.sendStreamNetworkStats(myDisplay.id, values);
    } catch (error) {
      this.logger.error('error sending stream stats', { error });
    }
  }

  private stopMonitoring = () => clearInterval(this.networkTimer);

  /** After a restart the box no longer knows the share. The capture must end then, as nobody sees it. */
  private stopWhenUnseen = () => {
    const { displayTransferring, myDisplay, notReceivedDisplays } = this.socket;
    if (this.streamer && !myDisplay && !displayTransferring && !notReceivedDisplays) this.stopSharing();
  };

  private noteOrder = () => {
    this.#orderedDisplay = this.socket.myDisplay?.id;
  };

  /**
   * When the link drops right after a share was asked for, the box's order to start it is lost. The display would stay
   * empty, and the user would read that they are sharing.
   */
  private endForgottenShare = () => {
    const { linkCount, myDisplay } = this.socket;
    if (linkCount === this.#listedLink) return;
    this.#listedLink = linkCount;
    clearTimeout(this.#orderTimer);
    if (!myDisplay || myDisplay.data.ready) return;
    this.#orderTimer = window.setTimeout(() => {
      const isSame = this.socket.myDisplay?.id === myDisplay.id;
      if (!isSame || this.#orderedDisplay === myDisplay.id) return;
      this.logger.warn('the box never ordered the share to start');
      this.socket.stopMyDisplay().catch((error: unknown) => this.logger.warn('failed to stop stream', { error }));
    }, ORDER_PATIENCE);
  };

  private forgetToolbarRoute = () => {
    this.toolbarSourceRoute = null;
  };

  private logStart(details: object = {}) {
    const { quality, resolution, streamingMethod: method, targetFrameRate: frameRate } = this;
    this.logger.info(`starting sharing ${this.platform.platform}`, {
      ...details,
      frameRate,
      method,
      quality,
      resolution,
    });
  }
}
