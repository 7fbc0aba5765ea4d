import type Transition from '@ember/routing/transition';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';

/**
 * Keeps the text of the announcement that the user is writing. Asks the user before leaving the screen would lose the
 * text.
 */
export default class AnnouncementsService extends DuruService {
  @tracked message = '';
  @tracked showDiscardChangesDialog = false;
  /** The transition that was stopped to ask the user whether to discard the text. */
  @tracked discardChangesTransition: Transition | null = null;

  askBefore(transition: Transition) {
    this.showDiscardChangesDialog = true;
    this.discardChangesTransition = transition;
    transition.abort();
  }

  stay = () => {
    this.showDiscardChangesDialog = false;
    this.discardChangesTransition = null;
  };

  handleDiscardChanges = () => {
    if (!this.discardChangesTransition) return;
    // The user discards the announcement's text. Repeat the change of screen that was stopped to ask them.
    this.discardChangesTransition.retry();
    this.forget();
  };

  forget() {
    this.stay();
    this.message = '';
  }
}
