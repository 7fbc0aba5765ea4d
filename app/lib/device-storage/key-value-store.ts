import { inTime } from '../util/inTime.ts';

const TIMEOUT_MS = 5000;

/**
 * Stores texts on this device. Some stores answer at once, such as the browser's local storage, and others answer
 * later. All of them may fail.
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
 * The phone and the packaged application pass a store of their own here. Without an argument, the browser's local
 * storage is used again.
 */
export function replaceTextStore(other: KeyValueStore = localStorageStore) {
  store = other;
}

export const textStore = () => store;

/** Some devices never answer. Neither the start nor a sign-in waits for their storage longer than this. */
export const storageAnswer = <Answer>(answer: Answer | Promise<Answer>) => inTime(Promise.resolve(answer), TIMEOUT_MS);
