import type Transition from '@ember/routing/transition';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';

export interface SentAnnouncement {
  id: string;
  message: string;
  displays: number;
  duration: number;
}

/**
 * Keeps the text of the announcement that the user is writing. Asks the user before leaving the screen would lose the
 * text. Also keeps the text that was sent last, so that the user can end it from any later visit to the screen.
 */
export default class AnnouncementsService extends DuruService {
  @tracked message = '';
  @tracked showDiscardChangesDialog = false;
  /** The transition that was stopped to ask the user whether to discard the text. */
  @tracked discardChangesTransition: Transition | null = null;
  /** The last text that this client has sent. Is null after its time, and after the user has ended it. */
  @tracked sent: SentAnnouncement | null = null;

  #end?: number;

  keepSent(announcement: SentAnnouncement | null) {
    window.clearTimeout(this.#end);
    this.sent = announcement;
    if (announcement) this.#end = window.setTimeout(() => this.keepSent(null), announcement.duration * 1000);
  }

  willDestroy() {
    super.willDestroy();
    window.clearTimeout(this.#end);
  }

  /**
   * Tells whether the question has come by itself, because the client wants to leave the screen and not the user. The
   * room's route notes this on the transition.
   */
  get isUninvited() {
    return this.discardChangesTransition?.data.isUninvited === true;
  }

  askBefore(transition: Transition) {
    this.showDiscardChangesDialog = true;
    this.discardChangesTransition = transition;
    transition.abort();
  }

  handleDiscardChanges = () => {
    const transition = this.discardChangesTransition;
    this.discard();
    transition?.retry();
  };

  private discard() {
    this.closeQuestion();
    this.message = '';
  }

  /** The next user must find neither the text nor the button that ends it. */
  forget() {
    this.discard();
    this.keepSent(null);
  }

  closeQuestion = () => {
    this.showDiscardChangesDialog = false;
    this.discardChangesTransition = null;
  };
}
