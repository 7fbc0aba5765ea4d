import type { TextKey } from '../../../lib/texts.ts';
import type { Right } from '../../../services/platform/host/index.ts';
import type IntlService from '../../../services/intl/index.ts';
import type PermissionService from '../../../services/permission/index.ts';

type Texts = IntlService['t'];

export interface RightRow {
  right: Right;
  icon: string;
  heading: TextKey;
  message: TextKey;
  /** The text of the button for granting the right. */
  ask: TextKey;
  status: (t: Texts, isGranted: boolean) => string;
  isGranted: (permission: PermissionService) => boolean;
  /**
   * When the user has pressed the button for granting the right, this button takes its place. It restarts the
   * application if `restarts` is true. Otherwise it closes the dialog.
   */
  afterwards: { button: TextKey; label: TextKey; restarts: boolean };
}

const granted = (status: string | null) => status === 'authorized';

export const RIGHTS: RightRow[] = [
  {
    right: 'accessibility',
    icon: 'touch',
    heading: 'mac_permissions_modal.accessibility_heading',
    message: 'mac_permissions_modal.accessibility_message',
    ask: 'mac_permissions_modal.accessibility_button',
    status: (t, hasAccessibilityPermission) =>
      t('mac_permissions_modal.accessibility_allowed_label_icu', { hasAccessibilityPermission }),
    isGranted: (permission) => granted(permission.getAccessibilityPermission()),
    afterwards: {
      button: 'mac_permissions_modal.accessibility_close_button',
      label: 'mac_permissions_modal.accessibility_close_label',
      restarts: false,
    },
  },
  {
    right: 'microphone',
    icon: 'mic-on',
    heading: 'mac_permissions_modal.microphone_heading',
    message: 'mac_permissions_modal.microphone_message',
    ask: 'mac_permissions_modal.microphone_button',
    status: (t, hasMicrophonePermission) =>
      t('mac_permissions_modal.microphone_allowed_label_icu', { hasMicrophonePermission }),
    isGranted: (permission) => granted(permission.getMicrophonePermission()),
    afterwards: {
      button: 'mac_permissions_modal.microphone_restart_button',
      label: 'mac_permissions_modal.microphone_restart_label',
      restarts: true,
    },
  },
  {
    right: 'screen',
    icon: 'screen-share',
    heading: 'mac_permissions_modal.recording_heading',
    message: 'mac_permissions_modal.recording_message',
    ask: 'mac_permissions_modal.recording_button',
    status: (t, hasScreenCapturePermission) =>
      t('mac_permissions_modal.recording_allowed_label_icu', { hasScreenCapturePermission }),
    isGranted: (permission) => granted(permission.getScreenCapturePermission()),
    afterwards: {
      button: 'mac_permissions_modal.recording_restart_button',
      label: 'mac_permissions_modal.recording_restart_label',
      restarts: true,
    },
  },
  {
    right: 'camera',
    icon: 'video-on',
    heading: 'mac_permissions_modal.camera_heading',
    message: 'mac_permissions_modal.camera_message',
    ask: 'mac_permissions_modal.camera_button',
    status: (t, hasCameraPermission) => t('mac_permissions_modal.camera_allowed_label_icu', { hasCameraPermission }),
    isGranted: (permission) => granted(permission.getCameraPermission()),
    afterwards: {
      button: 'mac_permissions_modal.camera_restart_button',
      label: 'mac_permissions_modal.camera_restart_label',
      restarts: true,
    },
  },
];
