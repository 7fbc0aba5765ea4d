import { htmlSafe } from '@ember/template';
import DuruComponent from '../../../lib/bases/duru-component.ts';

export interface SettingsSignature {
  Args: { onClose: () => unknown };
}

/** What both forms of the settings share: who is signed in, and which tabs there are. */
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

  /** Many names make small letters. */
  get avatarStyle() {
    return htmlSafe(`--letters:${this.avatarInitials.length}`);
  }

  /** A page in a browser may have nothing to set there. */
  get showPreferences() {
    const { hasToolbar, intlLocales, platform } = this.platform;
    const mayUseToolbar = this.currentUser.videoConfig.browser_toolbar_after_sharing?.max !== 'disabled';
    return platform !== 'browser' || intlLocales.length > 1 || (hasToolbar && mayUseToolbar);
  }

  /** The hidden panel shows after the secret gesture, or always where somebody has set that. */
  showsSecretSettings = (isRevealed: boolean) => isRevealed || this.storage.showSecretSettings;
}
