import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import { tracked } from '@glimmer/tracking';
import DuruComponent from '../../../lib/bases/duru-component.ts';

/** A screen that starts a poll and then follows its answers. Both such screens extend this class. */
export default class StudentFeedbackScreen extends DuruComponent {
  /** The latest record of the user's own poll. It outlives the poll, so that the class can look at the results. */
  @tracked lastPoll = this.socket.ownInstantPoll;

  constructor(owner: Owner, args: object) {
    super(owner, args);
    const { platform, socket } = this;
    platform.lockOrientation('landscape-primary');
    socket.on('my_poll_started', this.handleMyPollUpdated);
    socket.on('my_poll_updated', this.handleMyPollUpdated);
    registerDestructor(this, () => {
      platform.unlockOrientation();
      socket.off('my_poll_started', this.handleMyPollUpdated);
      socket.off('my_poll_updated', this.handleMyPollUpdated);
    });
  }

  get isPollActive() {
    return this.socket.ownInstantPoll !== null;
  }

  /** The box's report brings up the results, not its reply to the start. */
  handleMyPollUpdated = () => {
    if (this.socket.ownInstantPoll) this.lastPoll = this.socket.ownInstantPoll;
  };

  handleEndPoll = () => this.socket.stopPoll('instant');

  handleNewPoll = () => {
    this.lastPoll = null;
  };
}
