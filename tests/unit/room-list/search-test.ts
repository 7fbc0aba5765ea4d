import { module, test } from 'qunit';
import { compareRooms, searchGroups, searchRooms } from 'duru/services/cache/search';

const groups = [
  { id: '1', name: 'Science' },
  { id: '2', name: 'Arts' },
  { id: '3', name: 'annex' },
];

const room = (name: string, room_group_id: string | null = '1', differences: object = {}) => ({
  is_online: true,
  isRoomCombination: false,
  name,
  room_group_id,
  ...differences,
});
const offline = { is_online: false };
const combined = { isRoomCombination: true };

const names = (items: { name: string }[]) => items.map(({ name }) => name);

module('Finding rooms', function () {
  test('in lists: usable ones first, then combined ones, then by plain character codes', function (assert) {
    const rooms = [
      room('lab'),
      room('Lab 10'),
      room('Aula', null, offline),
      room('Both Aulas', null, { ...combined, ...offline }),
      room('Lab 9'),
      room('Zoo', null, combined),
      room('Ärztezimmer'),
    ];
    const order = ['Zoo', 'Lab 10', 'Lab 9', 'lab', 'Ärztezimmer', 'Both Aulas', 'Aula'];
    assert.deepEqual(names(rooms.sort(compareRooms)), order);
  });

  const cases: [rule: string, rooms: ReturnType<typeof room>[], query: string, found: string[]][] = [
    [
      'groups come by their names, rooms outside every known group last',
      [room('Lab 1', null), room('Lab 2', '3'), room('Lab 3', '1'), room('Lab 4', 'gone'), room('Lab 5', '2')],
      'LAB',
      ['Lab 5', 'Lab 3', 'Lab 2', 'Lab 1', 'Lab 4'],
    ],
    [
      'in a group the closest name comes first, even when it is offline',
      [room('Physics Lab'), room('Lab 100'), room('Lab', '1', offline), room('Lab 1')],
      'lab',
      ['Lab', 'Lab 1', 'Lab 100', 'Physics Lab'],
    ],
    [
      'only plain letters and digits of a name count against it',
      [room('A-BC'), room('A-B (!)')],
      'a-b',
      ['A-B (!)', 'A-BC'],
    ],
    [
      'equally close names follow the order of lists',
      [room('Lab 2'), room('Lab 1'), room('Lab 3', '1', combined), room('Lab 0', '1', offline)],
      'lab',
      ['Lab 3', 'Lab 1', 'Lab 2', 'Lab 0'],
    ],
    ['nothing holds it', [room('Lab')], 'labs', []],
    ['one that lost its name hides no other', [room(null as unknown as string), room('Lab')], 'lab', ['Lab']],
  ];
  for (const [rule, rooms, query, found] of cases) {
    test(rule, (assert) => assert.deepEqual(names(searchRooms(rooms, groups, query)), found));
  }

  test('groups: the closest name first', function (assert) {
    const found = searchGroups(
      [{ name: 'Year 10' }, { name: 'Year 1' }, { name: 'year 2' }, { name: 'Staff' }],
      'Year',
    );
    assert.deepEqual(names(found), ['Year 1', 'year 2', 'Year 10']);
  });
});
