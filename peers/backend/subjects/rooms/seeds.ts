/*
 * Creates the rooms and room groups that the backend starts with, either as a small written set or
 * as a generated one of any size. Both kinds go through the same two builders: roomGroups derives
 * the tree fields from the parent links, and room expands a short row into a full record. Rows of
 * rooms name their group by id, so both lists have to agree.
 */
import type { Room, RoomGroup } from './index.ts';

interface GroupRow {
  id: string;
  organisation: string;
  name: string;
  parent?: string;
}

/**
 * The organisation is the id from the organisations' seeds, where '17' is Lindenhof-Gymnasium.
 * Parents must be rows of this list, or the group ends up without ancestors.
 */
const GROUPS: GroupRow[] = [
  { id: '1', organisation: '1', name: 'Main Building' },
  { id: '2', organisation: '1', name: 'Ground Floor', parent: '1' },
  { id: '3', organisation: '1', name: 'First Floor', parent: '1' },
  { id: '4', organisation: '1', name: 'Science Wing' },
  { id: '5', organisation: '1', name: 'Sports Hall' },
  { id: '6', organisation: '2', name: 'Old House' },
  { id: '7', organisation: '3', name: 'Fourth Floor' },
  { id: '8', organisation: '2', name: 'New Wing' },
  { id: '9', organisation: '2', name: 'Upper Floor', parent: '8' },
  { id: '10', organisation: '3', name: 'Studios' },
  { id: '11', organisation: '17', name: 'Altbau' },
];

/**
 * The differences replace the defaults that room sets, field by field.
 */
type RoomRow = [name: string, group: string | null, differences?: Partial<Room>];

const screens = (...names: string[]) =>
  names.map((screen_name, index) => ({ room_position: index + 1, screen_name, supports_vp9: true }));

/**
 * Rooms have no written ids; they are numbered through all organisations in ascending order of the
 * keys. Organisation 1 has 1 to 13, organisation 2 has 14 to 19, organisation 3 has 20 to 24, and
 * 17 has 25 and 26. Both Labs names its members as '1' and '7', Chemistry Lab and Biology Lab, so
 * a row added before them would break this link.
 */
const ROOMS: Record<string, RoomRow[]> = {
  1: [
    ['Chemistry Lab', '4'],
    ['Lecture Theatre', '1', { screens: screens('Front', 'Gallery') }],
    ['Room 12', '2'],
    ['Room 14', '2', { is_online: false }],
    ['Room 21', '3'],
    ['Room 22', '3'],
    ['Biology Lab', '4'],
    ['Physics Lab', '4', { is_online: false, supports_text_notifications: false }],
    ['Library', '1'],
    ['Dance Studio', '5'],
    ['Staff Room', null],
    ['Music Room', null],
    ['Both Labs', '4', { type: 'room_combination', room_ids: ['1', '7'], screens: screens('Chemistry', 'Biology') }],
  ],
  2: [
    ['Hall', '6'],
    ['Room 1', '6'],
    ['Room 2', '6', { is_online: false }],
    ['Art Room', '8', { screens: screens('Left', 'Right') }],
    ['Reading Room', '9'],
    ['Canteen', null],
  ],
  3: [
    ['Boardroom', '7'],
    ['Workshop', '7'],
    ['Reception', null],
    ['Edit Suite', '10'],
    ['Sound Stage', '10', { screens: screens('Stage', 'Control') }],
  ],
  17: [
    ['Physiksaal', '11'],
    ['Aula', null],
  ],
};

export function roomGroups(rows = GROUPS): RoomGroup[] {
  const byId = new Map(rows.map((row) => [row.id, row]));
  // Climbs to the top and adds ids on the way back, so the root comes first. A circle of parents
  // would never end.
  const ancestors = ({ parent }: GroupRow): string[] => {
    const above = parent === undefined ? undefined : byId.get(parent);
    return above ? [...ancestors(above), above.id] : [];
  };
  // Worked out for all rows beforehand, because the search for descendants needs the ancestors of
  // every other row.
  const lines = new Map(rows.map((row) => [row.id, ancestors(row)]));
  return rows.map(({ id, organisation, name, parent }) => {
    // A descendant is a row that has this id among its ancestors. Each group checks all rows, so
    // 1000 groups take a million checks.
    const descendant_ids = rows.filter((other) => lines.get(other.id)?.includes(id)).map((other) => other.id);
    // Empty for a top group, which is then its own root. Ground Floor has ['1'] and the root '1'.
    const ancestor_ids = lines.get(id) ?? [];
    return {
      id,
      organisation_id: organisation,
      name,
      parent_id: parent ?? null,
      root_id: ancestor_ids[0] ?? id,
      ancestor_ids,
      descendant_ids,
      has_children: descendant_ids.length > 0,
      has_rooms: true,
    };
  });
}

/**
 * Derives a room's codes from its number: 14 gives the short code '10000014' and the box_id '514'.
 * The last part of the address runs from 1 to 250 and then starts again, so rooms 1 and 251 share
 * one. The MAC address ends in the number's last four decimal digits, such as 12:34 for 1234. The
 * row's differences come last and override the defaults.
 */
export function room(id: number, organisation_id: string, [name, group, differences]: RoomRow): Room {
  return {
    id: String(id),
    organisation_id,
    name,
    short: String(10_000_000 + id),
    room_group_id: group,
    box_id: String(500 + id),
    // Each room gets the next loopback address, and its box listens there.
    ip_address: `127.0.0.${((id - 1) % 250) + 1}`,
    wildcard_hostname: `box-${id}.boxes.example`,
    mac_address: `02:00:00:00:${String(Math.floor(id / 100) % 100).padStart(2, '0')}:${String(id % 100).padStart(2, '0')}`,
    pair_public_key: null,
    is_online: true,
    containerised: false,
    supports_https: false,
    supports_https_plaintext: false,
    supports_text_notifications: true,
    supports_video_announcements: true,
    cia_override: false,
    visited_at: null,
    type: null,
    room_ids: [String(id)],
    screens: screens('Display'),
    ...differences,
  };
}

/**
 * Rows are flattened before they are numbered, so that the index runs on from one organisation to
 * the next.
 */
export const rooms = (): Room[] =>
  Object.entries(ROOMS)
    .flatMap(([organisation, rows]) => rows.map((row) => ({ organisation, row })))
    .map(({ organisation, row }, index) => room(index + 1, organisation, row));

/** A very large organisation, to measure the client's speed. */
export function manyRooms(count: number, groups: number) {
  const names = ['Room', 'Lab', 'Studio', 'Hall', 'Workshop'];
  // Rooms and groups both take their ids from here, so each room's group exists. With 1000 groups,
  // the rooms at index 0 and 1000 both land in '1000'. There must be at least one group, as the
  // remainder by 0 is no number.
  const group = (index: number) => String(1000 + (index % groups));
  // All of it belongs to organisation '1'. Room ids start at 1000, names go round as 'Room 1',
  // 'Lab 2' and so on, and every seventh room, from the first one on, is offline.
  return {
    rooms: Array.from({ length: count }, (_, index) =>
      room(1000 + index, '1', [
        `${names[index % names.length]} ${index + 1}`,
        group(index),
        { is_online: index % 7 !== 0 },
      ]),
    ),
    room_groups: roomGroups(
      Array.from({ length: groups }, (_, index) => ({
        id: group(index),
        organisation: '1',
        name: `Building ${index + 1}`,
      })),
    ),
  };
}
