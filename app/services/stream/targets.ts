import type RouterService from '@ember/routing/router-service';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import {
  FrameRates,
  Heights,
  MacQualityBitrates,
  QualityAudioBitrates,
  QualityBitrates,
  QualityComplexities,
  QualityCrfs,
  QualityStartingAdaptiveBitrates,
  QualityVP8MaxQuantizationParameters,
  ResolutionBitrateFactors,
  SmoothnessVP8MaxQuantizationParameters,
  StreamTypes,
  StreamingMethod,
  Toggles,
  WebrtcCodecs,
  Widths,
  type FrameRate,
  type Quality,
  type Resolution,
  type Toggle,
  type WebRtcSmoothness,
  type WebrtcCodec,
} from '../../lib/enums/index.ts';
import { capResolution } from '../../lib/util/capResolution.ts';
import type CurrentUserService from '../current-user/index.ts';
import type EmergencyService from '../emergency/index.ts';
import type MediaDevicesService from '../media-devices/index.ts';
import type PlatformService from '../platform/index.ts';
import type { OpaqueFile } from '../platform/index.ts';
import type SessionService from '../session/index.ts';
import type { ClientConfiguration } from '../session/data.ts';
import type SocketService from '../socket/index.ts';
import type StorageService from '../storage/index.ts';
import type { SwitchOutcome } from './index.ts';
import type Share from './share.ts';
import type { StreamStats } from './share.ts';
import { WHOLE_SCREEN, type ShareSource } from './source.ts';

/** A film file on this device that a display of the room plays. */
export interface LocalVideo {
  displayId: string;
  file: OpaqueFile;
  /** The id that this film has in the queue of the display that plays it. */
  id: string;
}

interface StreamEvents {
  /** Tells the component `stream-bridge` to capture the screen. Is raised only in the application for Chromebooks. */
  startSharing: [Share];
  stopSharing: [];
  /** Without a film, the picture of the share `streamer` is captured and sent. */
  startWebRTC: [{ video?: LocalVideo }];
  stopWebRTC: [];
  getWebRTCStats: [(stats?: StreamStats) => void];
  /** Sends black in place of the running picture, or the picture again. */
  hidePicture: [isHidden: boolean];
  /** Without a source, what the share must show now is captured anew. */
  resetWebRTCSource: [source: ShareSource | undefined, done: (outcome: SwitchOutcome) => void];
}

const UPRIGHT = 9 / 16;
const WIDE = 16 / 9;

/**
 * The settings of this client's shares. For the size, quality and frame rate of the picture, an order of the box counts
 * first, then the user's choice, then the organisation's default.
 */
export default class StreamTargets extends createTypedEvented<StreamEvents>() {
  @service declare currentUser: CurrentUserService;
  @service declare emergency: EmergencyService;
  @service declare mediaDevices: MediaDevicesService;
  @service declare platform: PlatformService;
  @service declare router: RouterService;
  @service declare session: SessionService;
  @service declare socket: SocketService;
  @service declare storage: StorageService;

  @tracked streamer: Share | null = null;
  /** Is set while the browser needs a click before it captures. Call this function in the handler of the click. */
  @tracked awaitedClick: (() => void) | null = null;
  /** The route from which the user came to the streaming toolbar. A user from the whiteboard may return there. */
  @tracked toolbarSourceRoute: string | null = null;

  get streamingMethod(): StreamingMethod {
    const chosen = this.configuration.streaming_method;
    const offered = this.platform.availableStreamingMethods;
    if (chosen && offered.includes(chosen)) return chosen;
    const [only, another] = offered;
    return only && !another ? only : this.platform.defaultStreamingMethod;
  }

  get rtcMethod() {
    return this.streamingMethod === StreamingMethod.BRIMRTC ? StreamTypes.BRIMRTC : StreamTypes.WEBRTC;
  }

  get quality() {
    return (this.socket.quality ?? this.chosen('quality')) as Quality | undefined;
  }

  get resolution() {
    const wanted = this.socket.resolution ?? this.chosen('resolution');
    const limit = this.platform.getStreamResolutionLimit(this.streamingMethod)?.resolution;
    return capResolution(wanted, limit) as Resolution | undefined;
  }

  get targetWidth() {
    return this.resolution && Widths[this.resolution];
  }

  get targetHeight() {
    return this.resolution && Heights[this.resolution];
  }

  get targetFrameRate() {
    const rate = (this.socket.frameRate ?? this.chosen('frame_rate')) as FrameRate | undefined;
    return rate && FrameRates[rate];
  }

