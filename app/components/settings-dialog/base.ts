import { htmlSafe } from '@ember/template';
import DuruComponent from '../../lib/bases/duru-component.ts';

export interface SettingsSignature {
  Args: { onClose: () => unknown };
}

/** Who is signed in, as both forms of the settings show it. */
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
}
