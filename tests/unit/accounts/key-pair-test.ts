import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import type CryptoService from 'duru/services/crypto/index.ts';

const bytes = new TextEncoder().encode('a challenge');

module('The key pair by which boxes know this client', function (hooks) {
  setupTest(hooks);

  const open = indexedDB.open.bind(indexedDB);
  hooks.afterEach(() => void (indexedDB.open = open));

  const cases: [device: string, openDatabase: typeof open][] = [
    ['stores it', open],
    [
      'has no database',
      () => {
        throw new DOMException('not allowed', 'SecurityError');
      },
    ],
  ];
  for (const [device, openDatabase] of cases) {
    test(`a device that ${device} can sign`, async function (assert) {
      indexedDB.open = openDatabase;
      const crypto = this.owner.lookup('service:crypto') as CryptoService;
      const keyPair = await crypto.freshKeyPair();
      await assert.rejects(crypto.sign(bytes), /no key pair/, 'not before the pair has its identity');
      await crypto.adopt(keyPair!, { organisation_id: '1', expires_at: '' });
      assert.strictEqual(await crypto.freshKeyPair(), crypto.keyPair, 'the pair is kept');
      assert.strictEqual((await crypto.sign(bytes)).byteLength, 128);
      await crypto.clear();
      await assert.rejects(crypto.sign(bytes), /no key pair/);
    });
  }
});
