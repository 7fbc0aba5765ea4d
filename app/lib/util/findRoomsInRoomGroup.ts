interface GroupLike {
  id: string;
  descendant_ids: string[];
}

interface RoomLike {
  room_group_id?: string | null;
}

/** Finds the rooms of a group and of all groups below it. */
export function findRoomsInRoomGroup<Room extends RoomLike>(
  group: GroupLike,
  rooms: Room[],
  leaveOut: (room: Room) => boolean,
) {
  const possibleLeafIds = [group.id, ...group.descendant_ids];
  const ids = new Set(possibleLeafIds);
  const roomsInRoomGroup = rooms.filter(
    (room) => !leaveOut(room) && Boolean(room.room_group_id) && ids.has(room.room_group_id ?? ''),
  );
  return { possibleLeafIds, roomsInRoomGroup };
}
