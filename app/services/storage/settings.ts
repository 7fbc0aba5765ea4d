import type { BackendEntry } from '../../config/index.ts';
import { needsP, plainRecordP } from '../../lib/device-storage/shapes.ts';
import { devices, persons, schools, secret, type ValuesOf } from '../../lib/device-storage/stored-values.ts';
import { TimerPosition, WebrtcCodecs } from '../../lib/enums/index.ts';
import {
  booleanP,
  nullableP,
  numberP,
  objectP,
  oneOfP,
  stringP,
  textP,
  undefinedP,
  type Validator,
} from '../../lib/validation/index.ts';
import { tolerantListP, tolerantMapP } from '../../lib/validation/tolerant.ts';
import type { BoxSetupAudit, BoxSetupProfile } from '../cloud/operations/box-setup.ts';
import type { SeenDeviceAlert } from '../device-alerts/seen.ts';
import type { StoredMessage } from '../messages/index.ts';
import { mapToSerializable, serializableToMap } from './maps.ts';

const messageP = needsP<StoredMessage>({ id: textP });
const alertP = needsP<SeenDeviceAlert>({ message: needsP<SeenDeviceAlert['message']>({ id: textP }) });
/** Accepts a record of emergencies by their id, and also the list of pairs that earlier versions stored. */
const alertsP: Validator<Record<string, SeenDeviceAlert>> = (input) =>
  tolerantMapP(alertP)(mapToSerializable(serializableToMap(input)));

/**
 * The settings that the client stores on this device. Each has an owner (person, school or device), a shape, and maybe
 * a default.
 */
export const SETTINGS = {
  active_device_alert_id: persons(textP),
  automatic_fullscreen: devices(booleanP, true),
  automatic_minimise: devices(booleanP, true),
  /** The owners of the whiteboard's background pictures, by the name of each file. */
  background_owners: devices(tolerantMapP(textP), {}),
  /** The address of the backend that the user has chosen. */
  backend: devices(stringP),
  backends: devices(tolerantListP(needsP<Pick<BackendEntry, 'url'>>({ url: stringP })), []),
  bluetooth_enabled: persons(booleanP, true),
  brimrtc_enabled: devices(booleanP, false),
  /** Earlier versions have stored boxes with their passwords here. No value fits any more, so the next write deletes it. */
  box_setup_reports: secret(schools(undefinedP)),
  /** The boxes that an installer has set up on a phone. Their report is sent after the restart of the application. */
  cached_box_setup: secret(
    schools(needsP<CachedBoxSetup>({ audit: needsP<BoxSetupAudit>({}), profile: needsP<BoxSetupProfile>({}) })),
  ),
  cached_client_auth_token: persons(stringP),
  cached_client_id: devices(textP),
  /** Describes the films and pictures that the client has copied onto this device, by the path of each copy. */
  cached_videos: devices(tolerantMapP(needsP<CachedVideo>({ hash: stringP, type: stringP })), {}),
  consecutive_room_join_count: devices(
    needsP<RoomJoinCount>({ count: numberP, dismissed_room_ids: tolerantListP(textP), room_id: nullableP(textP) }),
    { _version: 1, count: 0, dismissed_room_ids: [], room_id: null },
  ),
  debug_logging: devices(oneOfP(['all', 'duru', 'none']), 'none'),
  deferred_native_notification_at: devices(numberP),
  deferred_nudge_at: devices(numberP),
  /** The emergencies that the backend has told this device of, by their id. */
  device_alerts: persons(alertsP, {}),
  dismiss_extension_notification: devices(booleanP),
  dismiss_native_notification: devices(booleanP),
  /** The ids of the expanded groups. Null stands for the rooms without a group. */
  expanded_room_groups: persons(tolerantListP(nullableP(textP)), []),
  fake_room_connection: devices(booleanP, false),
  features_seen: devices(tolerantListP(stringP), []),
  force_extended_desktop: devices(booleanP),
  force_layout: devices(oneOfP(['mobile', 'desktop'])),
  force_webrtc_codec: devices(oneOfP(WebrtcCodecs)),
  ignore_extension_origin: devices(booleanP, false),
  last_announcements_tab: devices(oneOfP(['text', 'video']), 'text'),
  last_app_version: devices(stringP),
  last_os_shutdown_time: devices(numberP),
  last_toolbar_config: devices(objectP({ expandedHorizontally: booleanP, expandedVertically: booleanP })),
  locale: persons(stringP),
  locale_override: devices(stringP),
  messages: persons(tolerantListP(messageP)),
  onboarding_version: devices(numberP),
  open_at_login: devices(booleanP, true),
  play_content_onboarding_version: devices(numberP),
  play_content_show_grid_view: devices(booleanP, true),
  portrait_extended_desktop: devices(booleanP),
  preferred_camera_device_id: devices(stringP),
  /** A token of the box. With this token, the user enters the room again without typing the room's code. */
  room_code_token_info: persons(objectP({ room_id: textP, token: stringP })),
  room_group_id: persons(nullableP(textP)),
  /**
   * The users who can be signed in on this device without a password. A sign-out doesn't delete them, because they are
   * for everybody who uses the device.
   */
  saved_users: secret(
    devices(tolerantListP(needsP<SavedUser>({ authToken: stringP, backend: stringP, email: stringP })), []),
  ),
  /**
   * When the user signs out, the client adds these parameters to the address of the page that also signs them out at
   * their identity provider.
   */
  sessionParams: persons(plainRecordP),
  show_hidden_nudges: devices(booleanP, false),
  show_secret_settings: devices(booleanP, false),
  show_stop_all_for_whiteboard_applet: devices(booleanP, false),
  switch_audio_output: devices(booleanP, true),
  timer_position: devices(oneOfP(TimerPosition), 'top_left'),
  toolbar_after_sharing: persons(booleanP, true),
  use_ultimate_whiteboard: devices(booleanP, false),
  webrtc_native_log_dir: devices(stringP),
};

export type Settings = ValuesOf<typeof SETTINGS>;

export interface CachedBoxSetup {
  audit: BoxSetupAudit;
  profile: BoxSetupProfile;
  /** The Wi-Fi network that this device used before the set-up. The client asks the user to return to it. */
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
  /** The user who has added this film or picture to the client's cache. Other users neither reuse nor delete it. */
  userId?: string;
}

interface RoomJoinCount {
  _version: 1;
  count: number;
  dismissed_room_ids: string[];
  room_id: string | null;
}

/** A user who can be signed in without a password. */
export interface SavedUser {
  authToken: string;
  backend: string;
  email: string;
  label: string;
  organisationId: string;
}
