/*
 * Lets authorised users raise emergencies, and tells clients about them. Raising works out the
 * rooms concerned, stores a record and announces it; ending only flags the record and announces it
 * again. Records are never removed, so lookups for an organisation go through a filter that hides
 * the cancelled ones. Clients that connect later get the alerts they haven't acknowledged, which
 * is why acknowledgements are kept on the record itself.
 */
import { randomUUID } from 'node:crypto';
import { badge, found, Refusal } from '../reply.ts';
import type { State } from '../state.ts';
import type { Call, Subject } from '../subject.ts';

interface EmergencyType {
  id: string;
  name: string;
  deliver_to_devices: boolean;
  deliver_to_displays: boolean;
  splash_url: string;
}

/** A text announcement that belongs to an emergency. */
interface Notification {
  is_active: boolean;
  message: string;
  start_date: string;
  start_time: number;
  user_name: string | null;
}

interface Emergency {
  id: string;
  organisation_id: string;
  emergency_type_id: string;
  category: string;
  message: string;
  client_message: string;
  created_at: string;
  is_cancelled: boolean;
  /** The group to which the emergency's rooms belong. Null when the emergency is for the whole organisation. */
  room_group_id: string | null;
  splash_url: string;
  user_id: string;
  /**
   * The boxes of the rooms concerned, copied when the emergency is raised. Rooms that are added
   * later don't join it.
   */
  box_list: { id: unknown; ip_address: string; wildcard_hostname: unknown }[];
  notifications: Notification[];
  authentication_token: string;
  /**
   * Copied from the emergency's type when it is raised. Only emergencies with this flag are pushed
   * as alerts, both when announced and when a client connects.
   */
  is_device_alert: boolean;
  is_display_alert: boolean;
  /** The ids of the clients whose users have acknowledged the emergency. */
  acknowledged_by: string[];
}

declare module '../state.ts' {
  interface Data {
    emergencies: Emergency[];
    emergency_types: EmergencyType[];
  }
}

const emergencyType = (id: string, name: string, deliver_to_displays = true): EmergencyType => ({
  id,
  name,
  deliver_to_devices: true,
  deliver_to_displays,
  splash_url: `/pictures/${name.toLowerCase()}.svg`,
});

/** The emergencies of an organisation that haven't ended. */
const emergenciesOf = ({ data }: State, organisation?: string) =>
  data.emergencies.filter(({ is_cancelled, organisation_id }) => !is_cancelled && organisation_id === organisation);

/**
 * Finds only emergencies of the caller's organisation that are still running, so a cancelled one
 * can't be cancelled again.
 */
const emergencyOf = ({ organisation, params, state }: Call) =>
  found(emergenciesOf(state, organisation).find(({ id }) => id === params.id));

/**
 * Leaves out the fields that the pushed alert shouldn't carry. The rest is passed on as it is, so
 * a field added to `Emergency` reaches the clients unless it is also taken out here.
 */
const alertOf = (emergency: Emergency) => {
  const { acknowledged_by: _, box_list: __, notifications: ___, organisation_id: ____, ...alert } = emergency;
  return alert;
};

/**
 * Sends the emergency to the organisation's clients, if they show it to their users. Then tells them to load their list
 * of emergencies again.
 */
function announce({ push }: Call, emergency: Emergency) {
  if (emergency.is_device_alert) push('emergencies', alertOf(emergency));
  push('sync:emergencies');
  return { emergency };
}

function end(call: Call) {
  const emergency = emergencyOf(call);
  if (emergency.user_id !== call.party?.id) throw new Refusal(403, { errors: { base: ['Somebody else raised it.'] } });
  // This must come before the announcement, because the pushed alert carries the flag and the list
  // that clients load again is filtered by it.
  emergency.is_cancelled = true;
  return announce(call, emergency);
}

