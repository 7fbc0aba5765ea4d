import type { ComponentLike } from '@glint/template';
import type { TextKey } from '../../../lib/texts.ts';
import InternalSettingsTab from '../internal-settings-tab/index.gts';
import PreferencesTab from '../preferences-tab/index.gts';
import RoomSettingsTab from '../room-settings-tab/index.gts';
import StreamSettingsTab from '../stream-settings-tab/index.gts';
import type SettingsDialog from './base.ts';
import type { SettingsSignature } from './base.ts';

interface Tab {
  id: 'streamSettings' | 'roomSettings' | 'preferences' | 'internalSettings';
  /** The id of the tab on phones. It is also the text on the tab, with a capital letter, and isn't translated. */
  mobileId: string;
  icon: string;
  /** An accessible name that is the same in all languages, so that other programs can find the tab's button. */
  name: string;
  button: TextKey;
  isShown: (dialog: SettingsDialog) => boolean;
  Content: ComponentLike<SettingsSignature>;
}

/** The tabs of the settings, in their order. */
export const TABS: Tab[] = [
  {
    id: 'streamSettings',
    mobileId: 'video',
    icon: 'display-settings',
    name: 'Video Settings',
    button: 'settings_dialog_desktop.video_button',
    isShown: () => true,
    Content: StreamSettingsTab,
  },
  {
    id: 'roomSettings',
    mobileId: 'room',
    icon: 'room-settings',
    name: 'Room Settings',
    button: 'settings_dialog_desktop.room_button',
    isShown: ({ currentUser }) => currentUser.isPresenter,
    Content: RoomSettingsTab,
  },
  {
    id: 'preferences',
    mobileId: 'preferences',
    icon: 'sliders',
    name: 'Preferences',
    button: 'settings_dialog_desktop.preferences_button',
    isShown: ({ showPreferences }) => showPreferences,
    Content: PreferencesTab,
  },
  {
    id: 'internalSettings',
    mobileId: 'internal',
    icon: 'spanner',
    name: 'Internal',
    button: 'settings_dialog_desktop.internal_button',
    isShown: ({ currentUser }) => currentUser.isInternalUser,
    Content: InternalSettingsTab,
  },
];
