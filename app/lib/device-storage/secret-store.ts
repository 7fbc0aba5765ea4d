import type { DBSchema } from 'idb';
import Logger from '../logger/index.ts';
import { uuid } from '../util/uuid.ts';
import { lazyDatabase } from './database.ts';
import { join } from './join.ts';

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
export interface KeyKeeper {
  get(name: string): Promise<string | null>;
  /**
   * Stores an encryption key under this name. Resolves with false if this fails, for example because the store is
   * locked.
   */
  set(name: string, text: string): Promise<boolean>;
}

interface Sealed {
  iv: Uint8Array<ArrayBuffer>;
  data: ArrayBuffer;
  /**
   * The name under which the `KeyKeeper` stores the key for this secret. If the name is missing, the key is in the
   * browser's database.
   */
  keyName?: string;
}

interface Secret extends Sealed {
  /**
   * Older parts of the secret that the client hadn't read when it wrote this part. It may be able to read them later.
   */
  unread?: Sealed[];
}

interface Schema extends DBSchema {
  /**
   * Holds the browser's own key for the secrets, which is used when the `KeyKeeper`, such as the system's key store, is
   * missing or fails. Also holds the name of the newest key in the `KeyKeeper`.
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

const partsOf = ({ unread = [], ...newest }: Secret): Sealed[] => [...unread, newest];

/**
 * Encrypts secrets and stores them in the browser's database. Without a `KeyKeeper`, the browser holds the key: this
 * page can use the key, but can't read it.
 */
export class EncryptedStore implements SecretStore {
  #logger = Logger.createWithName('EncryptedStore');
  /**
   * For each secret, the stored texts that the client hasn't decrypted yet, for example because their key is locked.
   * `set` keeps them beside the new text.
   */
  #unread = new Map<string, Sealed[]>();
  #keptKey?: Promise<{ key: CryptoKey; keyName: string }>;
  #fetchedKeys = new Map<string, Promise<CryptoKey | undefined>>();

  constructor(private keeper?: KeyKeeper) {}

  async get(name: string) {
    const secret = await (await openDatabase()).get('secrets', name);
    if (!secret) return undefined;
    const texts: string[] = [];
    const unread: Sealed[] = [];
    for (const part of partsOf(secret)) {
      try {
        texts.push(await this.#open(part));
      } catch (error) {
        this.#logger.warn('a secret can’t be read at this start', { name, error });
        unread.push(part);
      }
    }
    this.#unread.set(name, unread);
    return texts.length > 1 ? JSON.stringify(texts.map((text) => JSON.parse(text) as unknown).reduce(join)) : texts[0];
  }

  async set(name: string, text: string) {
    const { key, ...keyName } = await this.#keyForWriting();
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const data = await crypto.subtle.encrypt({ name: ALGORITHM, iv }, key, new TextEncoder().encode(text));
    // Wait until this secret is on the disk, because the caller may then delete its own copy of it.
    const { store, done } = (await openDatabase()).transaction('secrets', 'readwrite', { durability: 'strict' });
    const known = this.#unread.get(name);
    const stored = known ? undefined : await store.get(name);
    const unread = known ?? (stored ? partsOf(stored) : []);
    await store.put({ iv, data, ...keyName, ...(unread.length > 0 && { unread }) }, name);
    await done;
    this.#unread.set(name, unread);
  }

  async delete(name: string) {
    await (await openDatabase()).delete('secrets', name);
    this.#unread.delete(name);
  }

  async #open({ data, iv, keyName }: Sealed) {
    const key = keyName ? await this.#fetchKey(keyName) : await (await openDatabase()).get('keys', KEY);
    if (!key || typeof key === 'string') throw new Error('the key of the secret is missing');
    return new TextDecoder().decode(await crypto.subtle.decrypt({ name: ALGORITHM, iv }, key, data));
  }

  /**
   * Fetches a key from the `KeyKeeper`. Returns undefined while the keeper is locked, or when it doesn't know the key.
   */
  async #fetchKey(keyName: string) {
    const fetching = this.#fetchedKeys.get(keyName) ?? this.#askFor(keyName);
    this.#fetchedKeys.set(keyName, fetching);
    const key = await fetching;
    if (!key) this.#fetchedKeys.delete(keyName);
    return key;
  }

  async #askFor(keyName: string) {
    const text = await this.keeper?.get(keyName).catch(() => null);
    return text ? importKey(text) : undefined;
  }

  async #keyForWriting() {
    if (!this.keeper) return { key: await this.#ownKey() };
    this.#keptKey ??= this.#findKeptKey(this.keeper);
    return this.#keptKey.catch(async () => ({ key: await this.#ownKey() }));
  }

  async #findKeptKey(keeper: KeyKeeper) {
    const database = await openDatabase();
    const known = await database.get('keys', KEPT_KEY);
    const knownKey = typeof known === 'string' && (await this.#fetchKey(known));
    if (knownKey) return { key: knownKey, keyName: known };
    // Give the new key a new name. The earlier key may still exist in a keeper that is only locked, and must not be
    // overwritten.
    const keyName = `key:${uuid()}`;
    const text = btoa(String.fromCharCode(...crypto.getRandomValues(new Uint8Array(32))));
    const isKept = (await keeper.set(keyName, text)) && (await keeper.get(keyName)) === text;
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
