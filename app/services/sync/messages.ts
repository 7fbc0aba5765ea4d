import {
  booleanP,
  composeP,
  defaultP,
  nullableP,
  numberP,
  objectP,
  optionalP,
  orP,
  stringP,
  type Validated,
} from '../../lib/validation/index.ts';
import { accept } from '../../lib/validation/validator.ts';

// Accept an alert without a picture or a text: users must see it all the same.
const wordsP = defaultP('', stringP);
const idP = composeP(orP(stringP, numberP), (id) => accept(String(id)));

export const emergencyP = objectP({
  allow_location_access: optionalP(booleanP),
  authentication_token: stringP,
  category: wordsP,
  client_message: wordsP,
  created_at: stringP,
  emergency_type_id: idP,
  id: idP,
  is_cancelled: booleanP,
  is_device_alert: booleanP,
  is_display_alert: booleanP,
  message: wordsP,
  room_group_id: nullableP(idP),
  splash_url: wordsP,
  user_id: nullableP(idP),
});

export type EmergencySyncPayload = Validated<typeof emergencyP> & { allow_location_access: boolean };

/** The types of messages that only say what has changed, and the event that each raises. */
export const SYNC_EVENTS = new Map([
  ['sync:announcement-groups', 'sync_announcement_groups'],
  ['sync:emergencies', 'sync_active_emergencies'],
  ['sync:emergency-types', 'sync_emergency_types'],
  ['sync:messages', 'sync_messages'],
  ['sync:organisations', 'sync_organisations'],
  ['sync:room-groups', 'sync_room_groups'],
  ['sync:rooms', 'sync_rooms'],
  ['sync:user', 'sync_user'],
  ['sync:video-announcement-groups', 'sync_video_announcement_groups'],
  ['sync:video-playlists', 'sync_video_playlists'],
] as const);

type ChangeEvent = typeof SYNC_EVENTS extends Map<string, infer Event> ? Event & string : never;

export type SyncEvents = { [Event in ChangeEvent]: [] } & {
  sync_emergency: [emergency: EmergencySyncPayload];
  /**
   * Raised when the connection is lost or can't be opened. From then on, the client may miss changes that the backend
   * reports.
   */
  sync_lost: [];
};
