import { plainRecordP, recordsP } from '../../lib/device-storage/shapes.ts';
import { devices, inParts, persons, schools, secret, type ValuesOf } from '../../lib/device-storage/stored-values.ts';
import {
  frameRateValues,
  ProfilingModes,
  qualityValues,
  resolutionValues,
  StreamingMethod,
  toggleValues,
  webRtcSmoothnessValues,
} from '../../lib/enums/index.ts';
import {
  booleanP,
  fieldsP,
  numberP,
  oneOfP,
  orP,
  stringP,
  strLiteralP,
  textP,
  undefinedP,
  type Validated,
  type Validator,
} from '../../lib/validation/index.ts';
import { tolerantMapP } from '../../lib/validation/tolerant.ts';
import { guestP, identityP, userP } from '../cloud/operations/accounts.ts';
import { organisationP } from '../cloud/operations/rooms.ts';

export interface Authenticated {
  authenticator?: string;
  user?: UserData;
  guest?: GuestData;
  /** Is true if the backend gave no answer, or refused the user, when the client restored this session. */
  offline?: boolean;
}

export type UserData = Validated<typeof userP>;
export type GuestData = Validated<typeof guestP>;
export type OrganisationData = Validated<typeof organisationP> & Record<`enable_${string}`, unknown>;
export type Identity = Validated<typeof identityP>;

/** The organisation's rules for each setting of a share, such as the default and the highest allowed resolution. */
export type VideoConfiguration = Record<string, VideoChoice | undefined>;

export interface VideoChoice {
  default?: string;
  max?: string;
  force_default?: boolean;
  set_at?: string;
}

interface StoredKeyPair {
  created: string;
  public: JsonWebKey;
  /** True when the stored `identity` was issued for this key pair. Is missing only in records of older versions. */
  hasIdentity?: boolean;
  /** Only older versions stored the private key here. */
  private?: JsonWebKey;
}

type Plain = Record<string, unknown> & { id?: string | null };

/** The last known lists of the organisation. The client shows them until the backend answers. */
export interface CachedLists {
  rooms?: Plain[];
  room_groups?: Plain[];
  announcement_groups?: Plain[];
  video_announcement_groups?: Plain[];
  emergencies?: Plain[];
  emergencyTypes?: Plain[];
}

const authenticatedP: Validator<Authenticated> = orP(
  fieldsP({ authenticator: strLiteralP('authenticator:devise'), user: userP }),
  fieldsP({ authenticator: strLiteralP('authenticator:guest'), guest: guestP }),
  fieldsP({ authenticator: undefinedP }),
);

/**
 * The user's choices for streaming, sound and language, and the login for a proxy. Change them with `setConfig` of the
 * platform service.
 */
const CONFIGURATION = {
  streaming_method: devices(oneOfP(StreamingMethod)),
  /** Only earlier versions wrote this value, but it is still read. */
  mac_native_streaming: devices(oneOfP(StreamingMethod)),
  resolution: devices(oneOfP(resolutionValues)),
  frame_rate: devices(oneOfP(frameRateValues)),
  quality: devices(oneOfP(qualityValues)),
  webrtc_smoothness: devices(oneOfP(webRtcSmoothnessValues)),
  hardware_encoding_intel: devices(oneOfP(toggleValues)),
  automute: devices(oneOfP(toggleValues)),
  browser_toolbar_after_sharing: devices(oneOfP(toggleValues)),
  mac_extended_desktop: devices(oneOfP(toggleValues)),
  windows_extended_desktop: devices(oneOfP(toggleValues)),
  profiling_mode: devices(oneOfP(ProfilingModes)),
  /** What the user last shared over WebRTC: "monitor" is a screen, "window" a window, and "browser" a tab. */
  webrtc_display_surface: devices(stringP),
  /** The volume that was last set for a display, from 0 to 1. It suits the room in which the computer stands. */
  volume: devices(numberP),
  mute: persons(booleanP),
  locale_preference: persons(stringP),
  proxy_username: persons(stringP),
  proxy_password: secret(persons(stringP)),
};

/** The values of the session that the client stores on the device. */
export const SESSION = {
  authenticated: persons(authenticatedP),
  organisation: schools(organisationP as Validator<OrganisationData>),
  identity: persons(identityP),
  keyPair: persons<StoredKeyPair>(fieldsP({ created: stringP, public: plainRecordP })),
  config: inParts(CONFIGURATION),
  /** When a streaming choice was last set. A default that the organisation sets later replaces the user's choice. */
  video_config_set_at: devices(stringP),
  needsConfirmation: persons(booleanP),
  /** The user has pressed Log Out. When the page closes before the session has ended, the next start ends it. */
  isLeaving: persons(booleanP),
  authType: persons(stringP),
  /** The last known codes of rooms, by the ids of the rooms. */
  room_codes: persons(tolerantMapP(textP)),
  /**
   * The stored lists of the organisation, such as its rooms. A sign-out deletes them, because they contain the user's
   * favourites, and only what this user may see.
   */
  cache: persons(tolerantMapP(recordsP) as Validator<CachedLists>),
};

export type ClientConfiguration = Partial<ValuesOf<typeof CONFIGURATION>>;
export type SessionData = Partial<ValuesOf<typeof SESSION>> & { authenticated: Authenticated };
