import type { Data, Message } from '../records.ts';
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

const messages = (): Message[] =>
  ['Parents’ evening on Thursday', 'New displays in the Science Wing'].map((subject, index) => ({
    id: String(index + 1),
    organisation_id: '1',
    author: 'School Office',
    avatar: '/pictures/office.svg',
    content: `/messages/${index + 1}.html`,
    subject,
    publish_at: `2026-12-0${index + 1}T08:00:00Z`,
    opened_at: null,
    deleted_at: null,
  }));

/** Three organisations as they might be, and twenty more to choose from. */
export function seed({ rooms: count, groups = 1000 }: SeedOptions = {}): Data {
  const houses = count ? manyRooms(count, groups) : { rooms: rooms(), room_groups: roomGroups() };
  return {
    organisations: organisations(),
    accounts: accounts(),
    guests: guests(),
    messages: messages(),
    clients: [],
    ...houses,
  };
}
