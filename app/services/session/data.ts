import type {
  DefaultAnnouncementsConfig,
  FrameRate,
  ProfilingMode,
  Quality,
  Resolution,
  StreamingMethod,
  Toggle,
  WebRtcSmoothness,
} from '../../lib/enums/index.ts';

/** What the client remembers over a restart about who is signed in, and where. */
export interface SessionData {
  authenticated: Authenticated;
  organisation?: OrganisationData;
  identity?: Identity;
  keyPair?: { created: string; public: JsonWebKey; hasIdentity?: boolean };
  config?: ClientConfiguration;
  /** When the user last made a streaming choice. Defaults that the organisation sets later replace it. */
  video_config_set_at?: string;
  needsConfirmation?: boolean;
  authType?: string;
  /** The code that was entered for a room, by the room's id. */
  room_codes?: Record<string, string>;
  cache?: CachedLists;
}

export interface Authenticated {
  authenticator?: string;
  user?: UserData;
  guest?: GuestData;
  /** The backend couldn't be asked when the session was restored. */
  offline?: boolean;
}

/** The backend's record of a user. A missing right means no. */
export interface UserData {
  id: string;
  email: string;
  name?: string | null;
  auth_token: string;
  /** When the licence was accepted. */
  eula?: string | null;
  is_presenter?: boolean;
  is_admin?: boolean;
  is_emergency_authorised?: boolean;
  is_announcer?: boolean;
  is_technician?: boolean;
  is_internal?: boolean;
  classroom_stream_viewer?: boolean;
  default_room_id?: string | number | null;
  member_room_group_ids?: { id: string | number }[] | null;
  current_locations?: { id: string | number; client_id: string | number }[] | null;
  has_org_wide_membership?: boolean;
  connect_to_sync_client_service?: boolean;
  client_pwa_version?: string | null;
  locale_preference?: string | null;
  session_params?: Record<string, unknown> | null;
}

export interface GuestData {
  id: string;
  code: string;
  authentication_token: string;
  organisation_id?: string;
  name?: string | null;
  room_id?: string | number | null;
  eula?: string | null;
  is_presenter?: boolean;
  is_box_setup_user?: boolean;
  connect_to_sync_client_service?: boolean;
}

/** The selected organisation as the backend has it: its settings, and its switches under `enable_…`. */
export interface OrganisationData {
  id: string;
  name?: string | null;
  subdomain?: string | null;
  auth_type?: string | null;
  auth_app_externally?: boolean | null;
  market?: string | null;
  country?: string | null;
  integrations?: string | null;
  hide_room_list?: boolean | null;
  selected_locales?: string[] | null;
  /** Which updates of the application install themselves. */
  auto_update_level?: string | null;
  default_locale?: string | null;
  chain_box_limit?: number | null;
  clickview_integration_level?: string | null;
  clickview_origin_web?: string | null;
  asknicely_min_share_seconds?: number | null;
  announcements_config?: typeof DefaultAnnouncementsConfig | null;
  live_broadcast_config?: { frame_rate: string; quality: string } | null;
  video_config?: VideoConfiguration | null;
  chrome_streaming_allow_1080p?: boolean | null;
  [feature: `enable_${string}`]: boolean | null | undefined;
}

/** What an organisation wants for each streaming choice, and since when. */
export type VideoConfiguration = Record<
  string,
  { default?: string; max?: string; force_default?: boolean; set_at?: string } | undefined
>;

/** Issued by the backend for this client's public key. Boxes get it exactly as it came. */
export interface Identity {
  organisation_id: string | number;
  expires_at: string;
  re_authenticate_at?: string | null;
  room_id?: string | number;
}

/** How this client streams, sounds and speaks. Only `setConfig` of the platform service writes it. */
export interface ClientConfiguration {
  streaming_method?: StreamingMethod;
  /** Written by earlier versions only, but still read. */
  mac_native_streaming?: StreamingMethod;
  resolution?: Resolution;
  frame_rate?: FrameRate;
  quality?: Quality;
  webrtc_smoothness?: WebRtcSmoothness;
  hardware_encoding_intel?: Toggle;
  automute?: Toggle;
  browser_toolbar_after_sharing?: Toggle;
  mac_extended_desktop?: Toggle;
  windows_extended_desktop?: Toggle;
  profiling_mode?: ProfilingMode;
  /** What kind of surface a WebRTC capture took, such as "monitor". */
  webrtc_display_surface?: string;
  /** From 0 to 1. */
  volume?: number;
  mute?: boolean;
  locale_preference?: string;
  proxy_username?: string;
  proxy_password?: string;
}

type Plain = Record<string, unknown> & { id?: string | null };

/** The organisation's lists as they were last seen, so that they show before the backend answers. */
export interface CachedLists {
  rooms?: Plain[];
  room_groups?: Plain[];
  announcement_groups?: Plain[];
  video_announcement_groups?: Plain[];
  emergencies?: Plain[];
  emergencyTypes?: Plain[];
}
