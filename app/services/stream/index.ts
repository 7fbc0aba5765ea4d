import type Owner from '@ember/owner';
import { registerDestructor } from '@ember/destroyable';
import { StreamTypes, StreamingMethod } from '../../lib/enums/index.ts';
import { setIntervalInRunLoop } from '../../lib/util/setIntervalInRunLoop.ts';
import { atMost } from '../../lib/util/inTime.ts';
import type { Wrapper } from '../platform/host/index.ts';
import type { DisplayRecord } from '../socket/index.ts';
import Share, { type ShellSharing, type StreamStats } from './share.ts';
import { nameForBox, type ShareSource } from './source.ts';
import Sources from './sources.ts';
import StreamTargets from './targets.ts';

export const NETWORK_STATS_INTERVAL = 1000;

/** The box gets this long to answer that it has taken a share off. */
const ANSWER_TIMEOUT_MS = 1500;

const ROOM = 'home.rooms.room';

/**
 * The code that shells add to sharing, by the shell's name. A shell is the application in which the client's page runs.
 * A plain browser loads none of these files.
 */
const SHELLS: Partial<Record<Wrapper, () => Promise<{ default: (stream: StreamService) => ShellSharing }>>> = {
  capacitor: () => import('./shells/phone.ts'),
  chrome: () => import('./shells/packaged.ts'),
  electron: () => import('./shells/desktop.ts'),
};

/**
 * The outcome of a change of the share's source: the new picture runs ("switched"), the old picture still runs
 * ("unchanged"), or no picture runs ("ended"). "replaced" means that another change has begun, or the share has ended.
 */
export type SwitchOutcome = 'switched' | 'unchanged' | 'ended' | 'replaced';

/**
 * Starts and ends this client's share, and sends films. For shares over WebRTC, the component `webrtc-bridge` captures
 * and sends the picture.
 */
export default class StreamService extends StreamTargets {
  networkTimer?: number;
  /**
   * The displays whose shares have ended here, until the box no longer lists them. It may still order them to start, for
   * example after a short loss of the link.
   */
  ended = new Set<string>();
  sources = new Sources(this);
  /** The screen that the user has picked for the share that the box is about to order. */
  picked: MediaStream | null = null;

  #shell?: Promise<ShellSharing>;

  constructor(owner: Owner) {
    super(owner);
    registerDestructor(this, () => this.stopMonitoring());
  }

  protected created() {
    this.socket.on('my_display_stopped', this.stopMonitoring);
    this.socket.on('display_list', this.stopWhenUnseen);
    this.socket.on('display_list', this.readList);
    this.socket.on('display_list', this.sources.readList);
    this.socket.on('stop_stream', this.forgetToolbarRoute);
    // On computers, "suspend" means that the computer has slept, so the share ends. On phones, it means that the user
    // looks at another application, and the share goes on.
    if (this.platform.isDesktopShell) this.platform.on('suspend', this.endShare);
  }

  /**
   * Starts a share of this source. Resolves with false if none was started: the camera is missing, or macOS doesn't let
   * the client record the screen or use the microphone. The caller must then tell the box, which still expects the
   * share.
   */
  async startSharing(source: ShareSource): Promise<boolean> {
    if (source.kind === 'camera') return this.startSharingCamera(source.camera);
    this.stopSharing();
    this.logStart();
    const { platform, streamingMethod } = this;
    const isRtc = streamingMethod === StreamingMethod.WEBRTC || streamingMethod === StreamingMethod.BRIMRTC;
    if (isRtc || source.kind === 'window' || !this.hasShell) await this.startRtc(source);
    else if (platform.hasPermissionsToShare) await this.startNative();
    else return false;
    return true;
  }

  /**
   * Shares the preferred camera, or the camera of a share that was paused. Resolves with false if this camera is
   * missing.
   */
  private async startSharingCamera(camera?: MediaDeviceInfo): Promise<boolean> {
    this.stopSharing();
    if (camera && !this.mediaDevices.use(camera.deviceId)) {
      const { intl, notifications } = this.platform;
      notifications.show('video-off', intl.t('webrtc_bridge.no_available_camera'));
      return false;
    }
    const { preferredCamera } = this.mediaDevices;
    if (!preferredCamera) return false;
    this.logStart({ camera: preferredCamera });
    await this.startRtc({ kind: 'camera', camera });
    return true;
  }

