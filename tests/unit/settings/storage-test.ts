import type ApplicationInstance from '@ember/application/instance';
import { destroy } from '@ember/destroyable';
import { getApplication, settled } from '@ember/test-helpers';
import { module, test } from 'qunit';
import config from 'duru/config/index';
import { secretStore } from 'duru/lib/device-storage/secret-store';
import type { SeenDeviceAlert } from 'duru/services/device-alerts/seen';
import type PlatformService from 'duru/services/platform/index';
import type SessionService from 'duru/services/session/index';
import type StorageService from 'duru/services/storage/index';
import { serializableToMap } from 'duru/services/storage/maps';
import type { CachedBoxSetup, CachedVideo, SavedUser } from 'duru/services/storage/settings';
import type TabLockService from 'duru/services/tab-lock/index';

const { sessionKey, storageKey } = config;
const SECRETS = [`${storageKey}:saved_users`, `${storageKey}:cached_box_setup`, `${sessionKey}:config.proxy_password`];

const textOf = (key: string) => localStorage.getItem(key) ?? '';
const stored = (key = storageKey) => JSON.parse(textOf(key) || '{}') as Record<string, unknown>;
const put = (record: object, key = storageKey) => localStorage.setItem(key, JSON.stringify(record));

const ada: SavedUser = {
  authToken: 'ada-secret-token',
  backend: 'https://backend.example',
  email: 'ada@example.com',
  label: 'Example School',
  organisationId: '7',
};
const boxSetup = {
  audit: { mac_addresses: ['02:00:00:a1:c4:e2'] },
  profile: { webconsole_passwords: { a1c4e2: 'console-secret' } },
  ssid: 'staff',
} as unknown as CachedBoxSetup;

const running: ApplicationInstance[] = [];

/** Opens a new tab: it has services of its own, but shares the stored values with the other tabs. */
async function openTab() {
  const application = getApplication()!;
  await application.boot();
  const owner = application.buildInstance();
  running.push(owner);
  return {
    storage: owner.lookup('service:storage') as StorageService,
    session: owner.lookup('service:session') as SessionService,
    platform: owner.lookup('service:platform') as PlatformService,
    tabLock: owner.lookup('service:tab-lock') as TabLockService,
  };
}

/** Opens a tab and restores its session and settings, as the client does before its first screen. */
async function startTab() {
  const tab = await openTab();
  await tab.session.setup();
  await tab.storage.restore();
  return tab;
}

async function closeTabs() {
  running.splice(0).forEach((owner) => destroy(owner));
  await settled();
}

