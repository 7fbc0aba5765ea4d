import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import { next } from '@ember/runloop';
import { tracked } from '@glimmer/tracking';
import DuruComponent from './duru-component.ts';

/** The base of buttons whose dialog is loaded later than the button: at the latest when the user opens it. */
export default abstract class LateDialog<Signature, Dialog> extends DuruComponent<Signature> {
  /** The component of the button's dialog. Is undefined while the dialog is closed. */
  @tracked Dialog?: Dialog;

  constructor(owner: Owner, args: object) {
    super(owner, args);
    // The button can disappear while its dialog is open, for example when the user signs out in the dialog. Tell the
    // header service then that the dialog has closed.
    registerDestructor(this, () => {
      if (this.Dialog) next(this.header.dialogClosed);
    });
  }

  abstract load: () => Promise<Dialog>;

  get isOpen() {
    return this.Dialog !== undefined;
  }

  toggle = () => (this.Dialog ? this.close() : this.open());

  private async open() {
    try {
      const Dialog = await this.load();
      if (this.isDestroying || this.Dialog) return;
      this.Dialog = Dialog;
      this.header.dialogOpened();
    } catch (error) {
      this.logger.warn('a dialog could not be loaded', { error });
      this.notifications.sorry();
    }
  }

  close = () => {
    if (this.Dialog) this.header.dialogClosed();
    this.Dialog = undefined;
  };
}
