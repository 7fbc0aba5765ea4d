import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import Logger from 'duru/lib/logger/index.ts';
import type CloudService from 'duru/services/cloud/index.ts';
import { rooms } from 'duru/services/cloud/operations/rooms.ts';

const user = { id: 7, email: 'ada@example.com', auth_token: 'secret', is_admin: true };
const guest = { id: 7, code: 1234, authentication_token: 'secret' };
const profile = {
  id: 1,
  name: 'Labs',
  profile_type: 'box_setup',
  locate_mode: 'none',
  proxy_settings: { auth: 'none' },
};
const file = { id: 'a', name: 'Atoms', type: 'file', url: 'https://drive.example/a' };
/** Stands in for the services from which the client takes facts about the device when it registers. */
const device = { network: { getLocalIpAddress: () => undefined }, platform: { osVersion: [] } };
const place = { id: 'x', name: 'Lab' };

module('Replies of the backend', function (hooks) {
  setupTest(hooks);

  let cloud: CloudService;
  let reply: unknown;
  hooks.beforeEach(function () {
    cloud = this.owner.lookup('service:cloud') as CloudService;
    cloud.doRequest = () => Promise.resolve(reply);
  });

  const cases: [what: string, reply: unknown, ask: () => Promise<unknown>, read: unknown][] = [
    [
      'numbered records have texts as ids, and keep what the client doesn’t know',
      { user: { ...user, shoe_size: 38 } },
      () => cloud.verifyUser('', ''),
      { user: { ...user, id: '7', shoe_size: 38 } },
    ],
    [
      'an odd setting of a user costs only itself',
      { user: { ...user, current_locations: 'here', member_room_group_ids: [{ id: 4 }, null], eula: true } },
      () => cloud.verifyUser('', ''),
      { user: { ...user, id: '7', member_room_group_ids: [{ id: 4 }], eula: true } },
    ],
    [
      'a numeric guest code',
      { guest },
      () => cloud.verifyGuest('', ''),
      { guest: { ...guest, id: '7', code: '1234' } },
    ],
    [
      'a district in the place of a user',
      { search_clever_district_id: 'd', clever_partial_id: 'p' },
      () => cloud.signInUser({}),
      { search_clever_district_id: 'd', clever_partial_id: 'p' },
    ],
    [
      'a client without a sync link',
      { client: { id: 9 } },
      async () => cloud.doApiRequest(await rooms.updateClient(device as never)),
      { client: { id: '9', auth_token: undefined } },
    ],
    [
      'an organisation’s switches stay as they came',
      { organisation: { id: 1, enable_clocks: null, chain_box_limit: '4', video_config: [], selected_locales: 'de' } },
      () => cloud.getOrganisation('1'),
      { organisation: { id: '1', enable_clocks: null, chain_box_limit: 4, video_config: {} } },
    ],
    [
      'a location without an id costs no others',
      { room_groups: [{ name: 'Nowhere' }, null, place] },
      () => cloud.getRoomGroups(true),
      { room_groups: [place] },
    ],
    [
      'a file without an address costs no others, and a folder needs none',
      { access_token: 't', files: [{ ...file, url: null }, file, { id: 'b', name: 'Unit 2', type: 'folder' }] },
      async () => (await cloud.getGoogleDriveItems({} as never)).files.map(({ id }) => id),
      ['a', 'b'],
    ],
    [
      'a relay without an address costs no others',
      { ice_servers: [{ username: 'x' }, { urls: 'stun:a.example', credential: null }] },
      () => cloud.getIceServers(),
      { ice_servers: [{ urls: 'stun:a.example', username: undefined, credential: undefined }] },
    ],
    [
      'a profile with an odd setting is not offered, because a box would get only a part of it',
      {
        profiles: [
          { ...profile, network_settings: 'dhcp' },
          { ...profile, overrides: [{ lt: '3.0.0', settings: { proxy_settings: null } }] },
          { ...profile, id: 2, overrides: [{ lt: '3.0.0', settings: { time_settings: { ntp: 'a.example' } } }] },
        ],
      },
      async () => (await cloud.getBoxSetupProfiles()).profiles.map(({ id, overrides }) => [id, overrides[0]?.settings]),
      [['2', { time_settings: { ntp: 'a.example' } }]],
    ],
    ['no tip', {}, () => cloud.getNudge(false), null],
    ['no place for logs', undefined, () => cloud.getLogsPresignedUrl({} as never), null],
    [
      'a display that is being activated, whatever the answer says',
      undefined,
      () => cloud.sendDisplayActivationAuditCode({ code: '1', location: {} as never }, '1'),
      { mac_address: null },
    ],
    [
      'an emergency that is running, whatever the answer says',
      { emergency: { id: null, box_list: 5 } },
      () => cloud.createEmergency('1'),
      { emergency: { id: '', box_list: [], authentication_token: '', is_display_alert: true } },
    ],
  ];
  test('are read as far as the client needs them', async function (assert) {
    for (const [what, answer, ask, read] of cases) {
      reply = answer;
      assert.deepEqual(await ask(), read, what);
    }
  });

  test('an identity stays as it came, because boxes check the signature over it', async function (assert) {
    reply = { signature: 'x', organisation_id: 1, expires_at: '2030-01-01', re_authenticate_at: '2029-01-01' };
    const copy = JSON.stringify(reply);
    assert.strictEqual(await cloud.getIdentity('PEM'), reply);
    assert.strictEqual(JSON.stringify(reply), copy);
  });

  test('one without what the client needs is refused, and no secret of it is told', async function (assert) {
    reply = { user: { ...user, email: null } };
    await assert.rejects(cloud.signInUser({}), /^Error: data\.user\.email is invalid\.$/);

    Object.assign(Logger, { logs: [], oldLogs: [], numLogged: 0 });
    reply = {
      profiles: [{ ...profile, webconsole_passwords: 'open sesame' }, { webconsole_passwords: 'open sesame' }],
    };
    assert.deepEqual((await cloud.getBoxSetupProfiles()).profiles, []);
    const log = JSON.stringify(Logger.logBackup().recent);
    assert.true(log.includes('skipped a value of the wrong shape'));
    assert.false(log.includes('open sesame'));
  });
});
