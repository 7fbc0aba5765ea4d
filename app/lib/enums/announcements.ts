import type { ValueOf } from './values.ts';

/**
 * The limits and the step for an announcement's duration, in seconds, if the organisation has set no others. Several
 * announcements take turns every `rotation_interval` seconds.
 */
export const DefaultAnnouncementsConfig = {
  duration_max: 900,
  duration_min: 60,
  duration_step: 60,
  rotation_interval: 15,
} as const;

export const DefaultLiveBroadcastConfig = { frame_rate: '30', quality: 'medium' } as const;
export const LiveBroadcastFrameRates = { 15: 15, 30: 30 } as const;
export const VideoAnnouncementQualityBitrates = { low: 250_000, medium: 750_000, high: 2_000_000 } as const;

/** The reasons why a box refuses a video announcement. */
export const VideoAnnouncementBusyTypes = {
  ANOTHER_ANNOUNCEMENT: 'busy_another_announcement',
  EMERGENCY: 'busy_emergency',
  UNKNOWN: 'unknown',
} as const;
export type VideoAnnouncementBusyType = ValueOf<typeof VideoAnnouncementBusyTypes>;
