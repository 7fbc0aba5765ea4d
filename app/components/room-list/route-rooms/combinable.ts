import type Room from '../../../models/room.ts';

/**
 * What the user has selected in the list of rooms: nothing, one room, or a range. A range reaches from the room that
 * was selected before (`anchor`) to the one that the user then clicked with Shift (`endpoint`), and includes both.
 */
export type Selection =
  | { type: 'none' }
  | { type: 'single'; selected: Room }
  | { type: 'range'; anchor: Room; endpoint: Room; collection: Room[] };

export const NOTHING: Selection = { type: 'none' };

/**
 * Tells whether a room can be combined with others. Some kinds of rooms can't, such as inactive ones. If the
 * organisation has groups of rooms, neither can a room without a group.
 */
export function roomIsCombinable(room: Room, hasRoomGroups: boolean) {
  if (room.isInactiveOrUnsupported || room.isRoomCombination || room.containerised) return false;
  return Boolean(room.room_group_id) || !hasRoomGroups;
}

export function roomsAreCombinable(a: Room, b: Room) {
  return a !== b && (a.room_group_id ?? null) === (b.room_group_id ?? null);
}

/**
 * Returns the rooms of a range in the order of the list, whichever end was clicked first. The range may cross rooms of
 * other groups: they are left out, because only rooms of the same group can be combined.
 */
export function roomsOf(selection: Selection) {
  if (selection.type !== 'range') return [];
  const { anchor, collection, endpoint } = selection;
  const [from = 0, to = 0] = [collection.indexOf(anchor), collection.indexOf(endpoint)].sort((a, b) => a - b);
  if (from < 0) return [];
  return collection.slice(from, to + 1).filter((room) => room === anchor || roomsAreCombinable(anchor, room));
}
