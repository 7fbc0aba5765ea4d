import type { DBSchema } from 'idb';
import { lazyDatabase } from './database.ts';
import { localStorageStore, type KeyValueStore } from './key-value-store.ts';

interface Schema extends DBSchema {
  texts: { key: string; value: string };
}

/**
 * The longest text for local storage, in characters. Local storage has room for about five million, and also holds the
 * settings and the sign-in.
 */
const MOST_IN_LOCAL_STORAGE = 2_000_000;

const openDatabase = lazyDatabase<Schema>('duru_lists', (database) => void database.createObjectStore('texts'));

/**
 * Stores texts of many megabytes in the browser's database. Where this database doesn't work, shorter texts go into
 * local storage, and longer ones can't be stored.
 */
export const largeStore: KeyValueStore = {
  name: 'IndexedDB',
  async read(key) {
    try {
      const text = await (await openDatabase()).get('texts', key);
      if (text !== undefined) return text;
    } catch {
      // If the database didn't work at the last write either, the text is in local storage.
    }
    return localStorageStore.read(key);
  },
  async write(key, text) {
    try {
      await (await openDatabase()).put('texts', text, key);
    } catch (error) {
      if (text.length > MOST_IN_LOCAL_STORAGE) throw error;
      await localStorageStore.write(key, text);
    }
  },
  async remove(key) {
    await localStorageStore.remove(key);
    await openDatabase()
      .then((database) => database.delete('texts', key))
      .catch(() => {});
  },
};
