import type {
  FrameRate,
  ProfilingMode,
  Quality,
  Resolution,
  StreamingMethod,
  Toggle,
  WebRtcSmoothness,
} from '../../lib/enums/index.ts';
import type { Validated } from '../../lib/validation/index.ts';
import type { guestReplyP, identityP, userReplyP } from '../cloud/operations/accounts.ts';
import type { organisationP } from '../cloud/operations/rooms.ts';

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

export type UserData = Validated<typeof userReplyP>['user'];
export type GuestData = Validated<typeof guestReplyP>['guest'];
export type OrganisationData = Validated<typeof organisationP> & Record<`enable_${string}`, unknown>;
export type Identity = Validated<typeof identityP>;

/** What an organisation wants for each streaming choice, and since when. */
export type VideoConfiguration = Record<string, VideoChoice | undefined>;

export interface VideoChoice {
  default?: string;
  max?: string;
  force_default?: boolean;
  set_at?: string;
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
