import type { DBSchema, IDBPDatabase } from 'idb';
import { lazyDatabase } from '../../lib/device-storage/database.ts';
import type PlatformService from './index.ts';

interface Schema extends DBSchema {
  'applet-kv': {
    key: [appletId: string, key: string];
    value: { appletId: string; key: string; value: unknown };
    indexes: { byApplet: string };
  };
  'applet-user-kv': {
    key: [userId: string, appletId: string, key: string];
    value: { appletId: string; key: string; userId: string; value: unknown };
    indexes: { byUser: string; byUserAndApplet: [string, string] };
  };
}

/** The key under which the client stores a screenshot for the whiteboard applet. */
export const SCREENSHOT_KEY = 'annotation-screenshot';

/** The owner of data that must be deleted before anybody may use the storage. */
const NOBODY = 'nobody';

/**
 * The client waits this long for the database to open. The time is long, because after a timeout, a sign-out leaves the
 * user's data on the device.
 */
const TIMEOUT_MS = 60_000;

function createStores(database: IDBPDatabase<Schema>) {
  database.createObjectStore('applet-kv', { keyPath: ['appletId', 'key'] }).createIndex('byApplet', 'appletId');
  const store = database.createObjectStore('applet-user-kv', { keyPath: ['userId', 'appletId', 'key'] });
  store.createIndex('byUser', 'userId');
  store.createIndex('byUserAndApplet', ['userId', 'appletId']);
}

const openDatabase = lazyDatabase<Schema>('duru-applet-storage', createStores, TIMEOUT_MS);

const isNothing = (value: unknown) => value === null || value === undefined;

/**
 * Stores the data of applets on this device, for all users or for one. Applets are web pages that run inside the
 * client, such as the whiteboard. A write resolves when the browser has stored the data.
 *
 * The data of one user can be on the device at a time. They outlast an expired session, and wait for their owner until
 * somebody else signs in. While they can't be deleted, for example on a full disk, nobody else can use the storage.
 */
export default class AppletStorage {
  #deletion?: Promise<void>;

  constructor(private platform: PlatformService) {}

  private get logger() {
    return this.platform.logger;
  }

  private get dataOwner() {
    return this.platform.storage.read('applet_data_owner');
  }

  private set dataOwner(owner: string | undefined) {
    void this.platform.storage.write('applet_data_owner', owner);
  }

  get(appletId: string, key: string) {
    return this.use('get applet storage', { appletId, key }, async (db) => {
      return (await db.get('applet-kv', [appletId, key]))?.value;
    });
  }

  set(appletId: string, key: string, value: unknown) {
    return this.use('set applet storage', { appletId, key }, async (db) => {
      if (isNothing(value)) await db.delete('applet-kv', [appletId, key]);
      else await db.put('applet-kv', { appletId, key, value });
    });
  }

  getByUser(userId: string, appletId: string, key: string) {
    this.logger.debug('getting applet storage by user', { appletId, key, userId });
    return this.use('get applet storage by user', { appletId, key, userId }, async (db) => {
      return (await db.get('applet-user-kv', [userId, appletId, key]))?.value;
    });
  }

  setByUser(userId: string, appletId: string, key: string, value: unknown) {
    this.logger.debug('setting applet storage by user', { appletId, key, userId });
    return this.use('set applet storage by user', { appletId, key, userId }, async (db) => {
      if (isNothing(value)) await db.delete('applet-user-kv', [userId, appletId, key]);
      else await db.put('applet-user-kv', { appletId, key, userId, value });
    });
  }

  getAll() {
    return this.use('get all applet storage', {}, (db) => db.getAll('applet-kv'));
  }

  getAllByUser() {
    return this.use('get all applet storage by user', {}, (db) => db.getAll('applet-user-kv'));
  }

  /** Deletes the data unless they belong to the signed-in user. Rejects while they belong to somebody else. */
  async reserve() {
    const { owner, userId } = this.platform.currentUser;
    await this.platform.storage.restore();
    const isOwn = () => (this.dataOwner ?? NOBODY) === (owner ?? NOBODY);
    // Earlier versions didn't note the owner. Then only the ids in the data tell whose they are.
    if (owner && !isOwn()) await this.forgetPerson(this.dataOwner === undefined ? userId : undefined);
    if (!isOwn()) throw new Error('the data of applets belong to somebody else');
  }

  /** Deletes what applets have stored for any other user, and the screenshot for the whiteboard applet. */
  forgetPerson(keptUserId?: string) {
    return (this.#deletion ??= this.deletePersonal(keptUserId).finally(() => (this.#deletion = undefined)));
  }

  private async deletePersonal(keptUserId?: string) {
    // If the deletion fails, nobody gets these data, not even another guest with the same code.
    if (!keptUserId) this.dataOwner = NOBODY;
    await this.attempt('forget a person', {}, async (db) => {
      const transaction = db.transaction(['applet-kv', 'applet-user-kv'], 'readwrite');
      const [shared, personal] = [transaction.objectStore('applet-kv'), transaction.objectStore('applet-user-kv')];
      for (const id of await personal.getAllKeys()) if (id[0] !== keptUserId) void personal.delete(id);
      for (const id of await shared.getAllKeys()) if (id[1] === SCREENSHOT_KEY) void shared.delete(id);
      await transaction.done;
    });
    this.dataOwner = this.platform.currentUser.owner ?? NOBODY;
  }

  clearAll() {
    return this.attempt('clear all applet storage', {}, async (db) => {
      const transaction = db.transaction(['applet-kv', 'applet-user-kv'], 'readwrite');
      void transaction.objectStore('applet-kv').clear();
      void transaction.objectStore('applet-user-kv').clear();
      await transaction.done;
    });
  }

  /** Reads or writes data for the signed-in user. Waits until the data of another user are gone. */
  private async use<Result>(
    what: string,
    context: Record<string, unknown>,
    operate: (db: IDBPDatabase<Schema>) => Promise<Result>,
  ) {
    return this.attempt(what, context, async (db) => {
      await this.reserve();
      return operate(db);
    });
  }

  private async attempt<Result>(
    what: string,
    context: Record<string, unknown>,
    operate: (db: IDBPDatabase<Schema>) => Promise<Result>,
  ) {
    try {
      return await operate(await openDatabase());
    } catch (error) {
      this.logger.error(`failed to ${what}`, { ...context, error });
      throw error;
    }
  }
}
