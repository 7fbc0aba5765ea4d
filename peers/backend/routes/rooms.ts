/*
 * Lists, marks, combines and removes rooms, and lists their groups. `visibleRooms` decides what a
 * caller may see, and `roomOf` builds on it, so a room outside that view gives 404 in each route
 * that uses it. Favourites and the default belong to the account and are added to a copy of the
 * room when it is sent. Making or deleting a combination pushes `rooms` to the clients.
 */
import { Refusal, found, paged } from '../reply.ts';
import type { Room } from '../records.ts';
import { organisationOf, type Call, type Routes } from './route.ts';

/** A room is somebody's favourite or default, never everybody's. */
function asSeenBy(room: Room, { party }: Call) {
  // Guests have no account, so both marks are false for them.
  const account = party?.kind === 'user' ? party.account : undefined;
  return {
    ...room,
    favourite: account?.favourites.has(room.id) ?? false,
    default: account?.user.default_room_id === room.id,
  };
}

function visibleRooms(call: Call) {
  const organisation = organisationOf(call);
  // Null stands for no limit: users, and guests without a room, see the whole organisation.
  const guestRoom = call.party?.kind === 'guest' ? call.party.guest.room_id : null;
  return call.state.data.rooms.filter(
    ({ id, organisation_id }) => organisation_id === organisation && (guestRoom === null || guestRoom === id),
  );
}

const roomOf = (call: Call) => found(visibleRooms(call).find(({ id }) => id === call.params.id));

function combine(call: Call) {
  const { state, body, push } = call;
  const { name, room_ids } = body.room_combination ?? {};
  // Comes before `nextId()` and the push, so a refused request changes nothing.
  if (!Array.isArray(room_ids) || room_ids.length < 2) {
    throw new Refusal(422, { errors: { room_ids: ['need at least two rooms'] } });
  }
  // Members follow the order of the stored list, not that of `room_ids`: `['5', '2']` gives room 2
  // first if it is stored first.
  const members = state.data.rooms.filter(({ id }) => room_ids.includes(id));
  const id = state.nextId();
  // Positions are counted anew across all members: rooms with two screens and one screen give 1, 2
  // and 3. Kept as they were, two screens would both claim position 1.
  const screens = members
    .flatMap((room) => room.screens)
    .map((screen, index) => ({ ...screen, room_position: index + 1 }));
  // The rest, such as the organisation and the group, is copied from the first member; the fields
  // after the spread replace its own. If no id matched, `found` throws and nothing is added.
  state.data.rooms.push({ ...found(members[0]), id, short: id, name, type: 'room_combination', room_ids, screens });
  push('rooms');
  return { room_combination: { id, name, room_ids } };
}

/**
 * Makes a handler from a change to the account. The result of `change` is dropped, so the set that
 * `add` returns never reaches the client.
 */
const changeAccount =
  (change: (account: { favourites: Set<string>; user: any }, id: string) => void) => (call: Call) => {
    if (call.party?.kind !== 'user') throw new Refusal(403, { error: 'Guests keep no rooms.' });
    change(call.party.account, roomOf(call).id);
  };

export const roomRoutes: Routes = {
  'GET rooms': (call) => ({ rooms: paged(visibleRooms(call), call.query).items.map((room) => asSeenBy(room, call)) }),
  'GET rooms/assignable': (call) => ({
    rooms: visibleRooms(call)
      .filter(({ room_group_id }) => (room_group_id ?? '') === (call.query.get('room_group_id') ?? ''))
      .map(({ id, name, room_group_id }) => ({ id, name, room_group_id })),
  }),
  'GET rooms/:id': (call) => ({ room: asSeenBy(roomOf(call), call) }),
  'PUT rooms/:id/favourite': changeAccount(({ favourites }, id) => favourites.add(id)),
  'PUT rooms/:id/unfavourite': changeAccount(({ favourites }, id) => favourites.delete(id)),
  'PUT rooms/:id/set_default': changeAccount(({ user }, id) => (user.default_room_id = id)),
  'PUT rooms/:id/remove_default': changeAccount(({ user }) => (user.default_room_id = null)),
  'PUT rooms/:id/visit': (call) => void (roomOf(call).visited_at = new Date().toISOString()),
  'PUT rooms/:id/unvisit': (call) => void (roomOf(call).visited_at = null),
  'GET room_groups': (call) => {
    const groups = call.state.data.room_groups.filter((group) => group.organisation_id === organisationOf(call));
    // Only the exact text `true` counts; `1` or an empty value returns all groups.
    const leaves = call.query.get('leaves_only') === 'true';
    return { room_groups: leaves ? groups.filter((group) => !group.has_children) : groups };
  },
  'POST room_combinations': combine,
  'DELETE room_combinations/:id': (call) => {
    // Fetched once and then compared by identity, so exactly this record goes.
    const room = roomOf(call);
    call.state.data.rooms = call.state.data.rooms.filter((other) => other !== room);
    call.push('rooms');
  },
};

export const openRoomRoutes: Routes = {
  'GET rooms/lookup/:short': ({ state, params }) => {
    // Searches the rooms of all organisations, because the caller may not be signed in yet and
    // learns the organisation from this answer.
    const room = found(state.data.rooms.find(({ short }) => short === params.short));
    return { organisation_id: room.organisation_id, room_id: room.id };
  },
};
