import type Owner from '@ember/owner';
import DuruComponent from '../../../lib/bases/duru-component.ts';

/** The base class of the two screens that start a poll and then show its answers. */
export default abstract class StudentFeedbackScreen extends DuruComponent {
  /** Says whether the screen asks questions from the box's list of templates. */
  abstract hasTemplates: boolean;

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
    const isOurs = lastPoll !== null && Boolean(lastPoll.template_id) === this.hasTemplates;
    return ownInstantPoll ?? (isOurs ? lastPoll : null);
  }

  handleEndPoll = () => this.socket.stopPoll('instant');

  handleNewPoll = () => {
    this.socket.lastPoll = null;
  };
}
