import Service from '@ember/service';
import { settled } from '@ember/test-helpers';
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import type CloudService from 'duru/services/cloud/index.ts';
import type DeviceAlertsService from 'duru/services/device-alerts/index.ts';
import type EmergencyService from 'duru/services/emergency/index.ts';
import type SessionService from 'duru/services/session/index.ts';
import type StorageService from 'duru/services/storage/index.ts';
import type SyncService from 'duru/services/sync/index.ts';

type Name = 'old' | 'new';

const CREATED = { old: '2026-03-02T10:00:00Z', new: '2026-03-02T10:05:00Z' };

const payload = (id: Name, is_cancelled: boolean) => ({
  authentication_token: 'secret',
  category: 'lockdown',
  client_message: 'Lockdown',
  created_at: CREATED[id],
  emergency_type_id: '1',
  id,
  is_cancelled,
  is_device_alert: true,
  is_display_alert: true,
  message: 'Lockdown',
  room_group_id: '4',
  splash_url: '',
  user_id: '7',
});

class Moves extends Service {
  on() {}
  transitionTo() {}
}

/** The client with a simulated sync link and backend. The test decides when the lists of the backend arrive. */
class School {
  lists: PromiseWithResolvers<unknown>[] = [];
  reports: string[] = [];

  constructor(
    readonly alerts: DeviceAlertsService,
    readonly emergency: EmergencyService,
    readonly sync: SyncService,
    cloud: CloudService,
  ) {
    const report = (kind: string) => (id: string) => Promise.resolve(void this.reports.push(`${kind} ${id}`));
    Object.assign(cloud, {
      acknowledgeEmergency: report('acknowledged'),
      // Replace only this method, so that the operations still check the answers of the backend.
      doRequest: () => {
        const list = Promise.withResolvers<unknown>();
        this.lists.push(list);
        return list.promise;
      },
      jitter: () => new Promise(() => {}),
      receivedEmergency: report('received'),
    });
    alerts.listen();
  }
}

type Step = (school: School) => unknown;

const raise = (id: Name) => (school: School) =>
  school.sync.handlePayload({ type: 'emergencies', payload: payload(id, false) });
/** Raises an emergency of which the client can read nothing but the id. */
const raiseBare = (id: Name) => (school: School) =>
  school.sync.handlePayload({ type: 'emergencies', payload: { id, created_at: null, is_cancelled: 'no' } });
const end = (id: Name) => (school: School) =>
  school.sync.handlePayload({ type: 'emergencies', payload: payload(id, true) });
const ask = (school: School) => void school.emergency.refreshEmergencies();
/** Answers one of the client's requests for the list. `number` counts these requests from 0. */
const list =
  (number: number, ...running: Name[]) =>
  async ({ lists }: School) => {
    lists[number]?.resolve({ emergencies: running.map((id) => payload(id, false)) });
    await settled();
  };
const fail =
  (number: number, reply?: unknown) =>
  async ({ lists }: School) => {
    if (reply) lists[number]?.resolve(reply);
    else lists[number]?.reject(new Error('the backend is down'));
    await settled();
  };
const acknowledge =
  (id: Name) =>
  ({ alerts }: School) =>
    alerts.handleEmergencyAck(id);

