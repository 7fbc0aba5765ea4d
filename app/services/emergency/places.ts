import type { SeenAlerts, SeenDeviceAlert } from '../device-alerts/seen.ts';
import type { Emergency, EmergencyLocation } from './records.ts';

interface Situation {
  emergencies: Emergency[];
  seen: SeenAlerts;
  activeAlert: SeenDeviceAlert | null;
}

/**
 * Tells whether an emergency interrupts the lesson in a room. An emergency of the room's location can let the lesson go
 * on if it isn't shown on displays.
 */
export function concernsRoom(room_group_id: string | null | undefined, { emergencies, seen, activeAlert }: Situation) {
  if (emergencies.some((emergency) => !emergency.room_group_id)) return true;
  if (!room_group_id) return false;
  const leavesRoomsInUse = ({ id, is_display_alert }: Emergency) =>
    !is_display_alert && Boolean(seen.get(id)?.message.allow_location_access);
  if (emergencies.some((emergency) => emergency.room_group_id === room_group_id && !leavesRoomsInUse(emergency))) {
    return true;
  }
  const alert = activeAlert?.message;
  return alert?.room_group_id === room_group_id && !alert.allow_location_access;
}

/**
 * Returns the running emergencies that the client must end before it raises a new one at `place`. The emergency that
 * the displays in the user's room show is always among them.
 */
export function conflictsAt(place: EmergencyLocation, emergencies: Emergency[], onDisplays: Emergency | null) {
  const conflicts = emergencies.filter(({ room_group_id }) => {
    if (place.type === 'room') return !place.hasLocation;
    return place.type === 'organisation' || !room_group_id || room_group_id === place.id;
  });
  if (!onDisplays || conflicts.some(({ id }) => id === onDisplays.id)) return conflicts;
  return [onDisplays, ...conflicts];
}
