import type { DBSchema } from 'idb';
import Logger from '../logger/index.ts';
import { uuid } from '../util/uuid.ts';
import { lazyDatabase } from './database.ts';

/** Stores JSON texts in encrypted form. */
export interface SecretStore {
  get(name: string): Promise<string | undefined>;
  set(name: string, text: string): Promise<void>;
  delete(name: string): Promise<void>;
}

/**
 * Stores encryption keys outside of the browser's database, for example in the system's key store. Such a store may be
 * locked at one start of the client, and open at the next.
 */
interface KeyKeeper {
  get(name: string): Promise<string | null>;
  /**
   * Stores an encryption key under this name. Resolves with false if this fails, for example because the store is
   * locked.
   */
  set(name: string, text: string): Promise<boolean>;
}

interface Secret {
  iv: Uint8Array<ArrayBuffer>;
  data: ArrayBuffer;
  /**
   * The name under which the `KeyKeeper` stores the key for this secret. If the name is missing, the key is in the
   * browser's database.
   */
  keyName?: string;
}

interface Schema extends DBSchema {
  /**
   * Holds the browser's own key for the secrets, which is used when the `KeyKeeper`, such as the system's key store, is
   * missing or locked. Also holds the name of the key in the `KeyKeeper`.
   */
  keys: { key: string; value: CryptoKey | string };
  secrets: { key: string; value: Secret };
}

const KEY = 'main';
const KEPT_KEY = 'kept';
const ALGORITHM = 'AES-GCM';
const USES: KeyUsage[] = ['encrypt', 'decrypt'];

const openDatabase = lazyDatabase<Schema>('duru_secrets', (database) => {
  database.createObjectStore('keys');
  database.createObjectStore('secrets');
});

const importKey = (text: string) =>
  crypto.subtle.importKey(
    'raw',
    Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0)),
    ALGORITHM,
    false,
    USES,
  );

/**
 * Encrypts secrets and stores them in the browser's database. Without a `KeyKeeper`, the browser holds the key: this
 * page can use the key, but can't read it.
 */
export class EncryptedStore implements SecretStore {
  #logger = Logger.createWithName('EncryptedStore');
  #kept?: Promise<{ key: CryptoKey; keyName?: string }>;

  constructor(private keeper?: KeyKeeper) {}

  /** Resolves with undefined if there is no such secret, or if its key can't be read at this start. */
  async get(name: string) {
    const secret = await (await openDatabase()).get('secrets', name);
    if (!secret) return undefined;
    const { data, iv, keyName } = secret;
    try {
      const key = keyName === undefined ? await this.#ownKey() : await this.#fetchKey(keyName);
      return new TextDecoder().decode(await crypto.subtle.decrypt({ name: ALGORITHM, iv }, key, data));
    } catch (error) {
      this.#logger.warn('a secret can’t be read at this start', { name, error });
      return undefined;
    }
  }

  async set(name: string, text: string) {
    this.#kept ??= this.#keptKey();
    // Tokens must not lie in the clear while the keeper is locked, so the browser's own key stands in.
    const { key, ...keyName } = await this.#kept.catch(async () => ({ key: await this.#ownKey() }));
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const data = await crypto.subtle.encrypt({ name: ALGORITHM, iv }, key, new TextEncoder().encode(text));
    // Wait until this secret is on the disk, because the caller may then delete its own copy of it.
    const { store, done } = (await openDatabase()).transaction('secrets', 'readwrite', { durability: 'strict' });
    await store.put({ iv, data, ...keyName }, name);
    await done;
  }

  async delete(name: string) {
    await (await openDatabase()).delete('secrets', name);
  }

  async #fetchKey(keyName: string) {
    const text = await this.keeper?.get(keyName);
    if (!text) throw new Error('the key is missing or locked');
    return importKey(text);
  }

  /** Fetches the keeper's key, which is made only once: a locked keeper looks like one that has lost it. */
  async #keptKey() {
    if (!this.keeper) throw new Error('only the browser holds a key');
    const database = await openDatabase();
    const known = await database.get('keys', KEPT_KEY);
    if (typeof known === 'string') return { key: await this.#fetchKey(known), keyName: known };
    const keyName = `key:${uuid()}`;
    const text = btoa(String.fromCharCode(...crypto.getRandomValues(new Uint8Array(32))));
    const isKept = (await this.keeper.set(keyName, text)) && (await this.keeper.get(keyName)) === text;
    if (!isKept) throw new Error('the key could not be stored');
    await database.put('keys', keyName, KEPT_KEY);
    return { key: await importKey(text), keyName };
  }

  async #ownKey() {
    const database = await openDatabase();
    const known = await database.get('keys', KEY);
    if (known instanceof CryptoKey) return known;
    const fresh = await crypto.subtle.generateKey({ name: ALGORITHM, length: 256 }, false, USES);
    // Another tab may have stored a key in the meantime, and may have encrypted secrets with it. Then use the other
    // tab's key.
    const { store, done } = database.transaction('keys', 'readwrite');
    const stored = await store.get(KEY);
    const key = stored instanceof CryptoKey ? stored : fresh;
    await store.put(key, KEY);
    await done;
    return key;
  }
}

let store: SecretStore | undefined;

/** The desktop application passes a store of its own here. With undefined, the browser's store is used again. */
export function replaceSecretStore(other: SecretStore | undefined) {
  store = other;
}

/** Returns the store for secrets, or undefined if the browser offers this page no encryption, as over plain HTTP. */
export function secretStore(): SecretStore | undefined {
  if (isSecureContext) store ??= new EncryptedStore();
  return store;
}