module('Settings and session data on the device', function (hooks) {
  hooks.beforeEach(async () => {
    localStorage.removeItem(storageKey);
    localStorage.removeItem(sessionKey);
    for (const name of SECRETS) await secretStore()?.delete(name);
  });
  hooks.afterEach(closeTabs);

  test('writes made before the restore neither get lost nor hide what is stored', async function (assert) {
    put({ locale: 'fr-fr', onboarding_version: 3 });
    const { storage } = await openTab();
    storage.on('open_at_login', () => assert.step(`open at login: ${storage.openAtLogin}`));
    const writes = [storage.write('open_at_login', false), storage.write('locale', 'en-gb')];
    assert.true(storage.openAtLogin, 'the default, until the restore');
    await Promise.all(writes);
    assert.deepEqual(stored(), { locale: 'en-gb', onboarding_version: 3, open_at_login: false });

    const removal = storage.write('open_at_login', undefined);
    assert.true(storage.openAtLogin, 'read back at once, the default again');
    await removal;
    assert.false('open_at_login' in stored());
    assert.verifySteps(['open at login: false', 'open at login: true']);
  });

  test('a setting that changes many times in a row is stored once', async function (assert) {
    const { storage } = await startTab();
    const video = { hash: 'lava', type: 'image' } as CachedVideo;
    const add = (page: number) =>
      storage.writeSoon('cached_videos', { ...storage.cachedVideos, [`page ${page}`]: video });
    for (let page = 1; page <= 80; page += 1) add(page);
    assert.strictEqual(Object.keys(storage.cachedVideos).length, 80, 'read back at once');
    assert.deepEqual(stored(), {}, 'not stored yet');
    await settled();
    await storage.isStored;
    assert.deepEqual(stored(), { cached_videos: storage.cachedVideos });
  });

  test('session data written during the restore join what is stored', async function (assert) {
    put({ room_codes: { 1: '1234' } }, sessionKey);
    const { session } = await openTab();
    const setup = session.setup();
    session.write('authType', 'saml');
    await setup;
    await session.store.lastWrite;
    assert.deepEqual(stored(sessionKey), { authenticated: {}, authType: 'saml', room_codes: { 1: '1234' } });
  });

  test('a sign-out leaves the volume that a teacher has chosen for the room', async function (assert) {
    const { session } = await startTab();
    session.write('config', { mute: true, volume: 0.3 });
    session.forgetPerson();
    assert.deepEqual(session.read('config'), { volume: 0.3 });
  });

  const broken = () => {
    throw new Error('this browser has no database');
  };
  for (const [place, transaction] of [
    ['entries of their own', IDBDatabase.prototype.transaction],
    ['local storage where the database fails', broken],
  ] as const) {
    test(`the session’s lists move into ${place}, are written when they change, and go when dropped`, async function (assert) {
      const original = IDBDatabase.prototype.transaction;
      IDBDatabase.prototype.transaction = transaction;
      const start = async () => {
        const { store } = (await openTab()).session;
        return { store, record: await store.restore() };
      };
      const user = { id: '1', email: 'ada@example.com', auth_token: 'ada-token' };
      const authenticated = { authenticator: 'authenticator:devise', user };
      const [rooms, emergencies] = [[{ id: '1', name: 'Chemistry Lab' }], [{ id: '5' }]];
      try {
        put({ authenticated, cache: { rooms } }, sessionKey);
        const old = await start();
        await old.store.persist({ ...old.record, cache: { ...old.record.cache, emergencies } });
        await old.store.lists.lastWrite;
        assert.deepEqual(stored(sessionKey), { authenticated });
        await closeTabs();

        const { record, store } = await start();
        assert.deepEqual(record.cache, { rooms, emergencies });
        const writes: string[] = [];
        store.lists.texts = { ...store.lists.texts, write: (key) => void writes.push(key) };
        await store.persist({ ...record, authType: 'saml' });
        await store.persist({ ...record, cache: { ...record.cache, emergencies: [] } });
        await store.lists.lastWrite;
        assert.deepEqual(writes, [`${sessionKey}:emergencies`]);

        await store.persist({ ...record, cache: undefined });
        await store.lists.lastWrite;
        await closeTabs();
        assert.strictEqual((await start()).record.cache, undefined);
      } finally {
        IDBDatabase.prototype.transaction = original;
      }
    });
  }

  test('maps are stored as plain objects, and updates build on each other', async function (assert) {
    const alert = (message: string) =>
      ({ acknowledged_at: null, message: { message }, received_at: '2026-01-01' }) as SeenDeviceAlert;
    const { storage } = await openTab();
    await Promise.all([
      storage.updateMapEntry('device_alerts', '12', alert('fire')),
      storage.updateMapEntry('device_alerts', '13', alert('flood')),
    ]);
    assert.deepEqual(stored().device_alerts, { 12: alert('fire'), 13: alert('flood') });
    assert.deepEqual(storage.getDeviceAlert('13'), alert('flood'));
    assert.deepEqual([...serializableToMap([['a', 1]])], [['a', 1]]);
    assert.strictEqual(serializableToMap('text').size + serializableToMap(5).size, 0);
  });

  test('a text that holds no record starts the settings empty, and they can be written again', async function (assert) {
    localStorage.setItem(storageKey, '{"locale": "fr-');
    const { storage } = await startTab();
    assert.deepEqual(storage.content, {});
    await storage.write('locale', 'en-gb');
    assert.deepEqual(stored(), { locale: 'en-gb' });
  });

  test('a value of the wrong shape costs only itself, and what other versions store stays', async function (assert) {
    put({
      backends: 'https://backend.example',
      saved_users: [ada, null, { email: 'bob@example.com' }],
      expanded_room_groups: 7,
      timer_position: 'middle',
      device_alerts: [['12', { message: { id: 12 } }]],
      locale: 'fr-fr',
      of_a_newer_version: { a: 1 },
      constructor: 'odd',
    });
    const config = { volume: 'loud', mute: true };
    put({ authenticated: { authenticator: 'authenticator:devise' }, identity: {}, room_codes: [], config }, sessionKey);
    const { storage, session } = await startTab();
    assert.deepEqual(storage.savedUsers, [ada]);
    assert.deepEqual(storage.getDeviceAlert('12')?.message.id, '12', 'as earlier versions stored it');
    assert.deepEqual(
      [storage.backends, storage.read('expanded_room_groups'), storage.timerPosition, storage.locale],
      [[], [], 'top_left', 'fr-fr'],
    );
    assert.false(session.isAuthenticated);
    assert.deepEqual([session.read('identity'), session.read('config')], [undefined, { mute: true }]);
    await storage.write('locale', 'en-gb');
    assert.deepEqual([stored().of_a_newer_version, stored().constructor], [{ a: 1 }, 'odd']);
  });

  test('a full disk fails no write, but can be noticed', async function (assert) {
    const { session } = await startTab();
    session.store.texts = { ...session.store.texts, write: () => Promise.reject(new Error('the disk is full')) };
    session.write('room_codes', { 1: '1234' });
    assert.false(await session.store.lastWrite);
    assert.deepEqual(session.read('room_codes'), { 1: '1234' }, 'memory keeps it');
  });

  const origins: [where: string, write: () => Promise<void>][] = [
    [
      'written by the client',
      async () => {
        const { storage, session, platform } = await startTab();
        platform.setConfig('proxy_username', 'ada');
        platform.setConfig('proxy_password', 'proxy-secret', { sensitive: true });
        await storage.write('saved_users', [ada]);
        await storage.write('cached_box_setup', boxSetup);
        await session.store.lastWrite;
        await closeTabs();
      },
    ],
    [
      'left in the clear by an earlier client',
      () => {
        put({ saved_users: [ada], cached_box_setup: boxSetup });
        put({ config: { proxy_username: 'ada', proxy_password: 'proxy-secret' } }, sessionKey);
        return Promise.resolve();
      },
    ],
  ];
  for (const [where, write] of origins) {
    test(`secrets ${where} can't be read in local storage, and are whole at the next start`, async function (assert) {
      await write();
      const { storage, session } = await startTab();
      assert.deepEqual(storage.savedUsers, [ada]);
      assert.deepEqual(storage.read('cached_box_setup'), boxSetup);
      assert.deepEqual(session.read('config'), { proxy_username: 'ada', proxy_password: 'proxy-secret' });

      await storage.write('locale', 'en-gb');
      await session.store.lastWrite;
      assert.notOk(/secret/.exec(JSON.stringify({ ...localStorage })), 'no secret in any text');
      assert.deepEqual(stored(sessionKey).config, { proxy_username: 'ada' });

      await storage.clear();
      await closeTabs();
      assert.deepEqual((await startTab()).storage.content, {}, 'a cleared record leaves no secret behind');
    });
  }

  test('a record that can’t be read at one start keeps its secrets for the next', async function (assert) {
    const { session, platform } = await startTab();
    platform.setConfig('proxy_password', 'proxy-secret', { sensitive: true });
    await session.store.lastWrite;
    await closeTabs();

    const { session: unlucky } = await openTab();
    unlucky.store.texts = { ...unlucky.store.texts, read: () => Promise.reject(new Error('the disk is busy')) };
    await unlucky.setup();
    unlucky.write('authType', 'saml');
    await unlucky.store.lastWrite;
    await closeTabs();

    assert.deepEqual((await startTab()).session.read('config'), { proxy_password: 'proxy-secret' });
  });

  test('a page that can protect nothing keeps its secrets in the record', async function (assert) {
    const { session, platform } = await startTab();
    session.store.secrets = undefined;
    platform.setConfig('proxy_password', 'proxy-secret', { sensitive: true });
    await session.store.lastWrite;
    assert.deepEqual(stored(sessionKey).config, { proxy_password: 'proxy-secret' });
  });

  test('a second tab writes nothing until the first has closed, and then takes over what that one left', async function (assert) {
    const first = await startTab();
    assert.true(await first.tabLock.acquire());
    await first.storage.write('locale', 'fr-fr');

    const second = await startTab();
    assert.false(await second.tabLock.acquire());
    await first.storage.write('locale', 'en-gb');
    first.session.write('authType', 'saml');
    await second.storage.write('onboarding_version', 1);
    second.session.write('needsConfirmation', true);
    await Promise.all([first, second].map(({ session }) => session.store.lastWrite));
    assert.deepEqual([stored(), stored(sessionKey)], [{ locale: 'en-gb' }, { authenticated: {}, authType: 'saml' }]);

    const granted = second.tabLock.wait(() => Promise.all([second.session.reload(), second.storage.reload()]));
    destroy(running.shift()!);
    await granted;
    assert.strictEqual(second.storage.locale, 'en-gb');
    assert.strictEqual(second.session.read('authType'), 'saml');
    await second.storage.write('onboarding_version', 1);
    assert.deepEqual(stored(), { locale: 'en-gb', onboarding_version: 1 });
  });
});
