import type Owner from '@ember/owner';
import DuruComponent from '../../../lib/bases/duru-component.ts';

/**
 * Pauses the teacher's share, so that the class doesn't see how a question is prepared. Render this while a share runs
 * beside that: the share may begin, or come back after a lost link, when the screen is already open.
 */
export default class HideSetup extends DuruComponent {
  constructor(owner: Owner, args: object) {
    super(owner, args);
    void this.platform.hideSetup();
  }
}
