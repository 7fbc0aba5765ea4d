import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import type { SeenAlerts } from '../device-alerts/seen.ts';

/** A kind of emergency that users can raise. */
export interface EmergencyType {
  id: string;
  name: string;
  deliver_to_devices: boolean;
  deliver_to_displays: boolean;
  splash_url: string | null;
}

/** A text that was sent to the displays of an emergency. */
export interface EmergencyMessage {
  is_active: boolean;
  message: string;
  start_date: string;
  /** The time of day at which this text about an emergency was sent to the displays, in seconds since midnight. */
  start_time: number;
  user_name: string | null;
}

export interface Emergency {
  id: string;
  /** The time at which the user of this device acknowledged the alert. */
  acknowledged_at: string | null;
  category: string;
  client_message: string;
  created_at: string;
  emergency_type_id: string;
  is_cancelled: boolean;
  is_device_alert: boolean;
  is_display_alert: boolean;
  message: string;
  notifications: EmergencyMessage[];
  /** The location (a group of rooms) that the emergency concerns. Without one, it concerns the whole organisation. */
  room_group_id: string | null;
  splash_url: string | null;
  /** The user who has raised the emergency, and may end it. */
  user_id: string | null;
}

/** The place for which a user raises an emergency. */
export type EmergencyLocation =
  | { type: 'organisation' }
  | { type: 'location'; id: string; name: string }
  | { type: 'room'; id: string; hasLocation: boolean };

/** Longer texts are cut, because an extremely long text would freeze the page. */
export const LONGEST_TEXT = 1000;

const text = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : '');
const textOrNull = (value: unknown) => text(value) || null;
const words = (value: unknown) => text(value).slice(0, LONGEST_TEXT);
const records = (list: unknown) => (Array.isArray(list) ? list.filter(isPlainRecord) : []);
/** Skips records without an id, because the client needs the id for its requests about them. */
const withId = (list: unknown) => records(list).filter(({ id }) => text(id));

const readMessage = (raw: Record<string, unknown>): EmergencyMessage => ({
  is_active: Boolean(raw.is_active),
  message: words(raw.message),
  start_date: text(raw.start_date),
  start_time: Number.parseInt(text(raw.start_time), 10) || 0,
  user_name: textOrNull(raw.user_name),
});

/** Accepts odd fields, because one wrong field must not hide an emergency from the user. */
export const readEmergency = (raw: Record<string, unknown>): Emergency => ({
  id: text(raw.id),
  acknowledged_at: textOrNull(raw.acknowledged_at),
  category: words(raw.category),
  client_message: words(raw.client_message),
  created_at: text(raw.created_at),
  emergency_type_id: text(raw.emergency_type_id),
  is_cancelled: Boolean(raw.is_cancelled),
  is_device_alert: Boolean(raw.is_device_alert),
  is_display_alert: Boolean(raw.is_display_alert),
  message: words(raw.message),
  notifications: records(raw.notifications).map(readMessage),
  room_group_id: textOrNull(raw.room_group_id),
  splash_url: textOrNull(raw.splash_url),
  user_id: textOrNull(raw.user_id),
});

export const readTypes = (list: unknown): EmergencyType[] =>
  withId(list).map((raw) => ({
    id: text(raw.id),
    name: words(raw.name),
    deliver_to_devices: Boolean(raw.deliver_to_devices),
    deliver_to_displays: Boolean(raw.deliver_to_displays),
    splash_url: textOrNull(raw.splash_url),
  }));

/**
 * Reads the backend's list of emergencies. An emergency's type says whether it goes to devices and displays. The time
 * of the acknowledgement comes from this device's own records.
 */
export function readEmergencies(list: unknown, types: EmergencyType[], seen: SeenAlerts): Emergency[] {
  return withId(list).map((raw) => {
    const emergency = readEmergency(raw);
    const type = types.find(({ id }) => id === emergency.emergency_type_id);
    return {
      ...emergency,
      acknowledged_at: seen.get(emergency.id)?.acknowledged_at ?? null,
      is_device_alert: type?.deliver_to_devices ?? false,
      is_display_alert: type?.deliver_to_displays ?? false,
    };
  });
}
