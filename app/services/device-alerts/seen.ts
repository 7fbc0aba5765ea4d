import { LONGEST_TEXT } from '../emergency/records.ts';
import type { EmergencySyncPayload } from '../sync/messages.ts';

/** An emergency that the backend has told this device of. */
export interface SeenDeviceAlert {
  /** When its user confirmed it, by this device's clock. */
  acknowledged_at: string | null;
  /** What the backend said of it last. */
  message: EmergencySyncPayload;
  received_at: string;
  /** The backend's list of running emergencies lacks it. */
  unlisted?: boolean;
}

/** All of them, by the emergency's id. */
export type SeenAlerts = ReadonlyMap<string, SeenDeviceAlert>;

export const isLive = ({ message, unlisted }: SeenDeviceAlert) => !message.is_cancelled && !unlisted;

const createdAt = ({ message }: SeenDeviceAlert) => Date.parse(message.created_at) || 0;

/** The alert that holds the screen: the newest live one. Of two from the same moment, the one that has it keeps it. */
export function activeAlert(seen: SeenAlerts, activeId?: string | null): SeenDeviceAlert | null {
  const current = seen.get(activeId ?? '');
  const live = [...(current ? [current] : []), ...seen.values()].filter(isLive);
  return live.reduce<SeenDeviceAlert | null>(
    (newest, alert) => (newest && createdAt(alert) <= createdAt(newest) ? newest : alert),
    null,
  );
}

/** The end of an alert can overtake the alert itself, and old news can come twice. */
export function comesTooLate(seen: SeenAlerts, { id, is_cancelled }: EmergencySyncPayload) {
  const known = seen.get(id);
  return known !== undefined && !isLive(known) && !is_cancelled;
}

export function afterPush(seen: SeenAlerts, payload: EmergencySyncPayload, now: string): SeenAlerts {
  const known = comesTooLate(seen, payload) ? undefined : seen.get(payload.id);
  // Boxes obey whoever has the token. Nobody needs it here.
  const message = { ...payload, authentication_token: '', message: payload.message.slice(0, LONGEST_TEXT) };
  return new Map(seen).set(payload.id, { acknowledged_at: null, received_at: now, ...known, message });
}

/** A list of the running emergencies says nothing of alerts that were heard of after it was asked for. */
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
