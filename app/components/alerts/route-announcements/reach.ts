import type RoomGroup from '../../../models/room-group.ts';
import type Room from '../../../models/room.ts';
import type { Destinations as Addressees } from '../../../services/cloud/operations/alerts.ts';
import type { Emergency } from '../../../services/emergency/records.ts';
import { roomsOf } from './destinations.ts';
import type Destinations from './destinations.ts';

const ids = (records: { id: string | null }[]) => records.map(({ id }) => id ?? '');

/** A combined room stands for several rooms, which `room_ids` lists. For a single room, that list may be empty. */
const roomIds = (rooms: Room[]) => rooms.flatMap(({ id, room_ids }) => (room_ids?.length ? room_ids : (id ?? [])));

/** Counts the screens that will show a text. For an announcement group, each box counts as one screen. */
export function countDisplays({ announcementGroup, roomGroups, rooms }: Destinations, allRooms: Room[]) {
  if (announcementGroup) return announcementGroup.boxes?.length ?? 0;
  const reached = [...rooms, ...roomGroups.flatMap((group) => roomsOf('text', group, allRooms))];
  return reached.reduce((sum, room) => sum + room.screenCount, 0);
}

export function addresseesOf({ announcementGroup, roomGroups, rooms }: Destinations): Addressees {
  if (announcementGroup) return { broadcast_group_id: announcementGroup.id ?? '' };
  return { room_group_ids: ids(roomGroups), room_ids: roomIds(rooms) };
}

/** Returns the places that an emergency reaches. An emergency without a room group reaches the whole organisation. */
export function addresseesOfEmergency({ room_group_id }: Emergency, groups: RoomGroup[], rooms: Room[]): Addressees {
  if (room_group_id) return { room_group_ids: [room_group_id], room_ids: [] };
  return {
    room_group_ids: ids(groups.filter(({ parent_id }) => !parent_id)),
    room_ids: roomIds(rooms.filter((room) => !room.room_group_id)),
  };
}
