/*
 * Turns calls from the rest of the client into named requests to the room, which `request` hands
 * to `framedSend` of the base class. Calls that take a display go through three steps in order:
 * revoke the control others hold of the screens, wait for `readyToDisplay`, then send. The
 * variants named `WithoutRevoking` skip the first step, for callers that have just granted control
 * and must not undo it. Calls that steer a running stream or video name it by its display id and
 * send at once. Several requests carry a version that depends on the features of the room.
 */
import { StreamTypes, type VideoType } from '../../lib/enums/index.ts';
import Framing from './framing.ts';
import { playQueue, type PlayOptions, type QueueItem } from './queue.ts';
import type { DisplayRecord } from './wire.ts';

export type Source = 'screen' | 'camera';
type Screens = number[] | undefined;

const MOVIE_DELAY = 2000;

/** Puts something on the room's displays, takes it off again, and steers what they show. */
export default class DisplayRequests extends Framing {
  // This client's screen and camera

  async shareMyScreen(screens?: Screens, source: Source = 'screen', hidden?: boolean) {
    // Without the permission, nothing is sent. The promise still resolves, and the flag is the
    // only sign that no share has begun.
    if (!this.mayCapture(source)) {
      this.showShareScreenPermissionsModal = true;
      return;
    }
    const { id } = this;
    if (id === null) throw new Error('no id');
    await this.shareOtherScreen(id, screens, source, hidden);
    // A stream that doesn't become ready in time is no error here, so this method still resolves.
    // A refused request does reject, because it fails in the line above.
    await this.waitForStreamReady(id).catch(() => null);
  }

  /** A box that is asked for a port check wants to know which of its ports this client reaches. */
  async portCheck() {
    const { id } = this;
    if (id === null) return;
    await this.shareScreen(id, undefined, undefined, undefined, StreamTypes.PORT_CHECK);
    await this.waitForStreamReady(id).catch(() => null);
  }

  async stopMyDisplay() {
    const { myDisplay } = this;
    if (myDisplay) await this.displayNone(myDisplay.screens);
  }

  async stopMyDisplays() {
    const screens = this.myDisplays.flatMap((display) => display.screens);
    // Displays on screens [0, 1] and [2] are cleared by one request for [0, 1, 2]. Without the
    // check, a client that shows nothing would still send a request, with an empty list.
    if (this.myDisplays.length > 0) await this.displayNone(screens);
  }

  // Any device's screen

  async shareOtherScreen(deviceId: string, screens?: Screens, source?: Source, hidden?: boolean) {
    await this.revokeControl(screens);
    return this.shareOtherScreenWithoutRevoking(deviceId, screens, source, hidden);
  }

  /** The display on which the device appears; null when it never did. */
  async shareOtherScreenWithoutRevoking(
    deviceId: string,
    screens?: Screens,
    source: Source = 'screen',
    hidden?: boolean,
  ): Promise<DisplayRecord | null> {
    // A failure of this request reaches the caller. Only a failed wait for the stream becomes
    // null, so null means that the request went through but no display of the device turned up.
    // `Preview.begin` relies on this difference: it closes quietly on null, and passes an error
    // on.
    await this.shareScreenWithoutRevoking(deviceId, screens, this.isMutedOn(screens), source, undefined, hidden);
    return this.waitForStream(deviceId).catch(() => null);
  }

  async shareScreen(
    deviceId: string,
    screens: Screens,
    mute?: boolean,
    source?: Source,
    streamType?: string,
    hidden?: boolean,
  ) {
    await this.revokeControl(screens);
    await this.shareScreenWithoutRevoking(deviceId, screens, mute, source, streamType, hidden);
  }

  async shareScreenWithoutRevoking(
    id: string,
    screens: Screens,
    mute?: boolean,
    source?: Source,
    streamType?: string,
    hidden?: boolean,
  ) {
    await this.readyToDisplay();
    // Cameras and windows are only captured by the browser engine, whatever the method of the screen.
    const stream = source === 'camera' || this.stream.sourceId ? this.stream.rtcMethod : streamType;
    // The version follows the room's features, not the request: a room with quadrants gets 3 even
    // when the whole screen is shared.
    const version = this.hasQuadrantsFeature ? 3 : 1;
    await this.request('display_stream', { hidden, id, mute, screens, source, stream, version });
  }

  // Content

  async displayVideoType(type: VideoType, screens?: Screens) {
    await this.readyFor(screens);
    return this.request('display_video', { screens, type, version: 2 });
  }

  displayVideoQueue(items: QueueItem[], position?: number, screens?: Screens, options?: PlayOptions) {
    return playQueue(this, items, position, screens, options);
  }

  async displayWidget(config: { type: string; data: object }, screens?: Screens) {
    await this.readyFor(screens);
    return this.request('display_widget', { config, screens });
  }

  /** Without screens the whole room goes dark. */
  async displayNone(screens?: Screens) {
    // The control goes first. If revoking fails, the error ends this method here and the displays
    // stay as they are.
    await this.revokeControl(screens);
    await this.displayNoneWithoutRevoking(screens);
  }

  async displayNoneWithoutRevoking(screens?: Screens) {
    await this.readyToDisplay();
    await this.request('display_none', { screens, version: this.hasQuadrantsFeature ? 2 : 1 });
  }

  /** What comes before everything that takes a display. */
  async readyFor(screens: Screens) {
    await this.revokeControl(screens);
    await this.readyToDisplay();
  }

  // Running streams

  hideStream(display_id: string, hidden: boolean) {
    // A preview is shared with `hidden` set, and `Preview` later calls this with false. The class
    // then sees the stream that is already running, with no new share.
    return this.request('stream_hide', { display_id, hidden });
  }

