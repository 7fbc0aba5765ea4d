import { ClientFeature } from '../../lib/enums/index.ts';
import BoxState from './state.ts';

const NOT_OFFERED = new Set<ClientFeature>(['local_video_tcp', 'local_video_websockets', 'no_stream_audio']);

/** Which requests the box understands, and so what this client may offer. */
export default class BoxFeatures extends BoxState {
  /** What this client can do, in the order in which boxes have always been told. */
  get supportedFeatures(): ClientFeature[] {
    const localVideo = this.platform.platform === 'browser' ? 'local_video_websockets' : 'local_video_tcp';
    return Object.values(ClientFeature)
      .filter((feature) => !NOT_OFFERED.has(feature))
      .flatMap((feature) => (feature === 'local_video_webrtc' ? [localVideo, feature] : feature));
  }

  /** A version counts only as the text that boxes list. */
  _hasFeature(endpoint: string, version?: number) {
    if (this.storage.fakeRoomConnection) return true;
    return (this.features ?? []).some(
      (feature) =>
        feature.endpoint === endpoint && (version === undefined || feature.versions.includes(String(version))),
    );
  }

  get hasControlFeature() {
    return this._hasFeature('control_request');
  }

  get hasLocalVideoFeature() {
    return this._hasFeature('display_video', 3);
  }

  get hasChainEchoFeature() {
    return this._hasFeature('set_chain_echo');
  }

  get hasFreezeFeature() {
    return this._hasFeature('stream_freeze');
  }

  get hasScreenshotSelfFeature() {
    return this._hasFeature('get_screenshot', 2);
  }

  get hasGetScreenshotV4Feature() {
    return this._hasFeature('get_screenshot', 4);
  }

  get canScreenshotApplet() {
    return this.hasGetScreenshotV4Feature;
  }

  get hasAppletStartV2Feature() {
    return this._hasFeature('applet_start', 2);
  }

  get hasMultipleResolutionFeature() {
    return this._hasFeature('set_config', 3);
  }

  get hasVolumeFeature() {
    return this._hasFeature('set_volume');
  }

  get hasFlexibleOpusFeature() {
    return this._hasFeature('display_stream', 2);
  }

  get hasDisplayPrivacyModeFeature() {
    return this._hasFeature('set_privacy_mode', 2);
  }

  get hasRoomMuteFeature() {
    return this._hasFeature('set_room_mute');
  }

  get hasVideoQueuesFeature() {
    return this._hasFeature('display_video', 4);
  }

  get hasInstantPollFeature() {
    return this._hasFeature('poll_start', 2);
  }

  get hasQuadrantsFeature() {
    return this._hasFeature('set_quadrants', 1);
  }

  get hasDynamicPortsFeature() {
    return this._hasFeature('display_stream', 3);
  }

  get hasSignageDisableFeature() {
    return this._hasFeature('set_signage_disable', 1);
  }

  get hasFlexibleQuadrantsFeature() {
    return this._hasFeature('set_quadrants', 2);
  }

  get hasStudentPreviewFeature() {
    return this._hasFeature('stream_hide', 1);
  }

  get hasMoveStreamFeature() {
    return this._hasFeature('stream_move', 1);
  }

  get hasStreamHibernateFeature() {
    return this._hasFeature('stream_hibernate', 1);
  }

  get hasUsbPassthroughFeature() {
    return this._hasFeature('usb_access_acquire', 1);
  }

  get hasClocksFeature() {
    return this._hasFeature('display_widget', 1);
  }

  get hasShareMessageFeature() {
    return this._hasFeature('set_message', 1);
  }

  get hasWebRTCFeature() {
    return this._hasFeature('webrtc_message', 1);
  }

  get hasStreamStatsFeature() {
    return this._hasFeature('stream_stats_subscribe', 1);
  }

  get hasStreamNetworkStatsFeature() {
    return this._hasFeature('stream_network_stats', 1);
  }

  get hasStreamNetworkStatsWebRTCDataChannelFeature() {
    return this._hasFeature('stream_network_stats', 2);
  }

  get hasShareScreenTimerFeature() {
    return this._hasFeature('timer_adjust', 1);
  }

  get hasPlayContentFeature() {
    return this._hasFeature('display_video', 5);
  }

  get hasLocalVideoWebsocketsFeature() {
    return this._hasFeature('display_video', 6);
  }

  get hasVideoHeadersFeature() {
    return this._hasFeature('display_video', 7);
  }

  get hasMovieModeFeature() {
    return this._hasFeature('stream_smoothness', 1);
  }

  get hasIncreasedTimerRepeatsFeature() {
    return this._hasFeature('display_widget', 2);
  }

  get hasBackfillThumbnailsFeature() {
    return this._hasFeature('video_backfill_queue', 2);
  }

  /** Boxes took 1080 lines from browsers and longer timers with the same release. */
  get has1080pWebRTCFeature() {
    return this._hasFeature('display_widget', 2);
  }

  get hasStreamSourceFeature() {
    return this._hasFeature('display_stream', 4);
  }

  get hasSetStreamSourceFeature() {
    return this._hasFeature('set_stream_source', 1);
  }

  get hasClassroomStreamFeature() {
    return this._hasFeature('livestream_mediasoup_message', 1);
  }

  get hasHighResStreamingFeature() {
    return this._hasFeature('set_config', 4);
  }

  get hasSameUserPrivacyModeFeature() {
    return this._hasFeature('set_privacy_mode', 3);
  }

  // Box and organisation together

  get hasRoomMute() {
    return this.hasRoomMuteFeature && this.currentUser.enableRoomMute;
  }

  get hasRoomPrivacyMode() {
    return !this.hasDisplayPrivacyModeFeature && this.currentUser.enablePrivacyMode;
  }

  get hasUsbPassthrough() {
    return (
      (this.enableUsbPassthrough ?? false) && this.currentUser.enableUsbPassthrough && this.hasUsbPassthroughFeature
    );
  }

  /** The most items that the queue of a display may hold. */
  get videoLimit() {
    return this.hasPlayContentFeature ? 200 : 50;
  }
}
