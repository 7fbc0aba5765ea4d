import { service } from '@ember/service';
import config from '../config/index.ts';
import { withoutPerson } from '../lib/device-storage/stored-values.ts';
import { SESSION, type SessionData } from '../services/session/data.ts';
import type StorageService from '../services/storage/index.ts';
import DuruStorage from './duru-storage.ts';
import StoredLists from './stored-lists.ts';

/** Stores the session's data on the device. `StoredLists` stores a part of them: the organisation's lists. */
export default class ApplicationStore extends DuruStorage {
  @service declare storage: StorageService;

  key = config.sessionKey;
  values = SESSION;
  lists = new StoredLists(this.key, this.logger);

  override async persist({ cache, ...record }: Partial<SessionData> = {}) {
    if (this.mayWrite) this.lists.write(cache);
    await super.persist(record);
  }

  override async clear() {
    if (this.mayWrite) this.lists.write({});
    await super.clear();
  }

  /** The settings name the backend. Without them, the client would send the user's token to another one. */
  protected override async readText() {
    await this.storage.restore();
    if (this.storage.isUnread) throw new Error('the settings can’t be read');
    return super.readText();
  }

  protected override async open(text: string | null) {
    const record: Partial<SessionData> = await super.open(text);
    // Earlier versions stored the organisation's lists inside this record, as `cache`. If they are still there, use
    // them. The next write stores each list in an entry of its own.
    if (record.authenticated?.authenticator) record.cache ??= await this.lists.read();
    return record;
  }

  override replaceUnread() {
    if (this.isUnread) this.lists.drop();
    super.replaceUnread();
  }

  /** True if the page was closed before a sign-out had ended. Then other data of the user must still be deleted. */
  wasLeft = false;

  override async restore() {
    const record: Partial<SessionData> = await super.restore();
    this.wasLeft = record.isLeaving ?? false;
    return this.wasLeft ? (withoutPerson(record, this.values) as Partial<SessionData>) : record;
  }
}
