import config from '../../config/index.ts';
import type PlatformService from './index.ts';

type Shortcut = (platform: PlatformService) => Promise<void>;

/** Pressed with Ctrl and Alt. By `event.code`, because with these two `event.key` differs between keyboard layouts. */
const DEVELOPMENT_SHORTCUTS = new Map<string, Shortcut>([
  [
    'KeyL',
    ({ storage }) => storage.setUnknownProperty('force_layout', storage.get('force_layout') ? undefined : 'mobile'),
  ],
  [
    'KeyI',
    async ({ storage, notifications }) => {
      const on = !storage.fakeRoomConnection;
      await storage.setUnknownProperty('fake_room_connection', on);
      notifications.showSuccess(`Toggled Fake Room Connection to "${on ? 'On' : 'Off'}".`);
    },
  ],
]);

export function listenForShortcuts(platform: PlatformService) {
  if (config.environment !== 'development') return;
  const handleKey = ({ altKey, code, ctrlKey }: KeyboardEvent) => {
    if (ctrlKey && altKey) void DEVELOPMENT_SHORTCUTS.get(code)?.(platform);
  };
  document.addEventListener('keyup', handleKey, { signal: platform.signal });
}