  /**
   * Ends the capture of these shares, and asks the box to take them off. Resolves when the box has answered, or was
   * silent for too long.
   */
  async takeOff(displays: DisplayRecord[] = this.socket.myDisplay ? [this.socket.myDisplay] : []) {
    const { logger, socket } = this;
    this.end(displays);
    const screens = displays.flatMap((display) => display.screens);
    // Without screens, the box would clear the whole room.
    if (screens.length === 0) return;
    try {
      await socket.revokeControl(screens);
      await atMost(socket.displayNoneWithoutRevoking(screens), ANSWER_TIMEOUT_MS);
    } catch (error) {
      logger.warn('failed to stop stream', { error });
    }
  }

  /** Ends the capture of these shares. The caller must ask the box to take them off. */
  end(displays: DisplayRecord[]) {
    const { myDisplay } = this.socket;
    for (const { id } of displays) this.ended.add(id);
    // Without a link, the box lists nothing.
    if (!myDisplay && this.streamer?.displayId) this.ended.add(this.streamer.displayId);
    // `displays` may have only an earlier share of this client, while a newer one runs. The newer one must go on then.
    if (!myDisplay || displays.some(({ id }) => id === myDisplay.id)) this.stopSharing();
  }

  /** Ends only the capture, and tells the box nothing. */
  stopSharing() {
    this.logger.info(`stopping sharing ${this.platform.platform}`, { isCurrentlySharing: this.streamer !== null });
    this.stopMonitoring();
    const { streamer } = this;
    if (!streamer) return;
    this.streamer = null;
    streamer.stop();
  }

  /** Ends the picked screen if no share has taken it, for example because the box has refused. */
  dropPicked() {
    this.picked?.getTracks().forEach((track) => track.stop());
    this.picked = null;
  }

  /** Changes the source of the running share. Resolves with false if the box or this device can't do that. */
  async switchStreamSource(navigate: boolean, source: ShareSource) {
    const { platform, socket, streamer } = this;
    if (!socket.hasSetStreamSourceFeature || !platform.canSwitchStreamSource) return false;
    if (source.kind !== 'camera' && !platform.pageCapturesScreen) return false;
    // For the whole screen, the desktop application prepares the sound and a second display, but only when a share
    // begins. Otherwise, the room would see the user's own display.
    const isAlike = (source.kind === 'screen') === (streamer?.source.kind === 'screen');
    if (platform.isDesktopShell && !isAlike) return false;
    const name = nameForBox(source);
    if (!socket.isSharing || socket.streamSource !== name) await socket.setStreamSource(name);
    if (this.streamer !== streamer) return true;
    const screen = navigate ? this.#screenFor(source) : null;
    void this.finishSwitch(source, screen);
    if (screen) this.router.transitionTo(screen);
    return true;
  }