  freezeStream(freeze: boolean, delay: number, display_id: string) {
    return this.request('stream_freeze', { delay, display_id, freeze });
  }

  hibernateStream(display_id: string) {
    return this.request('stream_hibernate', { display_id });
  }

  /**
   * The display keeps its id when it moves, so a caller can go on using it. `Preview` moves a
   * hidden stream to its slot first and reveals it afterwards, so that the class doesn't see it in
   * the wrong place.
   */
  moveStream(display_id: string, destination_slot: number) {
    return this.request('stream_move', { destination_slot, display_id });
  }

  streamSmoothness(smoothness: number, display_id: string) {
    return this.request('stream_smoothness', { display_id, smoothness });
  }

  /** Movie mode lets a picture come later, so that it runs evenly. */
  toggleMovieMode({ data, id }: DisplayRecord) {
    // A smoothness of 2000 becomes 0, and 0 or a missing value becomes 2000. Any other value above
    // 0 also counts as switched on, so the first call switches it off.
    return this.streamSmoothness(data.smoothness ? 0 : MOVIE_DELAY, id);
  }

  togglePrivacyMode({ data, id }: DisplayRecord) {
    return this.setDisplayPrivacyMode(!data.privacy_mode, id);
  }

  async setStreamSource(source: Source) {
    const { myDisplay } = this;
    // Without a display of its own, or in a room that lacks the feature, the client sends nothing
    // and the result is undefined.
    if (!myDisplay || !this.hasSetStreamSourceFeature) return undefined;
    return this.request('set_stream_source', { display_id: myDisplay.id, source });
  }

  sendStreamNetworkStats(display_id: string, stats: object) {
    return this.request('stream_network_stats', { display_id, stats }, true);
  }

  subscribeToStreamStats(display_id: string) {
    return this.request('stream_stats_subscribe', { display_id });
  }

  unsubscribeFromStreamStats(display_id: string) {
    return this.request('stream_stats_unsubscribe', { display_id });
  }

  sendWebRTCMessage(display_id: string, data: object) {
    return this.request('webrtc_message', { data, display_id });
  }

  setVolume(volume: number, display_id: string) {
    return this.request('set_volume', { display_id, volume });
  }

  setMute(mute: boolean, display_id: string) {
    return this.request('set_mute', { display_id, mute });
  }

  setDisplayPrivacyMode(privacy_mode: boolean, display_id: string) {
    return this.request('set_privacy_mode', { display_id, privacy_mode, version: 2 });
  }

  getScreenshot(delay: number, display_id: string | undefined, screen: number | undefined) {
    const olderVersion = this.hasQuadrantsFeature ? 3 : 1;
    // Support for applets decides first and gives 4. Otherwise the version is 3 with quadrants and
    // 1 without.
    const version = this.canScreenshotApplet ? 4 : olderVersion;
    return this.request('get_screenshot', { delay, display_id, screen, version });
  }

  // Running content

  seekVideo(position: number, display_id: string) {
    return this.request('video_seek', { display_id, position });
  }

  subtitlesVideo(subtitles: boolean, display_id: string) {
    return this.request('video_subtitles', { display_id, subtitles });
  }

  pauseVideo(display_id: string) {
    return this.request('video_pause', { display_id });
  }

  resumeVideo(display_id: string) {
    return this.request('video_play', { display_id });
  }

  previousVideo(display_id: string) {
    return this.request('video_previous', { display_id });
  }

  nextVideo(display_id: string) {
    return this.request('video_next', { display_id });
  }

  moveVideo(display_id: string, to_index: number, video_id: string) {
    return this.request('video_move', { display_id, to_index, video_id });
  }

  removeVideo(display_id: string, video_id: string) {
    return this.request('video_remove', { display_id, video_id });
  }

  selectVideo(display_id: string, video_id: string) {
    return this.request('video_select', { display_id, video_id });
  }

  getVideoPreview(display_id: string) {
    return this.request('video_get_preview', { display_id });
  }

  /** Taking a display takes it from whoever was given control of it. Students have nothing to take away. */
  async revokeControl(screens?: Screens) {
    // For students, and in rooms without the control feature, this resolves at once without a
    // request, so the methods that begin with it needn't check the role themselves. Screens left
    // undefined are passed on as they are.
    return this.mayGiveControl ? this.request('control_revoke', { screens, version: this.controlVersion }) : undefined;
  }

  protected get mayGiveControl() {
    return this.currentUser.isPresenter && this.hasControlFeature;
  }

  protected get controlVersion() {
    return this.hasQuadrantsFeature ? 2 : 1;
  }

  protected request(eventName: string, requestData?: object, quiet?: boolean) {
    return this.framedSend({ eventName, requestData }, quiet);
  }

  private mayCapture(source: Source) {
    if (source === 'screen') return this.platform.hasPermissionsToShare;
    // Only on a Mac does the camera depend on the access that was granted. Elsewhere this is true.
    return this.platform.platform !== 'mac' || this.mediaDevices.cameraAccessGranted;
  }

  /** Several people share a split screen, and only one can be heard. */
  private isMutedOn(screens: Screens) {
    if (!this.isQuadrants) return false;
    // On a split screen, a share to one slot such as [2] starts muted, and a share to [0, 1]
    // doesn't for a presenter in control. Somebody who isn't in presenter control and holds
    // exactly one control is muted too, even when no screens are named.
    return screens?.length === 1 || (!this.inPresenterControl && this.myControls.length === 1);
  }
}
