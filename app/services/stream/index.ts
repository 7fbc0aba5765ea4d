import { next } from '@ember/runloop';
import type Owner from '@ember/owner';
import { registerDestructor } from '@ember/destroyable';
import { StreamTypes, StreamingMethod } from '../../lib/enums/index.ts';
import { setIntervalInRunLoop } from '../../lib/util/setIntervalInRunLoop.ts';
import type { Source } from '../socket/index.ts';
import StreamTargets, { type ShareHandle, type StreamStats } from './targets.ts';

export const NETWORK_STATS_INTERVAL = 1000;

const ROOM = 'home.rooms.room';

/** How a change of the captured picture ended: the new one runs, the old one still does, or none is left. */
export type SwitchOutcome = 'switched' | 'unchanged' | 'ended';

/** This client's one outgoing share. What it should look like is in `targets.ts`; the WebRTC bridge carries it out. */
export default class StreamService extends StreamTargets {
  networkTimer?: number;

  constructor(owner: Owner) {
    super(owner);
    registerDestructor(this, () => this.stopMonitoring());
    next(this, () => {
      if (this.isDestroying) return;
      this.socket.on('my_display_stopped', this.stopMonitoring);
      this.socket.on('display_list', this.stopWhenUnseen);
      this.socket.on('stop_stream', this.forgetToolbarRoute);
    });
  }

  /** False when this device may not share; the caller then takes the display off again. */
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

  /** Tells the box nothing: it has stopped first, or learns it from the display that is taken off. */
  stopSharing() {
    this.logger.info(`stopping sharing ${this.platform.platform}`, { isCurrentlySharing: this.streamer !== null });
    this.stopMonitoring();
    const { streamer } = this;
    if (!streamer) return;
    this.awaitedClick = null;
    this.streamer = null;
    streamer.stop();
  }

  /** Shows the camera in place of the screen, or the other way round, within the same stream. False: not possible. */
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

  /** Does what a browser allows only in answer to a click, unless the share ends before. */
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

  /** Which of the box's media ports are reached: a plain page can open none of them. */
  startPortCheck(_tcpPorts?: number[] | null, _udpPorts?: number[] | null) {
    this.stopSharing();
    this.logger.info(`starting port check ${this.platform.wrapper}`);
  }

  /** A share that was hidden until now becomes audible. A browser page can't choose where sound goes. */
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
    // Granted late, it is given back all the same.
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
   * The box has been told of the new source already; where it failed, the display must not keep the wrong name, nor the
   * user the controls of what isn't shared.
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

  /** After a lost link the box may know nothing of the share, and nobody is filmed for nobody. */
  private stopWhenUnseen = () => {
    const { displayTransferring, myDisplay, notReceivedDisplays } = this.socket;
    if (this.streamer && !myDisplay && !displayTransferring && !notReceivedDisplays) this.stopSharing();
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