function raise(call: Call) {
  const { state, body, party, base } = call;
  if (party?.kind !== 'user' || !party.account.user.is_emergency_authorised) {
    throw new Refusal(403, { errors: { base: ['You may not raise an emergency.'] } });
  }
  // Ids in the request may be numbers, while the stored ids are strings, hence the conversion
  // before comparing.
  const type = found(state.data.emergency_types.find(({ id }) => id === String(body.emergency_type_id)));
  const room = state.data.rooms.find(({ id }) => id === String(body.room_id));
  // A group in the request wins over the group of the room. With neither, the group is null and
  // the emergency is for the whole organisation.
  const group = body.room_group_id ? String(body.room_group_id) : (room?.room_group_id ?? null);
  // A group also covers the groups below it. If the emergency is for group 5, a room in group 7 is
  // covered when 5 is among the `ancestor_ids` of 7. Without a group, all rooms are covered.
  const covers = (id: string | null) =>
    !group || id === group || state.data.room_groups.some((one) => one.id === id && one.ancestor_ids.includes(group));
  // A room that was found narrows the emergency to that room alone, even though its group is still
  // recorded. A room of another organisation leaves the list empty, which is refused below.
  const rooms = state.data.rooms.filter(
    (one) => one.organisation_id === party.account.organisation_id && (room ? one === room : covers(one.room_group_id)),
  );
  if (rooms.length === 0) throw new Refusal(422, { errors: { room_group_id: ['has no rooms'] } });
  const emergency: Emergency = {
    id: state.nextId(),
    organisation_id: party.account.organisation_id,
    emergency_type_id: type.id,
    category: type.name.toLowerCase(),
    message: `${type.name}. Follow the instructions of the staff.`,
    client_message: `${type.name}. Follow the instructions of the staff.`,
    created_at: new Date().toISOString(),
    is_cancelled: false,
    room_group_id: group,
    splash_url: base + type.splash_url,
    user_id: party.id,
    box_list: rooms.map(({ box_id, ip_address, wildcard_hostname }) => ({ id: box_id, ip_address, wildcard_hostname })),
    notifications: [],
    authentication_token: randomUUID(),
    is_device_alert: type.deliver_to_devices,
    is_display_alert: type.deliver_to_displays,
    acknowledged_by: [],
  };
  state.data.emergencies.push(emergency);
  return announce(call, emergency);
}

export default {
  seed: () => ({
    emergencies: [],
    emergency_types: [
      emergencyType('1', 'Lockdown'),
      emergencyType('2', 'Evacuation'),
      emergencyType('3', 'Medical', false),
    ],
  }),
  routes: {
    'GET emergency_types': ({ state, base }) => ({
      emergency_types: state.data.emergency_types.map((type) => ({ ...type, splash_url: base + type.splash_url })),
    }),
    'GET emergencies': ({ organisation, state }) => ({ emergencies: emergenciesOf(state, organisation) }),
    'POST emergencies': raise,
    'POST emergencies/:id/cancel': end,
    'POST emergencies/:id/cancel_notifications': (call) => {
      // Turns off the texts but leaves the emergency itself running.
      for (const notification of emergencyOf(call).notifications) notification.is_active = false;
    },
    'POST device_alerts/received': () => undefined,
    'POST device_alerts/acknowledge': ({ body, state }) => {
      // Searches the full list rather than the running emergencies, so an acknowledgement that
      // arrives after the end is still recorded.
      const emergency = found(state.data.emergencies.find(({ id }) => id === String(body.emergency_id)));
      // Kept as a string, because the check for a connecting client compares it with `client.id`.
      // A repeated id does no harm there.
      emergency.acknowledged_by.push(String(body.client_id));
    },
  },
  /** Repeats the alerts that the user of this device hasn't acknowledged yet. */
  onLink: (state, client, push) => {
    for (const emergency of emergenciesOf(state, client.organisation_id)) {
      if (emergency.is_device_alert && !emergency.acknowledged_by.includes(client.id)) {
        push('emergencies', alertOf(emergency));
      }
    }
  },
  rootRoutes: {
    'GET pictures/lockdown.svg': () => badge('L', '#c2263a'),
    'GET pictures/evacuation.svg': () => badge('E', '#b25000'),
    'GET pictures/medical.svg': () => badge('M', '#0b7a4b'),
  },
} satisfies Subject;
