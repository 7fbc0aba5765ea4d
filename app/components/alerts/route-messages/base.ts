import { action } from '@ember/object';
import { cached, tracked } from '@glimmer/tracking';
import { formatDistanceToNow } from 'date-fns/formatDistanceToNow';
import DuruComponent from '../../../lib/bases/duru-component.ts';
import type { StoredMessage } from '../../../services/messages/index.ts';

export interface InboxEntry extends Pick<StoredMessage, 'author' | 'avatar' | 'content' | 'id' | 'subject'> {
  publish_at: number;
  /** The message's age as a text, such as "3 days ago". */
  formattedPublishDate: string;
}

function entryOf({ author, avatar, content, id, publish_at, subject }: StoredMessage): InboxEntry {
  const date = Date.parse(publish_at ?? '');
  const isKnown = Number.isFinite(date);
  return {
    author,
    avatar,
    content,
    formattedPublishDate: isKnown ? formatDistanceToNow(date, { addSuffix: true }) : '',
    id,
    publish_at: isKnown ? date : 0,
    subject,
  };
}

/** What the wide and the narrow layout of the inbox have in common. */
export default class RouteMessages extends DuruComponent {
  @tracked selectedMessage: InboxEntry | null = null;
  @tracked sortByAscending = false;

  /** The message that the user has chosen last. An earlier choice may still be waiting for the backend. */
  #wanted?: InboxEntry;

  @cached
  get availableMessages() {
    return this.messages.storedMessages?.map(entryOf) ?? null;
  }

  get messagesUnavailable() {
    return this.availableMessages === null;
  }

  @cached
  get sortedMessages() {
    const oldestFirst = [...(this.availableMessages ?? [])].sort((a, b) => a.publish_at - b.publish_at);
    return this.sortByAscending ? oldestFirst : oldestFirst.reverse();
  }

  get userHasMessages() {
    return this.sortedMessages.length > 0;
  }

  @action
  async handleSelectMessage(message: InboxEntry) {
    this.#wanted = message;
    const record = this.messages.find(message.id);
    try {
      // Saving the record tells the backend that the user has opened the message.
      await record?.save();
    } catch (error) {
      this.logger.warn('failed to mark message as read', { error });
    }
    if (this.isDestroying) return;
    if (this.#wanted === message) this.selectedMessage = message;
    void this.messages.check();
  }

  @action
  async handleDeleteMessage(message: InboxEntry) {
    const record = this.messages.find(message.id);
    try {
      await record?.destroyRecord();
      this.selectedMessage = null;
      this.notifications.show('check', this.t('route_messages.deleted_notification'));
    } catch (error) {
      // The message isn't deleted, but the record is still marked as deleted. Remove this mark, or the next save of the
      // record would delete the message.
      record?.rollbackAttributes();
      this.logger.warn('failed to delete message', { error });
      this.notifications.showWarning(this.t('route_messages.deleted_error_notification'));
    }
    void this.messages.check();
  }

  @action
  handleSwitchSort() {
    this.sortByAscending = !this.sortByAscending;
  }

  @action
  clearSelection() {
    this.selectedMessage = null;
  }
}