  get targetQualityCrf() {
    return this.quality && QualityCrfs[this.quality];
  }

  get targetQualityBitrate() {
    return this.quality && QualityBitrates[this.quality];
  }

  get targetQualityBitrateMac() {
    return (
      this.quality && this.resolution && MacQualityBitrates[this.quality] / ResolutionBitrateFactors[this.resolution]
    );
  }

  get targetQualityAudioBitrate() {
    return this.quality && QualityAudioBitrates[this.quality];
  }

  get targetQualityComplexity() {
    return this.quality && QualityComplexities[this.quality];
  }

  /** The bit rate, in kbit/s, with which the encoder of a share over WebRTC starts. Later it adapts to the network. */
  getTargetQualityStartingAdaptiveBitrate(resolution: Resolution | undefined) {
    return (
      this.quality && resolution && QualityStartingAdaptiveBitrates[this.quality] / ResolutionBitrateFactors[resolution]
    );
  }

  get webRtcSmoothness() {
    return this.chosen('webrtc_smoothness') as WebRtcSmoothness | undefined;
  }

  get targetVP8MaxQuantizationParameter() {
    if (!this.currentUser.enableStreamSmoothness) {
      return this.quality && QualityVP8MaxQuantizationParameters[this.quality];
    }
    return this.webRtcSmoothness && SmoothnessVP8MaxQuantizationParameters[this.webRtcSmoothness];
  }

  get webrtcCodec(): WebrtcCodec | null {
    const wanted = this.storage.read('force_webrtc_codec') ?? this.socket.webrtcCodec ?? '';
    return Object.values(WebrtcCodecs).find((codec) => codec === wanted) ?? null;
  }

  get hardwareEncoding() {
    return this.toggle('hardware_encoding_intel');
  }

  get automute() {
    return this.toggle('automute');
  }

  get targetVideoPort() {
    return this.socket.videoPort ?? 7100;
  }

  get targetAudioPort() {
    return this.socket.audioPort ?? 8003;
  }

  get targetControlPort() {
    return this.socket.controlPort ?? 8002;
  }

  get targetAirplayPort() {
    return this.socket.airplayPort ?? 7000;
  }

  get targetAirplayEventPort() {
    return this.socket.airplayEventPort ?? 8000;
  }

  get targetAirplayTimingPort() {
    return this.socket.airplayTimingPort ?? 8001;
  }

  get targetVideoProxyPort() {
    return this.socket.videoProxyPort ?? 12_802;
  }

  get streamRoomHost() {
    const { streamRoom } = this.socket;
    const byName = this.platform.needsHostNames;
    if (streamRoom?.type === 'room') return byName ? streamRoom.room.wildcard_hostname : streamRoom.room.ip_address;
    return byName ? streamRoom?.spoofedRoom.wildcardHostname : streamRoom?.spoofedRoom.ipAddress;
  }

  get streamRoomName() {
    const { streamRoom } = this.socket;
    return (streamRoom?.type === 'room' ? streamRoom.room.name : streamRoom?.spoofedRoom.name) ?? '';
  }

  get targetAspectRatio() {
    return this.socket.portraitMode ? UPRIGHT : WIDE;
  }

  get toolbarAfterSharing() {
    return this.hasToolbarAfterSharing(this.streamer?.source ?? WHOLE_SCREEN);
  }

  /** Whether the toolbar opens when the share of this source begins. */
  hasToolbarAfterSharing(source: ShareSource) {
    if (this.#isOwnWindow(source)) return false;
    if (this.platform.hasBrowserToolbar) return this.toggle('browser_toolbar_after_sharing');
    return this.storage.toolbarAfterSharing;
  }

  /** The id of the client's own window, or null while the client doesn't know it. */
  get ownWindowSourceId() {
    return this.platform.host.capture?.ownWindowId ?? null;
  }

  get isSharingOwnWindow() {
    return this.streamer !== null && this.#isOwnWindow(this.streamer.source);
  }

  #isOwnWindow(source: ShareSource) {
    return source.kind === 'window' && source.id === this.ownWindowSourceId;
  }

  private get configuration(): ClientConfiguration {
    return this.session.read('config') ?? {};
  }

  private chosen(field: keyof ClientConfiguration) {
    return (this.configuration[field] as string | undefined) ?? this.currentUser.videoConfig[field]?.default;
  }

  toggle(field: keyof ClientConfiguration) {
    return Toggles[this.chosen(field) as Toggle] ?? false;
  }
}
