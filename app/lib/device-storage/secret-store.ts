import type { DBSchema } from 'idb';
import { lazyDatabase } from './database.ts';

/** Keeps texts that nobody may read off the device. */
export interface SecretStore {
  get(name: string): Promise<string | undefined>;
  set(name: string, text: string): Promise<void>;
  delete(name: string): Promise<void>;
}

interface Sealed {
  iv: Uint8Array<ArrayBuffer>;
  data: ArrayBuffer;
}

interface Schema extends DBSchema {
  keys: { key: string; value: CryptoKey };
  secrets: { key: string; value: Sealed };
}

const KEY = 'main';

const openDatabase = lazyDatabase<Schema>('duru_secrets', (database) => {
  database.createObjectStore('keys');
  database.createObjectStore('secrets');
});

/** For browsers, which have no credential store: the key can be used on this device, but never read. */
export class EncryptedStore implements SecretStore {
  async get(name: string) {
    const database = await openDatabase();
    const sealed = await database.get('secrets', name);
    const key = await database.get('keys', KEY);
    if (!sealed || !key) return undefined;
    const data = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: sealed.iv }, key, sealed.data);
    return new TextDecoder().decode(data);
  }

  async set(name: string, text: string) {
    const key = await this.#key();
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const data = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(text));
    await (await openDatabase()).put('secrets', { iv, data }, name);
  }

  async delete(name: string) {
    await (await openDatabase()).delete('secrets', name);
  }

  async #key() {
    const database = await openDatabase();
    const known = await database.get('keys', KEY);
    if (known) return known;
    const fresh = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
    // Another writer may have made one in the meantime, and may have used it already.
    const { store, done } = database.transaction('keys', 'readwrite');
    const key = (await store.get(KEY)) ?? fresh;
    await store.put(key, KEY);
    await done;
    return key;
  }
}

let store: SecretStore | undefined;

/** For shells that have a better place. Without one, the browser's counts again. */
export function replaceSecretStore(other: SecretStore | undefined) {
  store = other;
}

/** Undefined for a page over plain HTTP, where browsers offer no encryption. */
export function secretStore(): SecretStore | undefined {
  if (isSecureContext) store ??= new EncryptedStore();
  return store;
}
