/*
 * Serves rooms and their groups, keeps each user's favourites and default room, and joins several
 * rooms into a combined one. Handlers that take a room's id under routes find it through
 * visibleRooms, so a room of another organisation counts as missing, and so does any room but
 * their own for guests. Favourites and defaults live in the account and are merged into a copy of
 * the room by asSeenBy. Combining and deleting change the shared list and then push sync:rooms, so
 * that clients can learn of it.
 */
import { Refusal, found, paged } from '../../reply.ts';
import type { Call, Subject } from '../../subject.ts';
import { manyRooms, roomGroups, rooms } from './seeds.ts';

/**
 * The ancestor ids run from the root down to the direct parent. The descendants cover all levels
 * below, not just the children.
 */
export interface RoomGroup {
  id: string;
  organisation_id: string;
  name: string;
  parent_id: string | null;
  root_id: string;
  ancestor_ids: string[];
  descendant_ids: string[];
  has_children: boolean;
  has_rooms: boolean;
}

/**
 * In the seeds, an ordinary room has the type null and lists just its own id in room_ids. A
 * combined room lists its members there.
 */
export interface Room {
  id: string;
  organisation_id: string;
  name: string;
  short: string;
  room_group_id: string | null;
  ip_address: string;
  is_online: boolean;
  type: string | null;
  room_ids: string[];
  screens: { room_position: number; screen_name: string; supports_vp9: boolean }[];
  [detail: string]: unknown;
}

declare module '../../state.ts' {
  interface Data {
    room_groups: RoomGroup[];
    rooms: Room[];
  }
}

/** Each user has their own favourites and default room. */
function asSeenBy(room: Room, { party }: Call) {
  // Without an account, both favourite and default come out as false.
  const account = party?.kind === 'user' ? party.account : undefined;
  return {
    ...room,
    favourite: account?.favourites.has(room.id) ?? false,
    default: account?.user.default_room_id === room.id,
  };
}

function visibleRooms(call: Call) {
  const { organisation } = call;
  // Null means no limit. A guest's room must also belong to the call's organisation to be visible.
  const guestRoom = call.party?.kind === 'guest' ? call.party.guest.room_id : null;
  return call.state.data.rooms.filter(
    ({ id, organisation_id }) => organisation_id === organisation && (guestRoom === null || guestRoom === id),
  );
}

const roomOf = (call: Call) => found(visibleRooms(call).find(({ id }) => id === call.params.id));

/** The boxes of combined rooms restart before the new room has an address. */
const ADDRESS_AFTER_MS = 1500;

/**
 * Creates a room from the details of its first member. It appears at once without an address and
 * gets that member's address after the delay, so clients are told twice.
 */
function combine(call: Call) {
  const { state, body, push } = call;
  const { name, room_ids } = body.room_combination ?? {};
  if (!Array.isArray(room_ids) || room_ids.length < 2) {
    throw new Refusal(422, { errors: { room_ids: ['need at least two rooms'] } });
  }
  // Members come in the order of the state's list, not of room_ids: for ['7', '1'], room 1 is
  // first and lends its details. Ids that match no room drop out.
  const members = state.data.rooms.filter(({ id }) => room_ids.includes(id));
  const id = state.nextId();
  // Positions are numbered anew across all members. The Lecture Theatre with Front and Gallery
  // plus Room 12 with Display gives 1, 2 and 3.
  const screens = members
    .flatMap((room) => room.screens)
    .map((screen, index) => ({ ...screen, room_position: index + 1 }));
  const first = found(members[0]);
  const room = { ...first, id, short: id, name, type: 'room_combination', room_ids, screens, ip_address: '' };
  state.data.rooms.push(room);
  push('sync:rooms');
  // Writes into the same object that is in the list, so the second push finds the address there.
  // If the room has been deleted by then, the change touches an object outside the list. The unref
  // keeps a waiting timer from holding the process open.
  setTimeout(() => {
    Object.assign(room, { ip_address: first.ip_address });
    push('sync:rooms');
  }, ADDRESS_AFTER_MS).unref();
  return { room_combination: { id, name, room_ids } };
}

/**
 * Turns a small change of the account into a handler. The room is looked up before the change
 * runs, so an id that the user can't see leaves the account as it was.
 */
const changeAccount =
  (change: (account: { favourites: Set<string>; user: any }, id: string) => void) => (call: Call) => {
    if (call.party?.kind !== 'user') throw new Refusal(403, { error: 'Guests keep no rooms.' });
    change(call.party.account, roomOf(call).id);
  };

export default {
  // A count of rooms selects the generated data, and groups matters only then. Without a count, or
  // with 0, the small set is used.
  seed: ({ groups = 1000, rooms: count }) =>
    count ? manyRooms(count, groups) : { room_groups: roomGroups(), rooms: rooms() },
  openRoutes: {
    'GET rooms/lookup/:short': ({ state, params }) => {
      // Searches all organisations, since the reply is what names the organisation for a short
      // code.
      const room = found(state.data.rooms.find(({ short }) => short === params.short));
      return { organisation_id: room.organisation_id, room_id: room.id };
    },
  },
  routes: {
    'GET rooms': (call) => ({ rooms: paged(visibleRooms(call), call.query).items.map((room) => asSeenBy(room, call)) }),
    'GET rooms/assignable': (call) => {
      // Without this parameter, rooms of all groups are listed. Combined rooms are left out either
      // way.
      const group = call.query.get('room_group_id');
      return {
        rooms: visibleRooms(call)
          .filter(({ room_group_id, type }) => type !== 'room_combination' && (!group || room_group_id === group))
          .map(({ id, name, room_group_id }) => ({ id, name, room_group_id })),
      };
    },
    'GET rooms/:id': (call) => ({ room: asSeenBy(roomOf(call), call) }),
    'PUT rooms/:id/favourite': changeAccount(({ favourites }, id) => favourites.add(id)),
    'PUT rooms/:id/unfavourite': changeAccount(({ favourites }, id) => favourites.delete(id)),
    'PUT rooms/:id/set_default': changeAccount(({ user }, id) => (user.default_room_id = id)),
    'PUT rooms/:id/remove_default': changeAccount(({ user }) => (user.default_room_id = null)),
    'PUT rooms/:id/visit': (call) => void (roomOf(call).visited_at = new Date().toISOString()),
    'PUT rooms/:id/unvisit': (call) => void (roomOf(call).visited_at = null),
    'GET room_groups': (call) => {
      const groups = call.state.data.room_groups.filter((group) => group.organisation_id === call.organisation);
      // Leaves are groups without children. For organisation 1 this drops Main Building and keeps
      // its two floors, Science Wing and Sports Hall.
      const leaves = call.query.get('leaves_only') === 'true';
      return { room_groups: leaves ? groups.filter((group) => !group.has_children) : groups };
    },
    'POST room_combinations': combine,
    'DELETE room_combinations/:id': (call) => {
      const room = roomOf(call);
      call.state.data.rooms = call.state.data.rooms.filter((other) => other !== room);
      call.push('sync:rooms');
    },
  },
} satisfies Subject;
