import type { DBSchema, IDBPDatabase } from 'idb';
import { lazyDatabase } from '../../lib/device-storage/database.ts';
import { isUser } from '../current-user/party.ts';
import type PlatformService from './index.ts';

interface Schema extends DBSchema {
  'applet-kv': {
    key: [appletId: string, key: string];
    value: { appletId: string; key: string; value: unknown };
    indexes: { byApplet: string };
  };
  'applet-user-kv': {
    /** `userId` is the `owner` of the current user. */
    key: [userId: string, appletId: string, key: string];
    value: { appletId: string; key: string; userId: string; value: unknown };
    indexes: { byUser: string; byUserAndApplet: [string, string] };
  };
}

/** The key under which the client stores a screenshot for the whiteboard applet. */
export const SCREENSHOT_KEY = 'annotation-screenshot';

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
 */
export default class AppletStorage {
  constructor(private platform: PlatformService) {}

  private get logger() {
    return this.platform.logger;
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

  getAllByUser(userId: string) {
    return this.use('get all applet storage by user', { userId }, (db) =>
      db.getAllFromIndex('applet-user-kv', 'byUser', userId),
    );
  }

  /**
   * Deletes the screenshot for the whiteboard applet, and what applets have stored for guests, who share their codes.
   * After a sign-out, also deletes what they have stored for users.
   */
  forgetPerson(hasSignedOut: boolean) {
    return this.use('forget a person', {}, async (db) => {
      const transaction = db.transaction(['applet-kv', 'applet-user-kv'], 'readwrite');
      const [shared, personal] = [transaction.objectStore('applet-kv'), transaction.objectStore('applet-user-kv')];
      for (const id of await personal.getAllKeys()) if (hasSignedOut || !isUser(id[0])) void personal.delete(id);
      for (const id of await shared.getAllKeys()) if (id[1] === SCREENSHOT_KEY) void shared.delete(id);
      await transaction.done;
    });
  }

  clearAll() {
    return this.use('clear all applet storage', {}, async (db) => {
      const transaction = db.transaction(['applet-kv', 'applet-user-kv'], 'readwrite');
      void transaction.objectStore('applet-kv').clear();
      void transaction.objectStore('applet-user-kv').clear();
      await transaction.done;
    });
  }

  private async use<Result>(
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
