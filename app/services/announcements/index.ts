import type Transition from '@ember/routing/transition';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';

/** The text that is being written for the displays. It follows its user from screen to screen. */
export default class AnnouncementsService extends DuruService {
  @tracked message = '';
  @tracked showDiscardChangesDialog = false;
  /** Where the user wanted to go when the question came whether the text may go. */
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
    // While it is kept, the question isn't asked again.
    this.discardChangesTransition.retry();
    this.forget();
  };

  forget() {
    this.stay();
    this.message = '';
  }
}
