import type { BackendEntry } from '../../config/index.ts';
import type { TimerPosition, WebrtcCodec } from '../../lib/enums/index.ts';
import type { BoxSetupAudit, BoxSetupProfile } from '../cloud/operations/box-setup.ts';
import type { SeenDeviceAlert } from '../device-alerts/seen.ts';
import type { StoredMessage } from '../messages/index.ts';

/** What the client remembers on this device, whoever is signed in. */
export interface Settings {
  active_device_alert_id: string;
  automatic_fullscreen: boolean;
  automatic_minimise: boolean;
  /** The address of the backend in use; absent for the one that the build names. */
  backend: string;
  backends: Pick<BackendEntry, 'url'>[];
  bluetooth_enabled: boolean;
  brimrtc_enabled: boolean;
  /** A box setup to take up again after a restart. */
  cached_box_setup: CachedBoxSetup;
  cached_client_auth_token: string;
  cached_client_id: string;
  /** By their path on this device. */
  cached_videos: Record<string, CachedVideo>;
  consecutive_room_join_count: RoomJoinCount;
  debug_logging: 'all' | 'duru' | 'none';
  deferred_native_notification_at: number;
  deferred_nudge_at: number;
  /** By the id of their emergency. */
  device_alerts: Record<string, SeenDeviceAlert>;
  dismiss_extension_notification: boolean;
  dismiss_native_notification: boolean;
  /** Null stands for the rooms without a group. */
  expanded_room_groups: (string | null)[];
  fake_room_connection: boolean;
  features_seen: string[];
  force_extended_desktop: boolean;
  force_layout: 'mobile' | 'desktop';
  force_webrtc_codec: WebrtcCodec;
  ignore_extension_origin: boolean;
  last_announcements_tab: 'text' | 'video';
  last_app_version: string;
  last_os_shutdown_time: number;
  last_toolbar_config: { expandedHorizontally: boolean; expandedVertically: boolean };
  locale: string;
  locale_override: string;
  mac_omnipresent_toolbar_enabled: boolean;
  messages: StoredMessage[];
  onboarding_version: number;
  open_at_login: boolean;
  play_content_onboarding_version: number;
  play_content_show_grid_view: boolean;
  portrait_extended_desktop: boolean;
  preferred_camera_device_id: string;
  /** A box has issued it. With it, this device enters the room without the room's code. */
  room_code_token_info: { room_id: string; token: string };
  room_group_id: string | null;
  saved_users: SavedUser[];
  /** The single sign-on page needs them to sign the user out. */
  sessionParams: Record<string, unknown>;
  show_hidden_nudges: boolean;
  show_secret_settings: boolean;
  show_stop_all_for_whiteboard_applet: boolean;
  switch_audio_output: boolean;
  timer_position: TimerPosition;
  toolbar_after_sharing: boolean;
  use_ultimate_whiteboard: boolean;
  webrtc_native_log_dir: string;
}

export interface CachedBoxSetup {
  audit: BoxSetupAudit;
  profile: BoxSetupProfile;
  /** The network that the device was in before. */
  ssid: string | null;
}

export interface CachedVideo {
  hash: string;
  info?: string;
  mime?: string;
  organisationId: string;
  originalHash?: string;
  originalMime?: string;
  title?: string;
  type: string;
  /** Older entries don't tell whose they are. */
  userId?: string;
}

export interface RoomJoinCount {
  _version: 1;
  count: number;
  dismissed_room_ids: string[];
  room_id: string | null;
}

/** A sign-in that takes one tap. */
export interface SavedUser {
  authToken: string;
  backend: string;
  email: string;
  label: string;
  organisationId: string;
}
