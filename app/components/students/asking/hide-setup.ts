import type Owner from '@ember/owner';
import DuruComponent from '../../../lib/bases/duru-component.ts';

/**
 * Pauses the teacher's share, so that the class doesn't see how a question is prepared, or what others have answered.
 * Render this there while a share runs. Buttons that lead there have already paused the share. The browser's Back hasn't,
 * nor has the teacher who goes on to the next question, and a share may also begin later.
 */
export default class HideSetup extends DuruComponent {
  constructor(owner: Owner, args: object) {
    super(owner, args);
    void this.hide();
  }

  private async hide() {
    try {
      const pause = await this.platform.loadQuestionPause();
      await pause.hide();
    } catch (error) {
      this.logger.warn('the class may see the next question', { error });
      this.notifications.sorry();
    }
  }
}
