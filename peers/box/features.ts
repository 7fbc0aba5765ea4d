const versions = (last: number, first = 1) =>
  Array.from({ length: last - first + 1 }, (_, index) => String(first + index));

/** The requests that a box lists as understood, and in which versions. */
const CURRENT: Record<string, string[]> = {
  control_request: versions(1),
  display_stream: versions(4),
  display_widget: versions(2),
  get_screenshot: versions(4),
  set_chain_echo: versions(2),
  set_config: versions(4),
  set_message: versions(1),
  set_privacy_mode: versions(3),
  set_quadrants: versions(2),
  set_room_mute: versions(2),
  set_signage_disable: versions(2),
  set_stream_source: versions(1),
  set_volume: versions(1),
  stream_freeze: versions(1),
  stream_hibernate: versions(1),
  stream_hide: versions(1),
  stream_move: versions(1),
  stream_network_stats: versions(2),
  stream_smoothness: versions(1),
  stream_stats_subscribe: versions(1),
  timer_adjust: versions(1),
  webrtc_message: versions(1),
};

/** One of the first boxes, which many schools still have. */
const OLD: Record<string, string[]> = {
  display_stream: versions(1),
  display_video: versions(2, 2),
};

export const PROFILES = { current: CURRENT, old: OLD };
export type Profile = keyof typeof PROFILES;

export const featuresOf = (profile: Profile) =>
  Object.entries(PROFILES[profile]).map(([endpoint, known]) => ({ endpoint, versions: known }));

/** Every box has these, whether it lists them or not. */
const BASIC = new Set(['get_screenshot', 'set_config', 'webrtc_message']);

/** Whether a box knows a request, in the version in which the client sends it. */
export function understands(profile: Profile, endpoint: string, version?: unknown) {
  const known = PROFILES[profile][endpoint];
  if (known) return version === undefined || known.some((one) => Number(one) === version);
  return BASIC.has(endpoint) || !(endpoint in CURRENT);
}
