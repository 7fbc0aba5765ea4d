/**
 * Stores texts on this device. A browser answers at once, while the phone and the packaged application answer later.
 * All of them may fail.
 */
export interface KeyValueStore {
  readonly name: string;
  read(key: string): Promise<string | null> | string | null;
  write(key: string, text: string): Promise<void> | void;
  remove(key: string): Promise<void> | void;
}

export const localStorageStore: KeyValueStore = {
  name: 'localStorage',
  read: (key) => localStorage.getItem(key),
  write: (key, text) => localStorage.setItem(key, text),
  remove: (key) => localStorage.removeItem(key),
};

let store = localStorageStore;

/**
 * The phone, desktop and packaged applications can pass a better store than the browser's here. Without an argument,
 * the browser's store is used again.
 */
export function replaceTextStore(other: KeyValueStore = localStorageStore) {
  store = other;
}

export const textStore = () => store;
