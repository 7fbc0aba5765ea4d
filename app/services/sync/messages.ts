import {
  booleanP,
  composeP,
  defaultP,
  numberP,
  objectP,
  orP,
  stringP,
  type Validated,
} from '../../lib/validation/index.ts';
import { accept } from '../../lib/validation/validator.ts';

const wordsP = defaultP('', stringP);
const idP = composeP(orP(stringP, numberP), (id) => accept(String(id)));

/**
 * Accepts every alert that has an id, however odd its other fields are: users must see it all the same. Without an id,
 * nobody could end it.
 */
export const emergencyP = objectP({
  allow_location_access: defaultP(false, booleanP),
  authentication_token: wordsP,
  category: wordsP,
  client_message: wordsP,
  created_at: wordsP,
  emergency_type_id: defaultP('', idP),
  id: idP,
  is_cancelled: defaultP(false, booleanP),
  is_device_alert: defaultP(true, booleanP),
  is_display_alert: defaultP(true, booleanP),
  message: wordsP,
  room_group_id: defaultP(null, idP),
  splash_url: wordsP,
  user_id: defaultP(null, idP),
});

export type EmergencySyncPayload = Validated<typeof emergencyP>;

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
};
