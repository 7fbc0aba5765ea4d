/*
 * Checks that the storage service merges writes made before its restore with what the device
 * already holds. The test fills localStorage first, then looks the service up and writes at once,
 * so the order of these steps is what it is about.
 */
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import config from 'duru/config/index';
import { secretStore } from 'duru/lib/device-storage/secret-store';
import type StorageService from 'duru/services/storage/index';

const KEY = config.storageKey;
/**
 * A missing entry reads as an empty record.
 */
const stored = (key = KEY) => JSON.parse(localStorage.getItem(key) ?? '{}') as Record<string, unknown>;
const put = (record: object, key = KEY) => localStorage.setItem(key, JSON.stringify(record));

module('Settings and session data on the device', function (hooks) {
  setupTest(hooks);

  hooks.beforeEach(async function () {
    localStorage.clear();
    // Clearing localStorage doesn't reach the secret store, so its entries are deleted one by one.
    // Where there is no such store, the call is skipped.
    for (const name of [
      `${KEY}:saved_users`,
      `${KEY}:cached_box_setup`,
      `${config.sessionKey}:config.proxy_password`,
    ]) {
      await secretStore()?.delete(name);
    }
  });

  test('writes made before the restore neither get lost nor hide what is stored', async function (assert) {
    put({ locale: 'fr-fr', onboarding_version: 3 });
    const storage = this.owner.lookup('service:storage') as StorageService;
    storage.on('open_at_login', () => assert.step(`heard of ${storage.openAtLogin}`));
    // Both writes start before either is awaited. Afterwards the new locale wins over fr-fr, and
    // the untouched onboarding_version survives.
    const writes = [storage.setUnknownProperty('open_at_login', false), storage.setUnknownProperty('locale', 'en-gb')];
    assert.true(storage.openAtLogin, 'the default, until the restore');
    await Promise.all(writes);
    assert.deepEqual(stored(), { locale: 'en-gb', onboarding_version: 3, open_at_login: false });
    assert.verifySteps(['heard of false']);

    // Undefined removes the key, and listeners hear the default that takes its place.
    const removal = storage.setUnknownProperty('open_at_login', undefined);
    assert.true(storage.openAtLogin, 'read back at once, the default again');
    await removal;
    assert.false('open_at_login' in stored());
    assert.verifySteps(['heard of true']);
  });
});
