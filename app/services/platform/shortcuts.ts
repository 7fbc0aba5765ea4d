import config from '../../config/index.ts';
import type PlatformService from './index.ts';

type Shortcut = (platform: PlatformService) => Promise<void>;

/**
 * Shortcuts for development, pressed with Ctrl and Alt. The keys are named by `event.code`: with Ctrl and Alt,
 * `event.key` differs between keyboard layouts.
 */
const DEVELOPMENT_SHORTCUTS = new Map<string, Shortcut>([
  ['KeyL', ({ storage }) => storage.write('force_layout', storage.read('force_layout') ? undefined : 'mobile')],
  [
    'KeyI',
    async ({ storage, notifications }) => {
      const on = !storage.fakeRoomConnection;
      await storage.write('fake_room_connection', on);
      notifications.showSuccess(`Toggled Fake Room Connection to "${on ? 'On' : 'Off'}".`);
    },
  ],
]);

/**
 * With Ctrl and Alt, the left and right arrow keys sign another saved user in. Up and down change to another backend,
 * and sign in a user who is saved for that backend.
 */
const SAVED_USERS = new Map<string, Shortcut>([
  ['ArrowLeft', (platform) => platform.switchUser('next')],
  ['ArrowRight', (platform) => platform.switchUser('previous')],
  ['ArrowDown', (platform) => platform.switchBackendAndUser('next')],
  ['ArrowUp', (platform) => platform.switchBackendAndUser('previous')],
]);

const DESKTOP = new Map<string, Shortcut>([['Backslash', (platform) => Promise.resolve(platform.openDevTools())]]);

export function listenForShortcuts(platform: PlatformService) {
  const isDevelopment = config.environment === 'development';
  const handleKey = ({ altKey, code, ctrlKey }: KeyboardEvent) => {
    if (!ctrlKey || !altKey) return;
    const shortcut =
      SAVED_USERS.get(code) ?? DESKTOP.get(code) ?? (isDevelopment ? DEVELOPMENT_SHORTCUTS.get(code) : undefined);
    shortcut?.(platform).catch((error: unknown) => platform.logger.warn('a shortcut failed', { code, error }));
  };
  document.addEventListener('keyup', handleKey, { signal: platform.signal });
}
