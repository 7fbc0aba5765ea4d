/**
 * The choices for the settings of a share. Each list begins with the lowest value, because an organisation's maximum
 * forbids all values after it.
 */
export const toggleValues = ['disabled', 'enabled'] as const;
export const frameRateValues = ['15', '30'] as const;
export const qualityValues = ['minimum', 'basic', 'standard', 'high', 'maximum'] as const;
export const resolutionValues = ['480', '720', '1080', '1440', '2160'] as const;
export const webRtcSmoothnessValues = ['crisp', 'balanced', 'smooth'] as const;

export type Toggle = (typeof toggleValues)[number];
export type FrameRate = (typeof frameRateValues)[number];
export type Quality = (typeof qualityValues)[number];
export type Resolution = (typeof resolutionValues)[number];
export type WebRtcSmoothness = (typeof webRtcSmoothnessValues)[number];

export const VideoConfigLookup = {
  automute: toggleValues,
  browser_toolbar_after_sharing: toggleValues,
  classroom_stream_all: toggleValues,
  frame_rate: frameRateValues,
  hardware_encoding_intel: toggleValues,
  mac_extended_desktop: toggleValues,
  quality: qualityValues,
  resolution: resolutionValues,
  webrtc_smoothness: webRtcSmoothnessValues,
  windows_extended_desktop: toggleValues,
} as const;

/** The settings of a share that the client keeps within the organisation's maximum. */
export const LimitableMaxVideoConfigFields = [
  'automute',
  'browser_toolbar_after_sharing',
  'frame_rate',
  'hardware_encoding_intel',
  'mac_extended_desktop',
  'quality',
  'resolution',
  'webrtc_smoothness',
  'windows_extended_desktop',
] as const;
export type LimitableMaxVideoConfigField = (typeof LimitableMaxVideoConfigFields)[number];

export const VideoConfigFields = [...LimitableMaxVideoConfigFields, 'streaming_method'] as const;

export const Toggles: Record<Toggle, boolean> = { disabled: false, enabled: true };

/**
 * The settings for organisations that haven't set their own. `max` limits the user's choice, and `force_default`
 * forbids any choice.
 */
export const DefaultVideoConfig = {
  android_native_streaming: { default: 'native', force_default: false },
  automute: { default: 'enabled', max: 'enabled' },
  browser_toolbar_after_sharing: { default: 'disabled', max: 'enabled' },
  chrome_native_streaming: { default: 'webrtc', force_default: false },
  classroom_stream_all: { default: 'enabled', max: 'enabled' },
  frame_rate: { default: '30', max: '30' },
  hardware_encoding_intel: { default: 'disabled', max: 'enabled' },
  ios_native_streaming: { default: 'airplay', force_default: false },
  linux_native_streaming: { default: 'native', force_default: false },
  mac_extended_desktop: { default: 'disabled', max: 'enabled' },
  mac_native_streaming: { default: 'native', force_default: false },
  quality: { default: 'standard', max: 'maximum' },
  resolution: { default: '1080', max: '1080' },
  webrtc_smoothness: { default: 'balanced', max: 'smooth' },
  windows_extended_desktop: { default: 'enabled', max: 'enabled' },
  windows_native_streaming: { default: 'native', force_default: false },
} as const;

export const ResolutionLabels: Record<Resolution, string> = {
  480: '480p',
  720: '720p',
  1080: '1080p',
  1440: '1440p',
  2160: '4K',
};
/** For each resolution, the number by which the bit rate is divided, because a smaller picture needs less. */
export const ResolutionBitrateFactors: Record<Resolution, number> = { 480: 3, 720: 2, 1080: 1, 1440: 0.75, 2160: 0.5 };
export const Widths: Record<Resolution, number> = { 480: 852, 720: 1280, 1080: 1920, 1440: 2560, 2160: 3840 };
export const Heights: Record<Resolution, number> = { 480: 480, 720: 720, 1080: 1080, 1440: 1440, 2160: 2160 };

export const FrameRateLabels: Record<FrameRate, string> = { 15: '15 fps', 30: '30 fps' };
export const FrameRates: Record<FrameRate, number> = { 15: 15, 30: 30 };

type ByQuality<Value> = Record<Quality, Value>;

export const QualityLabels: ByQuality<string> = {
  minimum: 'Minimum',
  basic: 'Basic',
  standard: 'Standard',
  high: 'High',
  maximum: 'Maximum',
};
export const QualityCrfs: ByQuality<number> = { minimum: 40, basic: 35, standard: 30, high: 25, maximum: 20 };
/** The bit rate of the picture for each quality. Like `QualityAudioBitrates`, this is in bit/s. */
export const QualityBitrates: ByQuality<number> = {
  minimum: 500_000,
  basic: 1_250_000,
  standard: 2_000_000,
  high: 5_000_000,
  maximum: 8_000_000,
};
export const QualityAudioBitrates: ByQuality<number> = {
  minimum: 64_000,
  basic: 80_000,
  standard: 96_000,
  high: 112_000,
  maximum: 128_000,
};
/** The bit rates with which an adaptive stream starts, in kbit/s. `MacQualityBitrates` are in kbit/s, too. */
export const QualityStartingAdaptiveBitrates: ByQuality<number> = {
  minimum: 750,
  basic: 1500,
  standard: 3000,
  high: 4000,
  maximum: 5000,
};
export const MacQualityBitrates: ByQuality<number> = {
  minimum: 3000,
  basic: 4500,
  standard: 6000,
  high: 9000,
  maximum: 18_000,
};
export const QualityVP8MaxQuantizationParameters: ByQuality<number> = {
  minimum: 63,
  basic: 56,
  standard: 50,
  high: 38,
  maximum: 25,
};
export const QualityComplexities: ByQuality<number> = { minimum: 0, basic: 3, standard: 6, high: 8, maximum: 10 };

/**
 * The labels for the choices in `webRtcSmoothnessValues`. Keep both in the same order, because the label of a choice is
 * found by its position.
 */
export const WebRtcSmoothnessLabels = { crisp: 'Crisp', standard: 'Balanced', smooth: 'Smooth' } as const;
export const SmoothnessVP8MaxQuantizationParameters: Record<WebRtcSmoothness, number> = {
  crisp: 25,
  balanced: 50,
  smooth: 63,
};

export const HardwareEncodingLabels: Record<Toggle, string> = { disabled: 'Disabled', enabled: 'Enabled' };
