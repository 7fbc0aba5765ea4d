/*
 * Takes in the code that an installer reads off a new display, and gives the display a room.
 * `receive` checks the sender, the profile, the location and the display in turn, and only then
 * records the activation and marks the display as waiting. A display that approves itself goes
 * straight on to `activate`; for the others, `activate` is exported to be called later. The two
 * share the record in `display_activations`, which `activate` finds again by the MAC address.
 */
import { Refusal } from '../reply.ts';
import type { State } from '../state.ts';
import type { Call, Subject } from '../subject.ts';
import { account } from './accounts/seeds.ts';
import { checkMaySetUp } from './box-setup.ts';
import { room } from './rooms/seeds.ts';

/** A new display. It has no room yet, and shows its code. */
interface NewDisplay {
  id: string;
  organisation_id: string;
  code: string;
  mac_address: string;
  /** Who approves the display when an installer sends its code. With `nobody`, the backend refuses the code. */
  approved_by: 'itself' | 'administrator' | 'nobody';
  /**
   * Moves from `new` to `waiting` when the code arrives, and to `activated` with the approval.
   * `receive` accepts only `new`, so a code works once.
   */
  status: 'new' | 'waiting' | 'activated';
}

interface Location {
  room_configuration: string;
  room_group_id?: string;
  room_id?: string;
  room_name?: string;
  room_type?: string;
}

export interface Activation {
  id: string;
  organisation_id: string;
  mac_address: string;
  code: string;
  display_activation_profile_id: string;
  location: Location;
}

interface Profile {
  id: string;
  organisation_id: string;
  name: string;
  profile_type: string;
  room_configuration: string;
}

declare module '../state.ts' {
  interface Data {
    new_displays: NewDisplay[];
    display_activations: Activation[];
    display_activation_profiles: Profile[];
  }
}

/** What the installer must tell about the display's room, for each `room_configuration` of a profile. */
const FIELDS: Record<string, (keyof Location)[]> = {
  existing_room: ['room_id'],
  new_room: ['room_name', 'room_type'],
  new_room_with_default_name: [],
  new_room_with_group: ['room_group_id', 'room_name', 'room_type'],
};

const profile = (id: string, name: string, room_configuration: string): Profile => ({
  id,
  organisation_id: '1',
  name,
  profile_type: 'display_activation',
  room_configuration,
});

/**
 * The id becomes the last digit of the MAC address, as in 02:00:00:01:00:01 for display 1, so it
 * must stay a single digit. Activations are matched by this address, so it must also be unique.
 */
const display = (id: number, code: string, approved_by: NewDisplay['approved_by']): NewDisplay => ({
  id: String(id),
  organisation_id: '1',
  code,
  mac_address: `02:00:00:01:00:0${id}`,
  approved_by,
  status: 'new',
});

/**
 * Reports all missing fields together. For the profile "New rooms" an empty location gives three
 * errors: `room_configuration`, `room_name` and `room_type`. An empty string counts as missing,
 * and a configuration that `FIELDS` doesn't list asks for `room_configuration` alone.
 */
function checkLocation(location: Location | undefined, { room_configuration }: Profile) {
  const wanted = ['room_configuration', ...(FIELDS[room_configuration] ?? [])];
  const errors = wanted.filter((field) => !location?.[field as keyof Location]).map((field) => `${field} is missing`);
  if (errors.length > 0) throw new Refusal(422, { errors });
}

function receive({ state, body, organisation = '', party, push }: Call) {
  checkMaySetUp(party);
  const { display_activation_profiles, display_activations, new_displays } = state.data;
  const { code, display_activation_profile_id, location } = body;
  const chosen = display_activation_profiles.find(({ id }) => id === display_activation_profile_id);
  if (!chosen) throw new Refusal(422, { errors: ['There is no such profile.'] });
  checkLocation(location, chosen);
  const found = new_displays.find((one) => one.code === code && one.organisation_id === organisation);
  // Covers two cases: no display of this organisation has the code, or its code has been used
  // already.
  if (found?.status !== 'new') throw new Refusal(422, { errors: [`No display shows the code ${code}.`] });
  // Refused before anything is stored, so the display stays `new`.
  if (found.approved_by === 'nobody') throw new Refusal(409, { errors: ['An administrator must be asked first.'] });

  const { mac_address } = found;
  const record = { display_activation_profile_id, location, mac_address };
  // Must come before `activate`, which looks for the location in this list and would otherwise
  // create no room.
  display_activations.push({ id: state.nextId(), organisation_id: organisation, code, ...record });
  found.status = 'waiting';
  if (found.approved_by === 'itself') {
    activate(state, found);
    // Sent after the room exists, so that clients who reload their rooms on this message find it.
    push('sync:rooms');
  }
  return { mac_address };
}

/** Activates the display, and creates its room if there is none yet. */
export function activate(state: State, found: NewDisplay) {
  found.status = 'activated';
  const { display_activations, rooms } = state.data;
  // Takes the latest activation with this address, should there be several.
  const location = display_activations.findLast(({ mac_address }) => mac_address === found.mac_address)?.location;
  // With a `room_id` the display moves into an existing room, so none is created. The status has
  // been set by then in any case.
  if (!location || location.room_id) return;
  // The defaults serve profiles that ask for less: under "Corridor displays" the display K7QA gets
  // the room "Display K7QA" without a group.
  const { room_group_id = null, room_name = `Display ${found.code}`, room_type } = location;
  // `nextId` returns a string, but `room` is given a number here.
  const id = Number(state.nextId());
  rooms.push(room(id, found.organisation_id, [room_name, room_group_id, { is_online: false, room_type }]));
}

/** Gives new displays a room. */
export default {
  // Adds a technician to the accounts, who passes `checkMaySetUp` without being an administrator.
  seed: () => ({
    accounts: [
      account([
        'Tara Voss',
        'tara@harbourview.example',
        '1',
        { is_technician: true, member_room_group_ids: [{ id: '2' }, { id: '4' }] },
      ]),
    ],
    display_activation_profiles: [
      profile('1', 'Corridor displays', 'new_room_with_default_name'),
      profile('2', 'New rooms', 'new_room'),
      profile('3', 'New rooms by location', 'new_room_with_group'),
      profile('4', 'Replacement displays', 'existing_room'),
    ],
    display_activations: [],
    new_displays: [display(1, 'K7QA', 'itself'), display(2, 'M3TB', 'administrator'), display(3, 'P9XC', 'nobody')],
  }),
  routes: {
    'GET display_activation/profiles': ({ party, state, organisation }) => {
      checkMaySetUp(party);
      return {
        profiles: state.data.display_activation_profiles.filter((one) => one.organisation_id === organisation),
      };
    },
    'GET boxes/activation_status': ({ party, query, state }) => {
      checkMaySetUp(party);
      const found = state.data.new_displays.find(({ mac_address }) => mac_address === query.get('mac_address'));
      // An address that belongs to no new display is answered with `unknown` instead of an error,
      // so a client can keep asking.
      return { status: found?.status ?? 'unknown' };
    },
    'POST boxes/activation_audit': receive,
  },
} satisfies Subject;
