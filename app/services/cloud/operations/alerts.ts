import type CloudClient from '../client.ts';
import type { EmergencyBox } from '../../socket/subjects/direct.ts';
import { path, type ApiRequest } from '../request.ts';

type Entry = Record<string, unknown> & { id: string };
export type Destinations = { broadcast_group_id: string } | { room_group_ids: string[]; room_ids: string[] };

/** The backend's answer to whoever raises or ends an emergency. With the token, boxes take the news from anybody. */
export interface RaisedEmergency {
  id: string;
  authentication_token: string;
  box_list: EmergencyBox[];
  is_display_alert: boolean;
}

const alertReport =
  (report: string) =>
  ({ currentUser, storage }: CloudClient, emergency_id: string, time: string): ApiRequest => ({
    method: 'POST',
    path: `device_alerts/${report}`,
    kind: 'json',
    // After a reload an alert can be acknowledged before this client has registered again.
    data: { client_id: currentUser.clientId ?? storage.get('cached_client_id'), emergency_id, time },
  });

/** Emergencies, device alerts and announcements. */
export const alerts = {
  getEmergencyTypes: (): ApiRequest<{ emergency_types: Entry[] }> => ({
    method: 'GET',
    path: 'emergency_types',
    kind: 'json',
  }),
  getEmergencies: (): ApiRequest<{ emergencies: Entry[] }> => ({ method: 'GET', path: 'emergencies', kind: 'json' }),
  createEmergency: (
    _cloud: CloudClient,
    emergency_type_id: string,
    room_group_id?: string,
    room_id?: string,
  ): ApiRequest<{ emergency: RaisedEmergency }> => ({
    method: 'POST',
    path: 'emergencies',
    kind: 'json',
    data: { emergency_type_id, room_group_id, room_id },
  }),
  cancelEmergency: (_cloud: CloudClient, id: string): ApiRequest<{ emergency: RaisedEmergency }> => ({
    method: 'POST',
    path: path`emergencies/${id}/cancel`,
    kind: 'json',
    data: { emergency_id: id },
  }),
  cancelEmergencyNotifications: (_cloud: CloudClient, id: string): ApiRequest => ({
    method: 'POST',
    path: path`emergencies/${id}/cancel_notifications`,
    kind: 'json',
  }),
  sendAcknowledgement: alertReport('acknowledge'),
  sendReceipt: alertReport('received'),
  createTextNotification: (
    _cloud: CloudClient,
    destinations: Destinations,
    duration: number,
    emergency_id: string | null,
    message: string,
  ): ApiRequest<{ notification_group_id: string }> => ({
    method: 'POST',
    path: 'notification_groups',
    kind: 'json',
    data: { destinations, duration, emergency_id, message },
  }),
  cancelTextNotification: (_cloud: CloudClient, id: string): ApiRequest => ({
    method: 'POST',
    path: path`notification_groups/${id}/stop`,
  }),
  createLiveBroadcast: (
    _cloud: CloudClient,
    live_broadcast_group_id: string,
    session_id: string,
    timeout = 15_000,
  ): ApiRequest<{ live_broadcast: { id: string } }> => ({
    method: 'POST',
    path: 'live_broadcasts',
    kind: 'json',
    data: { live_broadcast_group_id, session_id },
    timeout,
  }),
  stopLiveBroadcast: (_cloud: CloudClient, id: string): ApiRequest => ({
    method: 'POST',
    path: path`live_broadcasts/${id}/stop`,
    kind: 'json',
    data: {},
  }),
};
