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
  hooks.beforeEach(() => new EncryptedStore().delete(NAME));

  test('a long list outlives a locked store, and joins what was written meanwhile', async function (assert) {
    const system = new System();
    const [known, first, second] = [boxes(60, 'Gym'), boxes(1, 'Library'), boxes(2, 'Library')];
    await write(system.start(), known);
    for (const text of system.texts.values()) assert.true(text.length < 100, 'the system keeps only a key');

    const locked = system.start(true);
    assert.strictEqual(await read(locked), null);
    await write(locked, first);
    await write(locked, second);
    const stillLocked = system.start(true);
    assert.deepEqual(await read(stillLocked), second);
    await write(stillLocked, first);

    const open = system.start();
    assert.deepEqual(await read(open), [...known, ...first]);
    await write(open, first);
    assert.deepEqual(await read(system.start()), first, 'what was removed stays away');
  });

  test('a key that the system has lost for good hinders nobody', async function (assert) {
    const system = new System();
    await write(system.start(), boxes(3, 'Gym'));
    system.texts.clear();
    const store = system.start();
    assert.strictEqual(await read(store), null);
    await write(store, boxes(2, 'Library'));
    assert.deepEqual(await read(system.start()), boxes(2, 'Library'));
  });
});
