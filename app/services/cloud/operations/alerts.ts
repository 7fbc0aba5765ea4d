import {
  anyRecordP,
  arrayP,
  booleanP,
  defaultP,
  fieldsP,
  objectP,
  stringP,
  textP,
  type Validated,
} from '../../../lib/validation/index.ts';
import { tolerantListP } from '../../../lib/validation/tolerant.ts';
import { path } from '../request.ts';
import type { Row } from './index.ts';

export type Destinations = { broadcast_group_id: string } | { room_group_ids: string[]; room_ids: string[] };

const boxP = fieldsP({
  id: textP,
  ip_address: defaultP(null, stringP),
  wildcard_hostname: defaultP(null, stringP),
});

/**
 * The backend's answer after it has raised or ended an emergency. Wrong fields get default values, because the request
 * must not seem to have failed.
 */
const raisedEmergencyP = fieldsP({
  id: defaultP('', textP),
  authentication_token: defaultP('', stringP),
  box_list: defaultP([], tolerantListP(boxP)),
  is_display_alert: defaultP(true, booleanP),
});
export type RaisedEmergency = Validated<typeof raisedEmergencyP>;

const alertReport = (report: string) =>
  (({ currentUser, storage }, emergency_id: string, time: string) => ({
    method: 'POST',
    path: `device_alerts/${report}`,
    kind: 'json',
    // After a reload, this client may not have registered with the backend again yet. Send the id of its last
    // registration then.
    data: { client_id: currentUser.clientId ?? storage.read('cached_client_id'), emergency_id, time },
  })) satisfies Row;

/** Requests about emergencies, device alerts and announcements. */
export const alerts = {
  getEmergencyTypes: () => ({
    method: 'GET',
    path: 'emergency_types',
    kind: 'json',
    reply: objectP({ emergency_types: tolerantListP(fieldsP({ id: textP })) }),
  }),
  /**
   * Fetches the backend's list of emergencies. One invalid record makes the whole list invalid: if only this record
   * were left out, its emergency would seem to have ended.
   */
  getEmergencies: () => ({
    method: 'GET',
    path: 'emergencies',
    kind: 'json',
    reply: objectP({ emergencies: arrayP(anyRecordP) }),
  }),
  createEmergency: (_cloud, emergency_type_id: string, room_group_id?: string, room_id?: string) => ({
    method: 'POST',
    path: 'emergencies',
    kind: 'json',
    data: { emergency_type_id, room_group_id, room_id },
    reply: objectP({ emergency: raisedEmergencyP }),
  }),
  cancelEmergency: (_cloud, id: string) => ({
    method: 'POST',
    path: path`emergencies/${id}/cancel`,
    kind: 'json',
    data: { emergency_id: id },
    reply: objectP({ emergency: raisedEmergencyP }),
  }),
  cancelEmergencyNotifications: (_cloud, id: string) => ({
    method: 'POST',
    path: path`emergencies/${id}/cancel_notifications`,
    kind: 'json',
  }),
  sendAcknowledgement: alertReport('acknowledge'),
  sendReceipt: alertReport('received'),
  createTextNotification: (
    _cloud,
    destinations: Destinations,
    duration: number,
    emergency_id: string | null,
    message: string,
  ) => ({
    method: 'POST',
    path: 'notification_groups',
    kind: 'json',
    data: { destinations, duration, emergency_id, message },
    reply: objectP({ notification_group_id: textP }),
  }),
  cancelTextNotification: (_cloud, id: string) => ({ method: 'POST', path: path`notification_groups/${id}/stop` }),
  createLiveBroadcast: (_cloud, live_broadcast_group_id: string, session_id: string, timeout = 15_000) => ({
    method: 'POST',
    path: 'live_broadcasts',
    kind: 'json',
    data: { live_broadcast_group_id, session_id },
    reply: objectP({ live_broadcast: objectP({ id: textP }) }),
    timeout,
  }),
  stopLiveBroadcast: (_cloud, id: string) => ({
    method: 'POST',
    path: path`live_broadcasts/${id}/stop`,
    kind: 'json',
    data: {},
  }),
} satisfies Record<string, Row>;
