import { largeStore } from '../lib/device-storage/large-store.ts';
import { recordsP } from '../lib/device-storage/shapes.ts';
import type Logger from '../lib/logger/index.ts';
import { validate } from '../lib/validation/index.ts';
import type { CachedLists } from '../services/session/data.ts';

type Name = keyof CachedLists;

const NAMES: Name[] = [
  'rooms',
  'room_groups',
  'announcement_groups',
  'video_announcement_groups',
  'emergencies',
  'emergencyTypes',
];

/**
 * The organisation's lists can be megabytes long, and the rest of the session data changes often. So each list has an
 * entry of its own, which is written only when the list has been replaced.
 */
export default class StoredLists {
  texts = largeStore;

  /** Resolves with false when the device could not store the last write. */
  lastWrite = Promise.resolve(true);

  /**
   * The organisation's lists as they were last read, or last passed to `write`. By comparing with them, `write` finds
   * the lists that have been replaced.
   */
  #stored: CachedLists = {};
  /** Is true when `drop` has deleted the stored lists, although they are still in memory. */
  #isDropped = false;

  constructor(
    private key: string,
    private logger: Logger,
  ) {}

  /** Reads the organisation's stored lists, such as its rooms. Resolves with undefined when none is stored. */
  async read(): Promise<CachedLists | undefined> {
    await this.lastWrite;
    const lists = await Promise.all(NAMES.map((name) => this.readOne(name)));
    const found = NAMES.flatMap((name, index) => (lists[index] ? [[name, lists[index]]] : []));
    this.#stored = Object.fromEntries(found) as CachedLists;
    return found.length > 0 ? { ...this.#stored } : undefined;
  }

  write(lists: CachedLists = {}) {
    const changed = NAMES.filter((name) => lists[name] !== this.#stored[name]);
    if (changed.length === 0) return;
    const replaced = this.#isDropped ? NAMES : changed;
    this.#isDropped = false;
    const stored = (this.#stored = { ...lists });
    const write = async () => {
      for (const name of replaced) {
        const list = stored[name];
        await (list ? this.texts.write(this.entry(name), JSON.stringify(list)) : this.texts.remove(this.entry(name)));
      }
      return true;
    };
    this.lastWrite = this.lastWrite.then(write).catch((error: unknown) => {
      this.logger.error('storing lists failed', { error });
      return false;
    });
  }

  /**
   * Deletes the stored lists, if the device couldn't store all of them or they belong to the last user. As soon as a list
   * is replaced, all are stored again.
   */
  drop() {
    this.#isDropped = true;
    const remove = async () => {
      for (const name of NAMES) await this.texts.remove(this.entry(name));
      return true;
    };
    this.lastWrite = this.lastWrite.then(remove).catch(() => false);
  }

  private async readOne(name: Name) {
    try {
      const text = await this.texts.read(this.entry(name));
      return text ? validate(JSON.parse(text), recordsP) : null;
    } catch (error) {
      this.logger.warn('reading a list failed', { name, error });
      return null;
    }
  }

  private entry(name: Name) {
    return `${this.key}:${name}`;
  }
}
