import type SocketService from '../index.ts';

const has =
  (endpoint: string, version?: number): ((socket: SocketService) => boolean) =>
  (socket) =>
    socket._hasFeature(endpoint, version);

/** Each getter says whether the box has a certain feature. */
export const getters = {
  hasAppletStartV2Feature: has('applet_start', 2),
  hasBackfillThumbnailsFeature: has('video_backfill_queue', 2),
  hasChainEchoFeature: has('set_chain_echo'),
  hasClassroomStreamFeature: has('livestream_mediasoup_message', 1),
  hasClocksFeature: has('display_widget', 1),
  hasControlFeature: has('control_request'),
  hasDisplayPrivacyModeFeature: has('set_privacy_mode', 2),
  hasDynamicPortsFeature: has('display_stream', 3),
  hasFlexibleOpusFeature: has('display_stream', 2),
  hasFlexibleQuadrantsFeature: has('set_quadrants', 2),
  hasFreezeFeature: has('stream_freeze'),
  hasGetScreenshotV4Feature: has('get_screenshot', 4),
  canScreenshotApplet: has('get_screenshot', 4),
  hasHighResStreamingFeature: has('set_config', 4),
  hasInstantPollFeature: has('poll_start', 2),
  hasLocalVideoFeature: has('display_video', 3),
  hasLocalVideoWebsocketsFeature: has('display_video', 6),
  hasMoveStreamFeature: has('stream_move', 1),
  hasMovieModeFeature: has('stream_smoothness', 1),
  hasMultipleResolutionFeature: has('set_config', 3),
  hasPlayContentFeature: has('display_video', 5),
  hasQuadrantsFeature: has('set_quadrants', 1),
  hasRoomMuteFeature: has('set_room_mute'),
  hasSameUserPrivacyModeFeature: has('set_privacy_mode', 3),
  hasScreenshotSelfFeature: has('get_screenshot', 2),
  hasSetStreamSourceFeature: has('set_stream_source', 1),
  hasShareMessageFeature: has('set_message', 1),
  hasShareScreenTimerFeature: has('timer_adjust', 1),
  hasSignageDisableFeature: has('set_signage_disable', 1),
  hasStreamHibernateFeature: has('stream_hibernate', 1),
  hasStreamNetworkStatsFeature: has('stream_network_stats', 1),
  hasStreamNetworkStatsWebRTCDataChannelFeature: has('stream_network_stats', 2),
  hasStreamSourceFeature: has('display_stream', 4),
  hasStreamStatsFeature: has('stream_stats_subscribe', 1),
  hasStudentPreviewFeature: has('stream_hide', 1),
  hasUsbPassthroughFeature: has('usb_access_acquire', 1),
  hasVideoHeadersFeature: has('display_video', 7),
  hasVideoQueuesFeature: has('display_video', 4),
  hasVolumeFeature: has('set_volume'),
  hasWebRTCFeature: has('webrtc_message', 1),

  // Boxes don't list these two features. A box has them if it understands version 2 of `display_widget`.
  has1080pWebRTCFeature: has('display_widget', 2),
  hasIncreasedTimerRepeatsFeature: has('display_widget', 2),
};

export const methods = {
  /** A box lists the versions of its requests as texts. The client ignores a number in this list. */
  _hasFeature: (socket: SocketService, endpoint: string, version?: number): boolean =>
    socket.storage.fakeRoomConnection ||
    (socket.features ?? []).some(
      (feature) =>
        feature.endpoint === endpoint && (version === undefined || feature.versions.includes(String(version))),
    ),
};
