/*
 * Checks that long secrets survive a system credential store that cuts long texts, can be locked
 * and can lose its content. The encrypted store keeps just a short key there and the data
 * elsewhere. Each call of start makes a new client over the same system, so what it reads must
 * have been saved.
 */
import { module, test } from 'qunit';
import type { DesktopApi } from '../../../shells/desktop/api.ts';
import { EncryptedStore } from 'duru/lib/device-storage/secret-store';

const NAME = 'duru:storage:saved_users';
/** The system's own tool silently cuts texts at this length. */
const LONGEST = 6000;

const boxes = (count: number, room: string) =>
  Array.from({ length: count }, (_, index) => ({ id: `${room} ${index}`, profile: { note: 'x'.repeat(500) } }));

/** The credential store of a system, which its user can lock. */
class System {
  isLocked = false;
  texts = new Map<string, string>();

  secrets: DesktopApi['secrets'] = {
    // A locked store answers null, just as it does for an entry it does not have, so a reader
    // cannot tell the two apart.
    get: (name) => Promise.resolve(this.isLocked ? null : (this.texts.get(name) ?? null)),
    set: (name, text) => {
      if (!this.isLocked) this.texts.set(name, text.slice(0, LONGEST));
      return Promise.resolve(!this.isLocked);
    },
  };

  /** Starts the client anew, while this store is open or locked. */
  start(isLocked = false) {
    this.isLocked = isLocked;
    return new EncryptedStore(this.secrets);
  }
}

const read = async (store: EncryptedStore) => JSON.parse((await store.get(NAME)) ?? 'null') as unknown;
const write = (store: EncryptedStore, value: unknown) => store.set(NAME, JSON.stringify(value));

module('Secrets of the desktop application', function (hooks) {
  // The data lives outside the System object and would otherwise carry over from an earlier run.
  hooks.beforeEach(() => new EncryptedStore().delete(NAME));

  test('a long list outlives a locked store, which gets no second key, even if it has lost the first', async function (assert) {
    const system = new System();
    // Sixty boxes with notes of 500 characters make over 30,000 characters, far beyond the 6000
    // that the system keeps.
    const [known, newer] = [boxes(60, 'Gym'), boxes(2, 'Library')];
    await write(system.start(), known);
    assert.true([...system.texts.values()].join().length < 100, 'the system keeps only a key');
    assert.strictEqual(await read(system.start(true)), null);
    assert.deepEqual(await read(system.start()), known);

    // Writing has to work while the key is out of reach, and the newer list must win over the
    // older encrypted one.
    await write(system.start(true), newer);
    assert.deepEqual(await read(system.start(true)), newer);
    await write(system.start(), known);
    assert.deepEqual(await read(system.start()), known);
    assert.strictEqual(system.texts.size, 1);

    system.texts.clear();
    const store = system.start();
    assert.strictEqual(await read(store), null);
    await write(store, newer);
    assert.deepEqual(await read(system.start()), newer);
    // After the loss the list is saved and read back without a new key being put into the system.
    assert.strictEqual(system.texts.size, 0);
  });
});
