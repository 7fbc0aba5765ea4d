import { htmlSafe } from '@ember/template';
import DuruComponent from '../../../lib/bases/duru-component.ts';

export interface SettingsSignature {
  Args: { onClose: () => unknown };
}

/** What the two layouts of the settings have in common: the one for phones, and the one for computers and tablets. */
export default class SettingsDialog extends DuruComponent<SettingsSignature> {
  get userName() {
    return this.currentUser.name;
  }

  get userEmail() {
    return this.currentUser.user?.email ?? '';
  }

  get organisationName() {
    return this.session.read('organisation')?.name ?? '';
  }

  get avatarInitials() {
    return this.userName
      .split(' ')
      .map((word) => word.charAt(0).toUpperCase())
      .join('');
  }

  /** The initials get smaller when the user has many names. */
  get avatarStyle() {
    return htmlSafe(`--letters:${this.avatarInitials.length}`);
  }

  /** Is false only in a browser where the user can choose neither the language nor the toolbar for shares. */
  get showPreferences() {
    const { hasToolbar, intlLocales, platform } = this.platform;
    const mayUseToolbar = this.currentUser.videoConfig.browser_toolbar_after_sharing?.max !== 'disabled';
    return platform !== 'browser' || intlLocales.length > 1 || (hasToolbar && mayUseToolbar);
  }

  /** The hidden panel shows after the secret gesture, or always if the user has chosen that in the panel. */
  showsSecretSettings = (isRevealed: boolean) => isRevealed || this.storage.showSecretSettings;
}
