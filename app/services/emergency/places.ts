import type { SeenAlerts, SeenDeviceAlert } from '../device-alerts/seen.ts';
import type { Emergency, EmergencyLocation } from './records.ts';

interface Situation {
  emergencies: Emergency[];
  seen: SeenAlerts;
  activeAlert: SeenDeviceAlert | null;
}

/**
 * Whether the lesson in a room has to make way. An alert may leave its rooms in use for the people there,
 * unless the displays show it too.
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

/** What has to end before an emergency can be raised at a place. What the room's displays show comes first. */
export function conflictsAt(place: EmergencyLocation, emergencies: Emergency[], onDisplays: Emergency | null) {
  const conflicts = emergencies.filter(({ room_group_id }) => {
    if (place.type === 'room') return !place.hasLocation;
    return place.type === 'organisation' || !room_group_id || room_group_id === place.id;
  });
  if (!onDisplays || conflicts.some(({ id }) => id === onDisplays.id)) return conflicts;
  return [onDisplays, ...conflicts];
}
