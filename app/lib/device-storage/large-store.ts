import type { DBSchema } from 'idb';
import { lazyDatabase } from './database.ts';
import { localStorageStore, type KeyValueStore } from './key-value-store.ts';

interface Schema extends DBSchema {
  texts: { key: string; value: string };
}

/** In characters. Local storage has room for about five million, and the settings and the sign-in need it too. */
const MOST_IN_LOCAL_STORAGE = 2_000_000;

const openDatabase = lazyDatabase<Schema>('duru_lists', (database) => void database.createObjectStore('texts'));

/** For texts of many megabytes. Where IndexedDB doesn't work, local storage takes the shorter ones. */
export const largeStore: KeyValueStore = {
  name: 'IndexedDB',
  async read(key) {
    try {
      const text = await (await openDatabase()).get('texts', key);
      if (text !== undefined) return text;
    } catch {
      // The text is in local storage when the database did not work at its last write either.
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
