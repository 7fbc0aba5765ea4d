/*
 * Describes the check boxes of the preferences as data, with functions that tell whether each is
 * shown, whether it is on and how to switch it. The functions get the tab and read its services
 * when called, so the list itself holds no state. Some values live in `storage`, others in the
 * session's configuration, which is changed through `platform.setConfig`. Two pairs of entries
 * share their name and texts, and their `isShown` conditions keep both of a pair from appearing
 * together.
 */
import { StreamingMethod } from '../../../lib/enums/index.ts';
import type { TextKey } from '../../../lib/texts.ts';
import type PreferencesTab from './index.gts';

/**
 * Each key is looked up twice: in `videoConfig` for the limit and in the session's `config` for
 * the current value.
 */
type ConfigKey = 'automute' | 'browser_toolbar_after_sharing' | 'mac_extended_desktop' | 'windows_extended_desktop';

interface Item {
  /** An accessible name that is the same in all languages, so that other programs can find the check box. */
  name: string;
  label: TextKey;
  description: TextKey;
  isShown: (tab: PreferencesTab) => boolean;
  isOn: (tab: PreferencesTab) => boolean;
  toggle: (tab: PreferencesTab) => unknown;
  /** Returns the reason why the user can't change this setting now, if there is one. */
  obstacle?: (tab: PreferencesTab) => TextKey | null;
}

/**
 * Returns functions for one setting of the client's configuration: whether the organisation allows it, whether it is
 * on, and one that switches it.
 */
const inConfiguration = (key: ConfigKey) => ({
  // A key that is missing from `videoConfig` counts as allowed; only a `max` of 'disabled' hides
  // the setting.
  isAllowed: ({ currentUser }: PreferencesTab) => currentUser.videoConfig[key]?.max !== 'disabled',
  // A missing configuration or value reads as off, so the first toggle then asks for 'enabled'.
  isOn: ({ session }: PreferencesTab) => session.read('config')?.[key] === 'enabled',
  toggle: ({ platform, session }: PreferencesTab) =>
    platform.setConfig(key, session.read('config')?.[key] === 'enabled' ? 'disabled' : 'enabled'),
});

const automute = inConfiguration('automute');
const browserToolbar = inConfiguration('browser_toolbar_after_sharing');
const macDesktop = inConfiguration('mac_extended_desktop');
const windowsDesktop = inConfiguration('windows_extended_desktop');

const EXTENDED_DESKTOP = {
  name: 'Enable Extended Desktop',
  label: 'preferences_tab.extended_desktop_checkbox',
  description: 'preferences_tab.extended_desktop_description',
} as const;

const TOOLBAR = {
  name: 'Automatic Stream Toolbar',
  label: 'preferences_tab.auto_switch_toolbar_checkbox',
  description: 'preferences_tab.auto_switch_toolbar_description',
} as const;

/** The preferences with a check box, from top to bottom. */
export const ITEMS: Item[] = [
  {
    name: 'Open At Login',
    label: 'preferences_tab.open_at_login_checkbox',
    description: 'preferences_tab.open_at_login_description',
    isShown: ({ platform }) => platform.hasOpenAtLogin,
    isOn: ({ storage }) => storage.openAtLogin,
    toggle: ({ platform, storage }) => {
      // Worked out once before the write, so that storage and platform get the same value,
      // whenever the stored one changes.
      const isWanted = !storage.openAtLogin;
      void storage.write('open_at_login', isWanted);
      platform.applyOpenAtLogin(isWanted);
    },
  },
  {
    name: 'Enable Nearby Rooms',
    label: 'preferences_tab.nearby_rooms_checkbox',
    description: 'preferences_tab.nearby_rooms_description',
    isShown: ({ bluetooth, currentUser }) => bluetooth.isSupported && currentUser.enableBluetooth,
    isOn: ({ storage }) => storage.bluetoothEnabled,
    toggle: ({ bluetooth, storage }) => {
      const isWanted = !storage.bluetoothEnabled;
      void storage.write('bluetooth_enabled', isWanted);
      // Scanning follows the switch at once, without waiting for the write to finish.
      if (isWanted) bluetooth.startScanning();
      else bluetooth.stopScanning();
    },
  },
  {
    name: 'Enable Auto Mute',
    label: 'preferences_tab.auto_mute_checkbox',
    description: 'preferences_tab.auto_mute_description',
    ...automute,
    isShown: (tab) => tab.platform.hasModule('audio') && tab.platform.platform === 'windows' && automute.isAllowed(tab),
  },
  {
    ...EXTENDED_DESKTOP,
    ...macDesktop,
    isShown: (tab) =>
      tab.platform.hasModule('extend') &&
      tab.platform.platform === 'mac' &&
      !tab.platform.extendModuleUnsupported &&
      macDesktop.isAllowed(tab),
    // Replaces the `toggle` that the spread brought in, so it must stand after `...macDesktop`.
    toggle: (tab) => {
      macDesktop.toggle(tab);
      // Read after the toggle, to ask for a restart on switching on but not on switching off. This
      // needs `setConfig` to have changed the session's configuration before it returns.
      tab.showRestartModal = macDesktop.isOn(tab);
    },
    obstacle: ({ platform, stream }) =>
      platform.isMacDesktopX86 && stream.streamingMethod === StreamingMethod.NATIVE
        ? 'preferences_tab.intel_mac_extend_warning'
        : null,
  },
  {
    ...EXTENDED_DESKTOP,
    ...windowsDesktop,
    isShown: (tab) =>
      tab.platform.hasModule('extend') && tab.platform.platform === 'windows' && windowsDesktop.isAllowed(tab),
  },
  {
    ...TOOLBAR,
    ...browserToolbar,
    isShown: (tab) => tab.platform.hasToolbar && tab.platform.hasBrowserToolbar && browserToolbar.isAllowed(tab),
  },
  {
    ...TOOLBAR,
    // Stands in for the entry above where there is no browser toolbar. Its value lives in
    // `storage`, and no limit from `videoConfig` applies.
    isShown: ({ platform }) => platform.hasToolbar && !platform.hasBrowserToolbar,
    isOn: ({ storage }) => storage.toolbarAfterSharing,
    toggle: ({ storage }) => storage.write('toolbar_after_sharing', !storage.toolbarAfterSharing),
  },
];
