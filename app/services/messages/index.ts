import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import { oneAtATime } from '../../lib/util/oneAtATime.ts';
import type Message from '../../models/message.ts';
import type CurrentUserService from '../current-user/index.ts';
import type NetworkService from '../network/index.ts';
import type StorageService from '../storage/index.ts';
import type StoreService from '../store/index.ts';
import type SyncService from '../sync/index.ts';

/** A message as this device stores it. */
export interface StoredMessage {
  id: string;
  author: string | null;
  avatar: string | null;
  content: string | null;
  deleted_at: string | null;
  opened_at: string | null;
  publish_at: string | null;
  subject: string | null;
}

/** Fetches the user's messages from the backend, and stores them on this device. */
export default class MessagesService extends DuruService {
  @service declare currentUser: CurrentUserService;
  @service declare network: NetworkService;
  @service declare storage: StorageService;
  @service declare store: StoreService;
  @service declare sync: SyncService;

  protected created() {
    this.sync.on('sync_messages', oneAtATime(this.check));
  }

  /**
   * The backend's last list of messages, as it is stored on this device. Is undefined before the first list, and after
   * a failed request for a new one.
   */
  get storedMessages() {
    return this.storage.read('messages');
  }

  /**
   * The records of the stored messages. Never read this during a render, because it puts the messages into the record
   * store.
   */
  get localMessages() {
    return this.storedMessages?.map((message) => this.toRecord(message)) ?? null;
  }

  get userHasUnreadMessages() {
    return this.records.some(({ opened_at }) => !opened_at);
  }

  private get records() {
    return [...this.store.peekAll<Message>('message')];
  }

  check = async () => {
    const isSameParty = this.currentUser.watchParty();
    const isCurrent = () => isSameParty() && !this.isDestroying;
    try {
      const messages = [...(await this.store.query<Message>('message', {}))];
      if (!isCurrent()) return;
      this.unload((record) => !messages.includes(record));
      const list = messages.map((message): StoredMessage => message.serialize({ includeId: true }) as never);
      this.network.retries.report(this.check, true);
      await this.storage.write('messages', list);
    } catch (error) {
      if (!isCurrent()) return;
      this.logger.warn('failed to fetch messages', { error });
      this.network.retries.report(this.check, false);
      await this.storage.write('messages', undefined);
    }
  };

  find(id: string) {
    return this.store.peekRecord<Message>('message', id);
  }

  /** Removes all messages from memory, so that the next user doesn't see them. */
  forget() {
    this.unload(() => true);
  }

  private toRecord(message: StoredMessage) {
    // The record store has the method `normalize`, but its type declarations lack it.
    const { normalize } = this.store as unknown as { normalize: (type: string, plain: object) => never };
    return this.find(message.id) ?? this.store.push<Message>(normalize.call(this.store, 'message', message));
  }

  private unload(isGone: (record: Message) => boolean) {
    // Leave out records that are being saved, because the store refuses to unload them.
    for (const record of this.records) if (isGone(record) && !record.isSaving) record.unloadRecord();
  }
}
