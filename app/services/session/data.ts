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

export type ClientConfiguration = Record<string, unknown>;
