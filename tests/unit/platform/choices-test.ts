/*
 * Follows what happens when the user changes a setting or the backend. Doubles of the cloud, user
 * and router services write their calls into one shared list, so the tests can compare both the
 * calls and their order. The platform service is the real one, with its storage emptied before
 * each test.
 */
import Service from '@ember/service';
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import config from 'duru/config/index';
import Logger from 'duru/lib/logger/index';
import type PlatformService from 'duru/services/platform/index';

const [defaultBackend] = config.defaultBackends;

module('What the user chooses for this client', function (hooks) {
  setupTest(hooks);

  let platform: PlatformService;
  let steps: unknown[];

  // The doubles are registered before the platform is looked up, because a service that has
  // already been created would not be replaced by them.
  hooks.beforeEach(async function () {
    steps = [];
    this.owner.register(
      'service:cloud',
      class extends Service {
        sendEvent(name: string, data: object) {
          steps.push([name, data]);
        }
      },
    );
    this.owner.register(
      'service:current-user',
      class extends Service {
        invalidateOrganisation() {
          // The backend is read at the moment of the call. The step "leaves" with the new address
          // therefore proves that the platform had already switched when the organisation was
          // dropped.
          steps.push(`leaves ${platform.backend}`);
        }
      },
    );
    this.owner.register(
      'service:router',
      class extends Service {
        refresh() {
          steps.push('refresh');
        }
      },
    );
    platform = this.owner.lookup('service:platform') as PlatformService;
    await platform.storage.restore();
    // Stored choices outlast a test, so what restore has brought back is cleared before the next
    // one begins.
    await platform.storage.clear();
  });

  test('each choice is told to the box, and to the backend when it is new and the user’s own', function (assert) {
    const { session } = platform;
    platform.on('set_config', () => steps.push('set_config'));
    platform.setConfig('resolution', '720');
    assert.deepEqual(steps, ['set_config', ['set_config', { key: 'resolution', value: '720' }]]);

    steps = [];
    // The mark is removed so that the check below can only find one set by the two calls that
    // follow. The first repeats the value 720 and the second asks to skip the cloud, so the box
    // hears of both and the backend of neither.
    session.write('video_config_set_at', undefined);
    platform.setConfig('resolution', '720');
    platform.setConfig('resolution', undefined, { skipCloud: true });
    assert.deepEqual(steps, ['set_config', 'set_config']);
    assert.ok(session.read('video_config_set_at'), 'chosen here just now, also where nothing changed');

    steps = [];
    session.write('video_config_set_at', undefined);
    // The event goes out as usual, but the backend and the log must not receive the value itself.
    // This key also leaves the time of the video settings unset.
    platform.setConfig('proxy_password', 'proxy-secret', { sensitive: true });
    assert.deepEqual(steps, ['set_config', ['set_config', { key: 'proxy_password', value: 'REDACTED' }]]);
    assert.notOk(JSON.stringify(Logger.dump()).includes('proxy-secret'));
    assert.strictEqual(session.read('video_config_set_at'), undefined);
  });

  test('a backend added by hand serves until the default one is back', async function (assert) {
    const url = 'https://backend.school.example';
    assert.true(platform.isDefaultBackend);
    // The entry has nothing but an address, which then serves as its name, relay and sync address
    // as well.
    await platform.storage.write('backends', [{ url }]);
    assert.deepEqual(
      platform.backends.map(({ name }) => name),
      [...config.defaultBackends.map(({ name }) => name), url],
    );

    await platform.setBackend(url);
    assert.deepEqual(steps, [`leaves ${url}`, 'refresh']);
    const { backend, backendName, backendRelay, backendSync, backendWildcardCert } = platform;
    assert.deepEqual(
      [backend, backendName, backendRelay, backendSync, backendWildcardCert],
      [url, url, url, url, false],
    );

    // An address that is on no list still becomes the backend, but is called Unknown and borrows
    // the relay of the default one.
    await platform.setBackend('https://unlisted.example');
    assert.deepEqual([platform.backendName, platform.backendWildcardCert], ['Unknown', true]);
    assert.strictEqual(platform.backendRelay, defaultBackend.relay);

    await platform.resetBackend();
    assert.true(platform.isDefaultBackend);
    assert.strictEqual(platform.storage.read('backend'), defaultBackend.url);
  });
});