const orders: [what: string, steps: Step[], shown: Name | null][] = [
  ['an alert', [raise('old')], 'old'],
  ['an alert with nothing but an id', [raiseBare('old')], 'old'],
  ['the same as a newer alert', [raise('old'), raiseBare('new')], 'new'],
  ['the same before a newer alert', [raiseBare('old'), raise('new')], 'new'],
  ['an alert and its end', [raise('old'), end('old')], null],
  ['the end before the alert', [end('old'), raise('old')], null],
  ['the alert twice', [raise('old'), raise('old')], 'old'],
  ['the alert again after its end', [raise('old'), end('old'), raise('old')], null],
  ['the end twice', [raise('old'), end('old'), end('old')], null],
  ['a newer alert', [raise('old'), raise('new')], 'new'],
  ['an older alert that comes later', [raise('new'), raise('old')], 'new'],
  ['the end of the newer one', [raise('old'), raise('new'), end('new')], 'old'],
  ['the end of the newer one, when the older one came later', [raise('new'), raise('old'), end('new')], 'old'],
  ['the end of one that never came', [raise('old'), end('new')], 'old'],
  ['the end of both, the older one first', [raise('old'), raise('new'), end('old'), end('new')], null],

  ['a list that has it', [raise('old'), ask, list(0, 'old')], 'old'],
  ['a list that lacks it', [raise('old'), ask, list(0)], null],
  ['a list from before the alert', [ask, raise('old'), list(0)], 'old'],
  ['a list from before the alert came again', [raise('old'), ask, raise('old'), list(0)], 'old'],
  ['a list from before the end', [raise('old'), ask, end('old'), list(0, 'old')], null],
  ['two lists in the wrong order', [ask, raise('old'), ask, list(1, 'old'), list(0)], 'old'],
  ['two lists in the wrong order after the end', [raise('old'), ask, ask, list(1), list(0, 'old')], null],
  ['a list that lacks the newer one', [raise('old'), raise('new'), ask, list(0, 'old')], 'old'],
  [
    'a list that lacks the older one, before the newer one ends',
    [raise('old'), raise('new'), ask, list(0, 'new'), end('new')],
    null,
  ],
  ['the alert again after a list without it', [raise('old'), ask, list(0), raise('old')], null],
  ['a list without it by mistake, and the next one', [raise('old'), ask, list(0), ask, list(1, 'old')], 'old'],
  ['a list that never comes', [raise('old'), ask, ask, list(1, 'old')], 'old'],
  ['a question that fails', [raise('old'), ask, fail(0)], 'old'],
  ['an answer that is no list', [raise('old'), ask, fail(0, { emergencies: 'none' })], 'old'],

  ['an alert that is acknowledged', [raise('old'), acknowledge('old')], null],
  [
    'an acknowledged alert that comes again',
    [raise('old'), acknowledge('old'), raise('old'), ask, list(0, 'old')],
    null,
  ],
  ['a newer alert after an acknowledged one', [raise('old'), acknowledge('old'), raise('new')], 'new'],
  [
    'an acknowledged alert below a newer one that ends',
    [raise('old'), acknowledge('old'), raise('new'), end('new')],
    null,
  ],
  ['an alert that is acknowledged when a newer one has come', [raise('old'), raise('new'), acknowledge('old')], 'new'],
];

module('Alerts and lists, in whatever order they come', function (hooks) {
  setupTest(hooks);

  let school: School;

  hooks.beforeEach(async function () {
    this.owner.register('service:router', Moves);
    const session = this.owner.lookup('service:session') as SessionService;
    Object.defineProperty(session, 'isAuthenticated', { value: true });
    await (this.owner.lookup('service:storage') as StorageService).clear();
    school = new School(
      this.owner.lookup('service:device-alerts') as DeviceAlertsService,
      this.owner.lookup('service:emergency') as EmergencyService,
      this.owner.lookup('service:sync') as SyncService,
      this.owner.lookup('service:cloud') as CloudService,
    );
  });

  for (const [what, steps, shown] of orders) {
    test(`${what}: ${shown ? `the ${shown} one is on the screen` : 'nothing is on the screen'}`, async function (assert) {
      for (const step of steps) await step(school);
      const alert = school.emergency.activeUnacknowledgedDeviceAlert;
      assert.strictEqual(alert?.message.id ?? null, shown);
      assert.strictEqual(school.alerts.takesPage, shown !== null);
    });
  }

  test('the backend learns how far an alert has come, again when it has missed that', async function (assert) {
    raise('old')(school);
    raise('old')(school);
    await settled();
    raise('old')(school);
    acknowledge('old')(school);
    await settled();
    raise('old')(school);
    assert.deepEqual(school.reports, ['received old', 'received old', 'acknowledged old', 'acknowledged old']);
  });

  test('news without a text and a picture keeps those of the alert, but a new alert doesn’t', function (assert) {
    const shown = () => school.emergency.activeDeviceAlert?.message;
    school.sync.handlePayload({ type: 'emergencies', payload: { ...payload('old', false), splash_url: '/door.png' } });
    raiseBare('old')(school);
    assert.propContains(shown(), { id: 'old', message: 'Lockdown', splash_url: '/door.png' });
    raiseBare('new')(school);
    assert.propContains(shown(), { id: 'new', message: '', splash_url: '' });
  });

  test('no box takes orders from whoever reads the device', function (assert) {
    raise('old')(school);
    assert.strictEqual(school.emergency.activeDeviceAlert?.message.authentication_token, '');
  });
});
