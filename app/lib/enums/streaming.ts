import { enumerate, type ValueOf } from './values.ts';

/** The techniques with which a client can send its share to the box. */
export const StreamingMethod = enumerate('airplay', 'brimrtc', 'native', 'webrtc');
export type StreamingMethod = ValueOf<typeof StreamingMethod>;

export const StreamingMethodLabels: Record<StreamingMethod, string> = {
  airplay: 'AirPlay',
  brimrtc: 'BrimRTC',
  native: 'Native',
  webrtc: 'WebRTC',
};

/**
 * The types of streams, as clients and boxes name them. Three of the names have hyphens, so `enumerate` can't build
 * this list.
 */
export const StreamTypes = {
  AIRPLAY: 'airplay',
  BRIMRTC: 'brimrtc',
  H264: 'h264',
  LOCAL: 'local',
  NONE: 'none',
  OPUS_SPLIT: 'opus-split',
  PORT_CHECK: 'port-check',
  VP8_OPUS_SPLIT: 'vp8-opus-split',
  WEBRTC: 'webrtc',
} as const;
export type StreamType = ValueOf<typeof StreamTypes>;

export const WebrtcCodecs = { h264: 'h264', vp8: 'vp8', vp9: 'vp9' } as const;
export type WebrtcCodec = ValueOf<typeof WebrtcCodecs>;

/**
 * The measurements that the native streamer can make, with their labels. The native streamer is a program that sends a
 * share without the browser.
 */
export const ProfilingModeLabels = {
  PM_DISABLED: 'Disabled',
  PM_REAL_TIME_FPS_NETWORK_MEMORY: 'FPS/Network/Memory',
  PM_REAL_TIME_VIDEO: 'Video frames (real-time)',
  PM_REAL_TIME_VIDEO_AUDIO: 'Frames (real-time)',
  PM_DEFERRED_VIDEO_AUDIO: 'Frames (deferred)',
  PM_REAL_TIME_VIDEO_LATENCY: 'Video latency',
  PM_REAL_TIME_VIDEO_AUDIO_LATENCY: 'Latency',
  PM_DEFERRED_VIDEO_AUDIO_CONTEXTS: 'Details',
  PM_DEFERRED_VIDEO_AUDIO_CONTEXTS_VERBOSE: 'Comprehensive details',
} as const;
export type ProfilingMode = keyof typeof ProfilingModeLabels;

export const ProfilingModes = Object.fromEntries(Object.keys(ProfilingModeLabels).map((mode) => [mode, mode])) as {
  [Mode in ProfilingMode]: Mode;
};
