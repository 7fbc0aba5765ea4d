import { DOWNLOAD_PAGE } from '../../../config/index.ts';
import { sleep } from '../../../lib/util/sleep.ts';
import type { EmergencySyncPayload } from '../../../services/sync/messages.ts';
import type SecretSettings from './index.gts';

const CRASH_AFTER_MS = 3000;

/** The invented alert that the tools "Trigger Client Alert" and "End Client Alert" begin and end. */
const ALERT: EmergencySyncPayload = {
  allow_location_access: false,
  authentication_token: '',
  category: '',
  client_message: '',
  created_at: new Date().toISOString(),
  emergency_type_id: '',
  id: 'abdce-12345',
  is_cancelled: false,
  is_device_alert: true,
  is_display_alert: false,
  message: 'Client Alert Triggered from Secret Settings',
  room_group_id: '',
  splash_url: '',
  user_id: '',
};

const update = (outdated_level: 'recommended' | 'lockout') => ({
  message: `This is a test ${outdated_level} update.`,
  outdated_level,
  update_available: true,
  update_url: DOWNLOAD_PAGE,
});

const hasAlerts = ({ platform }: SecretSettings) => platform.supportsDeviceAlerts;

interface Tool {
  label: string;
  isShown?: (panel: SecretSettings) => boolean;
  run: (panel: SecretSettings) => unknown;
}

/** Buttons of the hidden panel. Most of them provoke events that are rare otherwise. */
export const TOOLS: Tool[] = [
  {
    label: 'Simulate Recommended Update',
    run: ({ versionCheck }) => versionCheck.processCheck(update('recommended')),
  },
  {
    label: 'Simulate Lockout Update',
    run: ({ versionCheck }) => versionCheck.processCheck(update('lockout')),
  },
  {
    label: 'Simulate Windows Auto Update',
    isShown: ({ platform }) => platform.platform === 'windows',
    run: ({ update: updates }) => updates.simulateUpdate(),
  },
  {
    label: 'Simulate App Crash (Wait 3s after click)',
    isShown: ({ platform }) => platform.isDesktopShell,
    run: async ({ platform }) => {
      await sleep(CRASH_AFTER_MS);
      platform.host.system.crashApp();
    },
  },
  {
    label: 'Trigger Client Alert',
    isShown: hasAlerts,
    run: ({ deviceAlerts }) => deviceAlerts.handleDeviceAlertSync(ALERT),
  },
  {
    label: 'End Client Alert',
    isShown: hasAlerts,
    run: ({ deviceAlerts }) => deviceAlerts.handleDeviceAlertSync({ ...ALERT, is_cancelled: true }),
  },
  {
    label: 'Show Onboarding When Joining Room',
    isShown: ({ socket }) => !socket.isConnected,
    run: ({ currentUser, storage }) => {
      currentUser.onboardingSkipped = false;
      return storage.write('onboarding_version', 0);
    },
  },
  {
    label: 'Open DevTools',
    isShown: ({ platform }) => platform.isDesktopShell,
    run: ({ platform }) => platform.openDevTools(),
  },
];
