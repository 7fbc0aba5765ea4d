/*
 * Builds the complete starting data in a single call to `seed`. Most lists come from a function
 * that is called on the spot, while `clients`, `emergencies` and `playlists` start empty. Rooms
 * and their groups are chosen as a pair, so that both come from the same source.
 */
import type { Data, EmergencyType, Message } from '../records.ts';
import { organisations } from './organisations.ts';
import { accounts, guests } from './people.ts';
import { manyRooms, roomGroups, rooms } from './rooms.ts';

export { PASSWORD } from './people.ts';

export interface SeedOptions {
  /** Instead of a school's dozen, so many rooms … */
  rooms?: number;
  /** … in so many groups. */
  groups?: number;
}

/** Each with the page that it opens. */
const MESSAGES: [organisation: string, subject: string, page: number][] = [
  ['1', 'Parents’ evening on Thursday', 1],
  ['1', 'New displays in the Science Wing', 2],
  ['2', 'Parents’ evening on Thursday', 1],
  ['3', 'New displays in the studios', 2],
];

/**
 * Ids and dates follow from the position in `MESSAGES`: the first entry gets id 1 and 2026-12-01,
 * the fourth id 4 and 2026-12-04. The day is a zero plus one digit, so the scheme holds for at
 * most nine entries.
 */
const messages = (): Message[] =>
  MESSAGES.map(([organisation_id, subject, page], index) => ({
    id: String(index + 1),
    organisation_id,
    author: 'Front Office',
    avatar: '/pictures/office.svg',
    content: `/messages/${page}.html`,
    subject,
    publish_at: `2026-12-0${index + 1}T08:00:00Z`,
    opened_at: null,
    deleted_at: null,
  }));

const emergencyTypes = (): EmergencyType[] =>
  ['Lockdown', 'Evacuation', 'Medical'].map((name, index) => ({
    id: String(index + 1),
    name,
    deliver_to_devices: true,
    deliver_to_displays: name !== 'Medical',
    splash_url: `/pictures/${name.toLowerCase()}.svg`,
  }));

/** Three organisations as they might be, and twenty more to choose from. */
export function seed({ rooms: count, groups = 1000 }: SeedOptions = {}): Data {
  // A `count` of 0 is treated like none and gives the ordinary rooms. `groups` matters only when
  // `count` is set.
  const houses = count ? manyRooms(count, groups) : { rooms: rooms(), room_groups: roomGroups() };
  return {
    organisations: organisations(),
    accounts: accounts(),
    guests: guests(),
    messages: messages(),
    clients: [],
    emergency_types: emergencyTypes(),
    emergencies: [],
    playlists: [],
    ...houses,
  };
}