  #screenFor(source: ShareSource) {
    if (source.kind === 'camera') return `${ROOM}.camera-preview`;
    return this.platform.hasToolbar && this.hasToolbarAfterSharing(source) ? `${ROOM}.stream-toolbar` : ROOM;
  }

  /** Changes the running share to this source. Without a source, captures anew what the share must show now. */
  resetWebRTCSource(source?: ShareSource) {
    return new Promise<SwitchOutcome>((resolve) => this.trigger('resetWebRTCSource', source, resolve));
  }

  /** Captures the screen anew after its displays have changed. Does nothing if the share shows something else. */
  followScreen = async () => {
    if (this.streamer?.source.kind === 'screen') await this.resetWebRTCSource();
  };

  /**
   * Shows the user a button, and runs the action when the user clicks on it. Some browsers allow a capture only right
   * after a click. Rejects if the share ends before.
   */
  afterClick<Value>(action: () => Promise<Value>) {
    const { intl, notifications } = this.platform;
    // A student who gets control may be looking at another tab, and wouldn't see the button.
    notifications.show('screen-share', intl.t('share_instructions.awaited_notification'), [], { desktopOnly: true });
    return new Promise<Value>((resolve, reject) => {
      this.awaitedClick = () => {
        this.awaitedClick = null;
        action().then(resolve, reject);
      };
      this.streamer?.onStop(() => {
        this.awaitedClick = null;
        reject(new Error('the share has ended'));
      });
    });
  }

  getWebRTCStreamNetworkStats = () =>
    new Promise<StreamStats | undefined>((resolve) => this.trigger('getWebRTCStats', resolve));

  /** Sends a film from this device to the box, which plays it on this display. Ends a running share first. */
  async serveVideo(display: DisplayRecord) {
    this.endShare();
    const { serveFilm } = await import('./films.ts');
    await serveFilm(this, display);
  }

  /**
   * Tests the network: tries to reach certain ports of the box. The box reports which of them were reached, and the
   * client shows this to the user. Plain browsers can't run this test.
   */
  startPortCheck(tcpPorts?: number[] | null, udpPorts?: number[] | null) {
    this.stopSharing();
    this.logger.info(`starting port check ${this.platform.wrapper}`);
    import('./port-check.ts').then(
      ({ checkPorts }) => checkPorts(this, tcpPorts, udpPorts),
      (error: unknown) => this.logger.warn('the ports are not checked', { error }),
    );
  }

  /**
   * Called when the room sees a share that was hidden until now. The desktop application then silences the computer's
   * loudspeakers, if the settings ask for that.
   */
  async activateStreamAudio() {
    if (!this.streamer || !this.hasShell) return;
    const shell = await this.loadShell();
    await shell?.showSound?.();
  }

  /**
   * Is true when users start their shares in the operating system's own menu. The client can't see whether such a share
   * runs.
   */
  private get isSharedBySystem() {
    return this.hasShell && this.streamingMethod === StreamingMethod.AIRPLAY;
  }

  /** Whether the client's window is on the computer's second display, which only the room sees. */
  async appIsOnVirtualDisplay() {
    const shell = this.streamer && (await this.#shell);
    return (await shell?.coversWindow?.()) ?? false;
  }

  /**
   * The box's entry for the running WebRTC share. Is null when the box no longer lists this share, or lists a newer
   * share of this client instead.
   */
  get sharedDisplay() {
    const { myDisplay } = this.socket;
    return myDisplay?.id === this.streamer?.displayId ? myDisplay : null;
  }

  private get hasShell() {
    return this.platform.wrapper in SHELLS;
  }

  private loadShell() {
    const load = SHELLS[this.platform.wrapper];
    if (!load) return undefined;
    this.#shell ??= load().then(({ default: create }) => create(this));
    this.#shell.catch(() => (this.#shell = undefined));
    return this.#shell;
  }

  /** Starts a share by a streaming method other than WebRTC, such as the shell's native streamer. */
  private async startNative() {
    const share = new Share(this.platform.streamType);
    this.streamer = share;
    this.sources.begin(share);
    try {
      const shell = await this.loadShell();
      const runs = await shell?.start(share);
      if (runs) void this.startMonitoring(share);
      else this.drop(share);
    } catch (error) {
      await this.failNative(share, error);
    }
  }

  /**
   * Tells the user that a share without WebRTC has failed. Also asks the box to remove the share from the room's
   * screen, which would otherwise stay dark.
   */
  async failNative(share: Share, error: unknown) {
    if (share.isStopped) return;
    this.drop(share);
    const { intl, notifications } = this.platform;
    this.logger.error('the native share has failed', { error });
    notifications.showWarning(intl.t('route_room.share_error_notification'));
    await this.takeOff();
  }

  private drop(share: Share) {
    share.stop();
    if (this.streamer === share) this.streamer = null;
  }

  private async startRtc(source: ShareSource) {
    if (this.streamingMethod === StreamingMethod.BRIMRTC) {
      this.logger.error('BrimRTC is not yet implemented');
      await this.socket.displayNone();
      return;
    }
    await this.startWebRTC(source);
  }

  private async startWebRTC(source: ShareSource) {
    const share = new Share(StreamTypes.WEBRTC, source);
    share.getNetworkStats = this.getWebRTCStreamNetworkStats;
    this.streamer = share;
    this.sources.begin(share);
    this.correctSource();
    void this.startMonitoring(share);
    if (this.hasShell) await this.prepare(share);
    else this.keepAwake(share);
    if (share.isStopped) return;
    share.onStop(() => this.trigger('stopWebRTC'));
    this.trigger('startWebRTC', {});
  }

  /** Lets the shell prepare the share. If this fails, the share still starts, but without what the shell adds to it. */
  private async prepare(share: Share) {
    try {
      const shell = await this.loadShell();
      await shell?.prepare(share);
    } catch (error) {
      this.logger.warn('not all is ready for the share', { error });
    }
  }

  /** Keeps the device awake until the share ends. Films and widgets have wake locks of their own. */
  keepAwake(share: Share) {
    const wakeLock = this.platform.keepAwake();
    // The browser may grant the wake lock only after the share has ended. Release it then, too.
    share.onStop(() => void wakeLock.then((lock) => lock?.release()));
  }

  /**
   * Changes the capture to the new source, which the box and the client already show. If the old picture goes on, the
   * client and the box return to the old source, so that nobody reads "camera" below a shared screen. If no picture
   * runs any more, the share is taken off.
   */
  private async finishSwitch(source: ShareSource, screen: string | null) {
    const { streamer } = this;
    const outcome = await this.resetWebRTCSource(source);
    if (outcome === 'switched' || outcome === 'replaced') return;
    const { currentRouteName } = this.router;
    if (screen && [screen, `${ROOM}.index`].includes(currentRouteName ?? '')) this.router.transitionTo(ROOM);
    try {
      const shown = streamer && nameForBox(streamer.source);
      if (outcome === 'unchanged' && shown && shown !== nameForBox(source)) await this.socket.setStreamSource(shown);
      if (outcome === 'ended') await this.socket.stopMyDisplay();
    } catch (error) {
      this.logger.warn('failed to undo the change of the source', { error });
    }
  }

  private async startMonitoring(streamer: Share) {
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

  private async sendStats(streamer: Share) {
    try {
      const stats = await streamer.getNetworkStats?.();
      const values = Object.values(stats ?? {});
      const { myDisplay } = this.socket;
      // Right after the start of a share, some of its statistics are unknown. Don't send any to the box then.
      if (!stats || !myDisplay || values.length === 0 || values.includes(null)) return;
      await this.socket.sendStreamNetworkStats(myDisplay.id, stats);
    } catch (error) {
      this.logger.error('error sending stream stats', { error });
    }
  }

  private stopMonitoring = () => clearInterval(this.networkTimer);

  /**
   * Ends the capture when the box's list has no active share of this client: after the box's restart, for example, or
   * when a paused share was set aside for another one.
   */
  private stopWhenUnseen = () => {
    const { displayTransferring, myDisplay, notReceivedDisplays } = this.socket;
    if (this.streamer && !myDisplay && !displayTransferring && !notReceivedDisplays) this.stopSharing();
  };

  private readList = (isFirst: boolean) => {
    for (const id of this.ended) if (!this.socket.getStreamDisplay(id)) this.ended.delete(id);
    if (!isFirst) return;
    this.takeOffEnded();
    this.correctSource();
  };

  /** Takes off a share that has ended here while the link was lost. It would never get a new picture. */
  private takeOffEnded() {
    const { myDisplay } = this.socket;
    if (!myDisplay || this.streamer) return;
    const { ready, stream } = myDisplay.data;
    const isLeftOver = ready && stream !== StreamTypes.PORT_CHECK && !this.isSharedBySystem;
    if (isLeftOver || this.ended.has(myDisplay.id)) void this.takeOff();
  }

  /** Tells the box what is shared now, if it has missed a change, or has started a share anew that was drawn on. */
  private correctSource() {
    const { sharedDisplay, socket, streamer } = this;
    const name = streamer && nameForBox(streamer.shown);
    if (!sharedDisplay || !name || socket.streamSource === name) return;
    socket.setStreamSource(name).catch((error: unknown) => {
      this.logger.warn('the box has another source for the share', { error });
    });
  }

  /**
   * Ends this client's share and tells the box. Otherwise the box would still list the share, although no new picture
   * comes.
   */
  private endShare = () => {
    if (this.streamer) void this.takeOff();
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
