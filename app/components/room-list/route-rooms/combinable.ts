import type Room from '../../../models/room.ts';

/**
 * The selection in the list on computers. A range goes from the room that was clicked first to the room that was
 * clicked last.
 */
export type Selection =
  | { type: 'none' }
  | { type: 'single'; selected: Room }
  | { type: 'range'; anchor: Room; endpoint: Room; collection: Room[] };

export const NOTHING: Selection = { type: 'none' };

/**
 * Tells whether a room can be combined with others. Rooms without a group can't, unless the organisation has no groups.
 */
export function roomIsCombinable(room: Room, hasRoomGroups: boolean) {
  if (room.isInactiveOrUnsupported || room.isRoomCombination || room.containerised) return false;
  return Boolean(room.room_group_id) || !hasRoomGroups;
}

export function roomsAreCombinable(a: Room, b: Room) {
  return a !== b && (a.room_group_id ?? null) === (b.room_group_id ?? null);
}

/**
 * Returns the rooms of a range in the order of their list, whichever end was clicked first. A list can hold rooms of
 * several groups, but only rooms in the anchor's group can be combined with the anchor.
 */
export function roomsOf(selection: Selection) {
  if (selection.type !== 'range') return [];
  const { anchor, collection, endpoint } = selection;
  const [from = 0, to = 0] = [collection.indexOf(anchor), collection.indexOf(endpoint)].sort((a, b) => a - b);
  if (from < 0) return [];
  return collection.slice(from, to + 1).filter((room) => room === anchor || roomsAreCombinable(anchor, room));
}
