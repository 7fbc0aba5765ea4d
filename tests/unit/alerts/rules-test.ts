import { module, test } from 'qunit';
import { placesToChoose } from 'duru/components/alerts/emergency-button/location-dialog/places.ts';
import Destinations from 'duru/components/alerts/route-announcements/destinations.ts';
import { formatDuration, formatStart } from 'duru/components/alerts/route-announcements/duration.ts';
import {
  addresseesOf,
  addresseesOfEmergency,
  countDisplays,
} from 'duru/components/alerts/route-announcements/reach.ts';
import type RoomGroup from 'duru/models/room-group.ts';
import type Room from 'duru/models/room.ts';
import { concernsRoom, conflictsAt } from 'duru/services/emergency/places.ts';
import { readEmergencies, readEmergency, type EmergencyLocation } from 'duru/services/emergency/records.ts';
import type { SeenDeviceAlert } from 'duru/services/device-alerts/seen.ts';

const emergency = (id: string, room_group_id: string | null, details: object = {}) =>
  readEmergency({ id, room_group_id, ...details });

const everywhere = emergency('everywhere', null);
const science = emergency('science', '4');
const sports = emergency('sports', '5');

const conflicts: [place: string, location: EmergencyLocation, onDisplays: typeof science | null, ids: string[]][] = [
  ['the whole school', { type: 'organisation' }, null, ['everywhere', 'science', 'sports']],
  ['a building', { type: 'location', id: '4', name: 'Science Wing' }, null, ['everywhere', 'science']],
  ['a room of a building', { type: 'room', id: '1', hasLocation: true }, null, []],
  ['a room that shows one', { type: 'room', id: '1', hasLocation: true }, sports, ['sports']],
  ['a room of its own', { type: 'room', id: '1', hasLocation: false }, sports, ['everywhere', 'science', 'sports']],
];

module('Where an emergency is', function () {
  for (const [place, location, onDisplays, ids] of conflicts) {
    test(`${place}: what has to end first`, (assert) => {
      const found = conflictsAt(location, [everywhere, science, sports], onDisplays);
      assert.deepEqual(
        found.map(({ id }) => id),
        ids,
      );
    });
  }

  test('an alert may leave its rooms in use, unless the displays show it', (assert) => {
    const alert = (details: object) =>
      ({ message: { id: 'science', room_group_id: '4', ...details } }) as SeenDeviceAlert;
    const concerns = (room: string | null, list: object[], seen?: SeenDeviceAlert) =>
      concernsRoom(room, {
        activeAlert: seen ?? null,
        emergencies: list as (typeof science)[],
        seen: new Map(seen ? [['science', seen]] : []),
      });
    const lenient = alert({ allow_location_access: true });
    assert.true(concerns('4', [science]));
    assert.false(concerns('5', [science]), 'another building goes on');
    assert.false(concerns(null, [science]));
    assert.true(concerns(null, [everywhere]), 'one for everybody');
    assert.false(concerns('4', [science], lenient));
    assert.true(concerns('4', [{ ...science, is_display_alert: true }], lenient));
    assert.true(concerns('4', [], alert({})), 'before the list has it');
  });

  test('people may raise one where they belong, and begin where they are', (assert) => {
    const locations = ['1', '4', '5'].map((id) => ({ id, name: `Building ${id}` }));
    const offer = (mayOnly?: { ids: string[]; everywhere: boolean }, currentLocationId = '') =>
      placesToChoose({ organisation: 'School', locations, currentLocationId, mayOnly }).map(({ id }) => id);
    assert.deepEqual(offer(), [null, '1', '4', '5']);
    assert.deepEqual(offer({ ids: ['1', '5'], everywhere: true }, '5'), [null, '5', '1']);
    assert.deepEqual(offer({ ids: ['4'], everywhere: false }), ['4']);
  });

  test('an emergency goes where its type says, however odd its record', (assert) => {
    const types = [
      { id: '1', name: 'Lockdown', deliver_to_devices: true, deliver_to_displays: false, splash_url: null },
    ];
    const list = [
      { id: 7, emergency_type_id: 1, is_display_alert: true, notifications: null },
      { id: '8', emergency_type_id: 'unknown', is_device_alert: true },
      {},
    ];
    const goals = readEmergencies(list, types, new Map()).map((one) => [
      one.id,
      one.is_device_alert,
      one.is_display_alert,
    ]);
    assert.deepEqual(goals, [
      ['7', true, false],
      ['8', false, false],
    ]);
  });
});

const room = (id: string, room_group_id: string | null, details: object = {}) =>
  ({
    id,
    room_group_id,
    room_ids: [id],
    screenCount: 1,
    supports_text_notifications: true,
    ...details,
  }) as unknown as Room;
const group = (id: string, ancestor_ids: string[] = [], descendant_ids: string[] = []) =>
  ({ id, ancestor_ids, descendant_ids, parent_id: ancestor_ids.at(-1) ?? null }) as unknown as RoomGroup;

module('Where an announcement goes', function () {
  const main = group('1', [], ['2']);
  const floor = group('2', ['1']);
  // `room_ids` names the rooms that are combined. It may be empty for a room that isn't a combination.
  const hall = room('10', '1', { room_ids: [], screenCount: 2 });
  const upstairs = room('11', '2');
  const old = room('12', '2', { supports_text_notifications: false });
  const both = room('13', null, { room_ids: ['10', '11'] });
  const rooms = [hall, upstairs, old, both];

  test('a building covers what lies in it, and an announcement group stands alone', (assert) => {
    const chosen = new Destinations();
    chosen.toggleRoom(upstairs);
    chosen.toggleRoom(both);
    chosen.toggleRoomGroup(floor, 'text');
    chosen.toggleRoomGroup(main, 'text');
    assert.deepEqual(addresseesOf(chosen), { room_group_ids: ['1'], room_ids: ['10', '11'] });
    assert.strictEqual(countDisplays(chosen, rooms), 4, 'without the display that shows no texts');
    chosen.toggleRoomGroup(main, 'text');
    assert.deepEqual(addresseesOf(chosen), { room_group_ids: [], room_ids: ['10', '11'] });

    chosen.chooseGroup({ boxes: [{ id: '1' }, { id: '2' }], id: '7', name: 'Labs' } as never);
    assert.deepEqual(addresseesOf(chosen), { broadcast_group_id: '7' });
    assert.strictEqual(countDisplays(chosen, rooms), 2);
    chosen.toggleRoom(hall);
    assert.deepEqual(addresseesOf(chosen), { room_group_ids: [], room_ids: ['10'] });
  });

  test('a message to an emergency goes to its place, or everywhere', (assert) => {
    assert.deepEqual(addresseesOfEmergency(science, [main, floor], rooms), { room_group_ids: ['4'], room_ids: [] });
    assert.deepEqual(addresseesOfEmergency(everywhere, [main, floor], rooms), {
      room_group_ids: ['1'],
      room_ids: ['10', '11'],
    });
  });

  test('how long, and since when', (assert) => {
    const durations = [15, 60, 90, 900, 3600, 7200, 7261];
    assert.deepEqual(
      durations.map((seconds) => formatDuration(seconds, 'long')),
      ['15 seconds', '1 minute', '1 minute 30 seconds', '15 minutes', '1 hour', '2 hours', '2 hours 1 minute 1 second'],
    );
    assert.strictEqual(formatDuration(90, 'short'), '1 min 30 secs');
    assert.strictEqual(formatStart('2026-03-02', 9 * 3600 + 5 * 60), '9:05 AM');
    assert.strictEqual(formatStart('2026-03-02', 0), '12:00 AM');
  });
});
