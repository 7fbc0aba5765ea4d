import { action } from '@ember/object';
import DuruComponent from '../../../lib/bases/duru-component.ts';
import { hasScreen } from '../../../screens.ts';

/** The common base of the header's layouts for computers and for phones. */
export default class PageHeader<Signature = unknown> extends DuruComponent<Signature> {
  get hasBoxSetup() {
    const { boxSetupProfiles, displayActivationProfiles } = this.currentUser;
    const canSetUp = this.platform.hasBoxSetup && boxSetupProfiles.length > 0;
    return hasScreen('box-setup') && (canSetUp || displayActivationProfiles.length > 0);
  }

  get hasMessages() {
    return this.currentUser.enableMessages;
  }

  get messagesIcon() {
    return this.messages.userHasUnreadMessages ? 'unread-messages' : 'message';
  }

  /** Screen readers say this with the button, because they can't read the mark on its icon. */
  get messagesState() {
    return this.messages.userHasUnreadMessages ? this.t('page_header_desktop.unread_label') : undefined;
  }

  get hasSavedUsers() {
    return this.storage.savedUsersForBackend.length > 0;
  }

  @action
  switchUser() {
    return this.platform.switchUser('next');
  }

  @action
  goToAnnouncements() {
    this.router.transitionTo(this.socket.room ? 'home.rooms.room.announcements' : 'home.announcements');
  }

  @action
  goToBoxSetup() {
    this.router.transitionTo('box-setup', 'profile');
  }

  @action
  goToMessages() {
    this.router.transitionTo('home.messages');
  }
}
