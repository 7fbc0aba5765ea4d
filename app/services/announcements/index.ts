import type Transition from '@ember/routing/transition';
import { tracked } from '@glimmer/tracking';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';

/**
 * Keeps the text of the announcement that the user is writing. Asks the user before leaving the screen would lose the
 * text, and raises "stayed" when the user then doesn't leave.
 */
export default class AnnouncementsService extends createTypedEvented<{ stayed: [] }>() {
  @tracked message = '';
  @tracked showDiscardChangesDialog = false;
  /** The transition that was stopped to ask the user whether to discard the text. */
  @tracked discardChangesTransition: Transition | null = null;

  /** Tells whether the question has come by itself, because the client wants to leave the screen and not the user. */
  get isUninvited() {
    return this.discardChangesTransition?.data.isUninvited === true;
  }

  askBefore(transition: Transition) {
    this.showDiscardChangesDialog = true;
    this.discardChangesTransition = transition;
    transition.abort();
  }

  stay = () => {
    this.closeQuestion();
    this.trigger('stayed');
  };

  handleDiscardChanges = () => {
    const transition = this.discardChangesTransition;
    this.forget();
    transition?.retry();
  };

  forget() {
    this.closeQuestion();
    this.message = '';
  }

  closeQuestion() {
    this.showDiscardChangesDialog = false;
    this.discardChangesTransition = null;
  }
}
