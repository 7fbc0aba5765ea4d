import { service } from '@ember/service';
import type Owner from '@ember/owner';
import BaseStore from 'ember-simple-auth/session-stores/base';
import { storageAnswer, textStore } from '../lib/device-storage/key-value-store.ts';
import type { KeyValueStore } from '../lib/device-storage/key-value-store.ts';
import { valueAt, withValue } from '../lib/device-storage/paths.ts';
import type { Entries } from '../lib/device-storage/paths.ts';
import { secretStore } from '../lib/device-storage/secret-store.ts';
import { secretPaths, withoutMisfits, type StoredValues } from '../lib/device-storage/stored-values.ts';
import Logger from '../lib/logger/index.ts';
import { isPlainRecord } from '../lib/util/isPlainRecord.ts';
import { tryParseJson } from '../lib/util/tryParseJson.ts';
import type TabLockService from '../services/tab-lock/index.ts';

/** Stores a record on the device as one text. Its secrets go to a protected store, if the device has one. */
export default abstract class DuruStorage extends BaseStore {
  @service declare tabLock: TabLockService;

  abstract key: string;
  /** Describes the values that the stored record, such as the session, can contain. */
  abstract values: StoredValues;

  logger = Logger.create(this);
  texts: KeyValueStore = textStore();
  secrets = secretStore();

  /** Resolves with false when the device could not store the last write. */
  lastWrite = Promise.resolve(true);

  /**
   * True when the stored record was read while this tab held the tab lock. Otherwise another tab may have stored a
   * newer record, which this tab must not overwrite.
   */
  protected mayWrite = false;
  /**
   * True if the device couldn't read the stored record at the start. It may be whole all the same, so nothing overwrites
   * it until somebody signs in.
   */
  isUnread = false;
  #protected = new Map<string, string | undefined>();

  constructor(owner: Owner) {
    super(owner);
    Logger.addContext('storeType', this.texts.name);
  }

  /** Never rejects, because a full disk would then undo a sign-in. `lastWrite` tells whether the write has worked. */
  override async persist(record: object = {}) {
    const copy = { ...record };
    await this.#enqueue('persist', async () =>
      storageAnswer(this.texts.write(this.key, JSON.stringify(await this.#withoutSecrets(copy)))),
    );
  }

  override async clear() {
    await this.#enqueue('clear', async () => {
      await storageAnswer(this.texts.remove(this.key));
      this.forgetUnread();
      await this.#withoutSecrets({});
    });
  }

  /** Call this at a sign-out. The next write then also deletes the secrets that this start could not read. */
  forgetUnread() {
    for (const [path, text] of this.#protected) if (text === undefined) this.#protected.delete(path);
  }

  /**
   * Returns the stored record, or what can be read of it. Rejects only when the stored text isn't a valid record. If the
   * device doesn't answer, returns an empty record. The next start then finds the stored one.
   */
  override async restore(): Promise<Entries> {
    const hasLock = await this.tabLock.acquire();
    await this.lastWrite;
    const text = await this.readText().catch((error: unknown) => this.logger.error('restore failed', { error }));
    this.isUnread = text === undefined;
    this.mayWrite = hasLock && !this.isUnread;
    return text === undefined ? {} : this.open(text);
  }

  /** Call this at a sign-in. The next write then replaces the stored record, even if it couldn't be read. */
  replaceUnread() {
    if (!this.isUnread) return;
    this.isUnread = false;
    this.mayWrite = this.tabLock.held;
  }

  /** Turns the stored text into a record, and adds what is stored elsewhere, such as secrets. */
  protected async open(text: string | null): Promise<Entries> {
    const stored: unknown = JSON.parse(text || '{}');
    if (!isPlainRecord(stored)) throw new Error('the stored text holds no record');
    // Without a stored record there are no secrets. Don't look for them, so that the first start is quick.
    return text ? withoutMisfits(await this.#withSecrets(stored), this.values) : stored;
  }

  // The address that a signed-out user wanted must not be stored: see `redirectTargetKey` in the session service.
  override setRedirectTarget() {}
  override getRedirectTarget() {
    return null;
  }
  override clearRedirectTarget() {}

  protected async readText() {
    return storageAnswer(this.texts.read(this.key));
  }

  #enqueue(operation: string, write: () => Promise<void>) {
    if (this.isUnread) this.lastWrite = Promise.resolve(false);
    if (!this.mayWrite) return;
    this.lastWrite = this.lastWrite.then(write).then(
      () => true,
      (error: unknown) => {
        this.logger.error(`${operation} failed`, { error });
        return false;
      },
    );
    return this.lastWrite;
  }

  async #withoutSecrets(record: Entries) {
    let open = record;
    for (const path of secretPaths(this.values)) {
      const value = valueAt(record, path);
      const hidden = await this.#protect(path, value === undefined ? undefined : JSON.stringify(value));
      if (hidden && value !== undefined) open = withValue(open, path, undefined);
    }
    return open;
  }

  /** Stores a secret, such as a password, outside the record. Returns false if that fails, and the record keeps it. */
  async #protect(path: string, text: string | undefined) {
    if (!this.secrets) return false;
    if (this.#protected.has(path) && this.#protected.get(path) === text) return true;
    const name = `${this.key}:${path}`;
    try {
      await (text === undefined ? this.secrets.delete(name) : this.secrets.set(name, text));
      this.#protected.set(path, text);
      return true;
    } catch (error) {
      this.logger.error('protecting a secret failed', { path, error });
      return false;
    }
  }

  async #withSecrets(stored: Entries) {
    const paths = secretPaths(this.values);
    const texts = await Promise.all(paths.map((path) => this.#reveal(path)));
    const record = paths.reduce((open, path, index) => {
      const text = texts[index];
      // If the record itself holds the secret, that one is newer: the protected store didn't work when it was written.
      const isHidden = text !== undefined && valueAt(stored, path) === undefined;
      return isHidden ? withValue(open, path, tryParseJson(text)) : open;
    }, stored);
    if (this.secrets && paths.some((path) => valueAt(stored, path) !== undefined)) void this.persist(record);
    return record;
  }

  async #reveal(path: string) {
    // Create the entry in `#protected` before reading the secret. If the secret can't be read, the next write has no
    // text for it, and would delete the stored secret if there were no entry.
    this.#protected.set(path, undefined);
    try {
      const text = await this.secrets?.get(`${this.key}:${path}`);
      this.#protected.set(path, text);
      return text;
    } catch (error) {
      this.logger.error('reading a secret failed', { path, error });
      return undefined;
    }
  }
}
