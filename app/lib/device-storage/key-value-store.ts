/** Where a shell keeps texts for good. The phone and the packaged app answer later, a browser at once; all may fail. */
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

/** For shells that have a better place. Without one, the browser's counts again. */
export function replaceTextStore(other: KeyValueStore = localStorageStore) {
  store = other;
}

export const textStore = () => store;
