/** What survives a restart about who is signed in and where; one record, stored whole. */
export interface SessionData {
  authenticated: Authenticated;
  organisation?: OrganisationData;
  identity?: Identity;
  keyPair?: { created: string; public: JsonWebKey };
  config?: ClientConfiguration;
  /** When a streaming choice was last made here; the organisation's later defaults overrule it. */
  video_config_set_at?: string;
  needsConfirmation?: boolean;
  authType?: string;
  /** The code that was entered for a room, by the room's id. */
  room_codes?: Record<string, string>;
  cache?: Record<string, unknown>;
}

export interface Authenticated {
  authenticator?: string;
  user?: UserData;
  guest?: GuestData;
  /** The backend couldn't be asked when the session was restored. */
  offline?: boolean;
}

export interface UserData {
  id: string;
  email: string;
  name: string;
  auth_token: string;
}

export interface GuestData {
  id: string;
  code: string;
  authentication_token: string;
}

export interface OrganisationData {
  id: string;
  name: string;
  subdomain?: string;
  auth_type?: string;
  selected_locales?: string[] | null;
  default_locale?: string | null;
  enable_unreleased_locales?: boolean | null;
}

/** Issued by the backend for this client's public key; handed on to boxes unread. */
export interface Identity {
  organisation_id: string;
  expires_at: string;
  re_authenticate_at: string;
  room_id?: string;
}

type Toggle = 'disabled' | 'enabled';

/** How this client streams, sounds and speaks. Only `setConfig` of the platform service writes it. */
export interface ClientConfiguration {
  streaming_method?: 'airplay' | 'brimrtc' | 'native' | 'webrtc';
  resolution?: '480' | '720' | '1080' | '1440' | '2160';
  frame_rate?: '15' | '30';
  quality?: 'minimum' | 'basic' | 'standard' | 'high' | 'maximum';
  webrtc_smoothness?: 'crisp' | 'balanced' | 'smooth';
  hardware_encoding_intel?: Toggle;
  automute?: Toggle;
  browser_toolbar_after_sharing?: Toggle;
  mac_extended_desktop?: Toggle;
  windows_extended_desktop?: Toggle;
  profiling_mode?: string;
  /** What kind of surface a WebRTC capture took, such as "monitor". */
  webrtc_display_surface?: string;
  /** From 0 to 1. */
  volume?: number;
  mute?: boolean;
  locale_preference?: string;
  proxy_username?: string;
  proxy_password?: string;
}
