import { LONGEST_TEXT } from '../emergency/records.ts';
import type { EmergencySyncPayload } from '../sync/messages.ts';

/** An emergency that the backend has reported to this device. */
export interface SeenDeviceAlert {
  /** The time at which the user acknowledged the emergency, by this device's clock. */
  acknowledged_at: string | null;
  /** The last message about this emergency that this device has received from the backend. */
  message: EmergencySyncPayload;
  received_at: string;
  /** Is true when the backend's list of running emergencies doesn't have this one. */
  unlisted?: boolean;
}

/** The emergencies that the backend has reported to this device, by their id. */
export type SeenAlerts = ReadonlyMap<string, SeenDeviceAlert>;

const isLive = ({ message, unlisted }: SeenDeviceAlert) => !message.is_cancelled && !unlisted;

const createdAt = ({ message }: SeenDeviceAlert) => Date.parse(message.created_at) || 0;

/** Returns a time that makes an alert the newest of those that this device knows. */
const afterAll = (seen: SeenAlerts) => new Date(1 + Math.max(0, ...[...seen.values()].map(createdAt))).toISOString();

/** Returns the newest alert that goes on. If two alerts are equally new, the one with `activeId` wins. */
export function activeAlert(seen: SeenAlerts, activeId?: string | null): SeenDeviceAlert | null {
  const current = seen.get(activeId ?? '');
  const live = [...(current ? [current] : []), ...seen.values()].filter(isLive);
  return live.reduce<SeenDeviceAlert | null>(
    (newest, alert) => (newest && createdAt(alert) <= createdAt(newest) ? newest : alert),
    null,
  );
}

/**
 * Whether a message says that an alert goes on, although this device knows its end. Messages can come in the wrong
 * order, or twice.
 */
export function comesTooLate(seen: SeenAlerts, { id, is_cancelled }: EmergencySyncPayload) {
  const known = seen.get(id);
  return known !== undefined && !isLive(known) && !is_cancelled;
}

export function afterPush(seen: SeenAlerts, payload: EmergencySyncPayload, now: string): SeenAlerts {
  const known = comesTooLate(seen, payload) ? undefined : seen.get(payload.id);
  const message = {
    ...payload,
    // Don't store the alert's token: with it, anybody could report an emergency to the boxes.
    authentication_token: '',
    // Without a readable time, the alert counts as newer than those before it. This device's clock may be wrong.
    created_at: Date.parse(payload.created_at) ? payload.created_at : (known?.message.created_at ?? afterAll(seen)),
    // News about an alert may come without its text and its picture. Keep those that the user is reading.
    message: (payload.message.trim() || (known?.message.message ?? '')).slice(0, LONGEST_TEXT),
    splash_url: payload.splash_url.trim() || (known?.message.splash_url ?? ''),
  };
  return new Map(seen).set(payload.id, { acknowledged_at: null, received_at: now, ...known, message });
}

/**
 * Notes which alerts are missing from the backend's list of running emergencies. Skips alerts of which the backend has
 * sent news since the list was requested, because the list may be older.
 */
export function afterList(seen: SeenAlerts, running: Set<string>, whenAsked: SeenAlerts): SeenAlerts {
  const isNews = (id: string, { message }: SeenDeviceAlert) => whenAsked.get(id)?.message !== message;
  return new Map(
    [...seen].map(([id, alert]) => [id, isNews(id, alert) ? alert : { ...alert, unlisted: !running.has(id) }]),
  );
}

export function afterAcknowledgement(seen: SeenAlerts, id: string, now: string): SeenAlerts {
  const alert = seen.get(id);
  return alert ? new Map(seen).set(id, { ...alert, acknowledged_at: now }) : seen;
}
