import type Room from '../../../models/room.ts';

/** What is chosen in the computer's list; a range runs from the room that was clicked first to the last one. */
export type Selection =
  | { type: 'none' }
  | { type: 'single'; selected: Room }
  | { type: 'range'; anchor: Room; endpoint: Room; collection: Room[] };

export const NOTHING: Selection = { type: 'none' };

/** A room outside the groups stands alone, unless the organisation has none. */
export function roomIsCombinable(room: Room, hasRoomGroups: boolean) {
  if (room.isInactiveOrUnsupported || room.isRoomCombination || room.containerised) return false;
  return Boolean(room.room_group_id) || !hasRoomGroups;
}

export function roomsAreCombinable(a: Room, b: Room) {
  return a !== b && (a.room_group_id ?? null) === (b.room_group_id ?? null);
}

/**
 * The rooms of a range in the order of their list, whichever end was clicked first. A list can hold rooms of several
 * groups, and only those of the anchor's group can become one room with it.
 */
export function roomsOf(selection: Selection) {
  if (selection.type !== 'range') return [];
  const { anchor, collection, endpoint } = selection;
  const [from = 0, to = 0] = [collection.indexOf(anchor), collection.indexOf(endpoint)].sort((a, b) => a - b);
  if (from < 0) return [];
  return collection.slice(from, to + 1).filter((room) => room === anchor || roomsAreCombinable(anchor, room));
}
