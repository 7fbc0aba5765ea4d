/**
 * Holds two complete video configurations that differ only in their native streaming entries. The
 * second one spreads the first and then overrides five of these entries, so the spread has to stay
 * on top; chrome_native_streaming is not overridden and remains 'webrtc'.
 */
const native = { default: 'native', force_default: false };
/**
 * One object stands under several keys and in both configurations. A change in place would reach
 * all of them.
 */
const webrtc = { default: 'webrtc', force_default: false };

/** The video configuration of most schools: all devices share by WebRTC. */
export const VIDEO_CONFIG = {
  android_native_streaming: webrtc,
  automute: { default: 'enabled', max: 'enabled' },
  browser_toolbar_after_sharing: { default: 'disabled', max: 'enabled' },
  chrome_native_streaming: webrtc,
  classroom_stream_all: { default: 'enabled', max: 'enabled' },
  frame_rate: { default: '30', max: '30' },
  hardware_encoding_intel: { default: 'disabled', max: 'enabled' },
  ios_native_streaming: webrtc,
  linux_native_streaming: webrtc,
  mac_extended_desktop: { default: 'disabled', max: 'enabled' },
  mac_native_streaming: webrtc,
  quality: { default: 'standard', max: 'maximum' },
  resolution: { default: '1080', max: '1080' },
  webrtc_smoothness: { default: 'balanced', max: 'smooth' },
  windows_extended_desktop: { default: 'enabled', max: 'enabled' },
  windows_native_streaming: webrtc,
};

/** The configuration of a school that has never changed it. */
export const BACKEND_DEFAULTS = {
  ...VIDEO_CONFIG,
  android_native_streaming: native,
  ios_native_streaming: { default: 'airplay', force_default: false },
  linux_native_streaming: native,
  mac_native_streaming: native,
  windows_native_streaming: native,
};
