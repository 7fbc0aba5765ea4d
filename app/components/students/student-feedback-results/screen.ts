import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import DuruComponent from '../../../lib/bases/duru-component.ts';

/** A screen that starts a poll and then follows its answers. Both such screens extend this class. */
export default abstract class StudentFeedbackScreen extends DuruComponent {
  /** Whether it asks the questions that the box has ready. */
  abstract hasTemplates: boolean;

  constructor(owner: Owner, args: object) {
    super(owner, args);
    this.platform.lockOrientation('landscape-primary');
    registerDestructor(this, () => this.platform.unlockOrientation());
  }

  get isPollActive() {
    return this.socket.ownInstantPoll !== null;
  }

  /**
   * The running poll, and afterwards the answers to this screen's own questions. The box's report brings them up, not its
   * reply to the start.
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
