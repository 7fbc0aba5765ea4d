import { action } from '@ember/object';
import type Owner from '@ember/owner';
import { tracked } from '@glimmer/tracking';
import DuruComponent from '../../../lib/bases/duru-component.ts';
import type { InstantPoll } from '../../../services/socket/index.ts';

/** The base class of the two screens that start a poll and then show its answers. */
export default abstract class StudentFeedbackScreen extends DuruComponent {
  /** Says whether the screen asks questions from the box's list of templates. */
  abstract hasTemplates: boolean;

  /** The poll whose answers no longer show, because the user prepares the next one. They come back with the screen. */
  @tracked private putAside: InstantPoll | null = null;

  constructor(owner: Owner, args: object) {
    super(owner, args);
    this.platform.holdOrientation(this, 'landscape-primary');
  }

  get isPollActive() {
    return this.socket.ownInstantPoll !== null;
  }

  /**
   * The running poll, or else the last poll if it was asked from this screen. The results show as soon as the box
   * reports the poll, even before the box has replied to the request to start it.
   */
  get poll() {
    const { lastPoll, ownInstantPoll } = this.socket;
    const isOurs =
      lastPoll !== null && lastPoll !== this.putAside && Boolean(lastPoll.template_id) === this.hasTemplates;
    return ownInstantPoll ?? (isOurs ? lastPoll : null);
  }

  handleEndPoll = () => this.socket.stopPoll('instant');

  @action
  handleNewPoll() {
    this.putAside = this.socket.lastPoll;
  }
}
