import type { ClientConfiguration } from '../session/data.ts';
import type PlatformService from './index.ts';

export interface ConfigOptions {
  /** Neither the log nor the backend may learn the value. */
  sensitive?: boolean;
  /** The user didn't choose this, so it is no usage event. */
  skipCloud?: boolean;
}

const VIDEO_FIELDS = new Set<keyof ClientConfiguration>([
  'automute',
  'browser_toolbar_after_sharing',
  'frame_rate',
  'hardware_encoding_intel',
  'mac_extended_desktop',
  'quality',
  'resolution',
  'webrtc_smoothness',
  'windows_extended_desktop',
  'streaming_method',
]);

export function setConfig<Key extends keyof ClientConfiguration>(
  platform: PlatformService,
  key: Key,
  value: ClientConfiguration[Key],
  { sensitive = false }: ConfigOptions = {},
) {
  const { logger, session } = platform;
  const told = sensitive ? 'REDACTED' : value;
  logger.info('setting config', { key, value: told });

  // A new record each time: whoever shows one of its values wouldn't hear of a change inside the old one.
  session.write('config', { ...session.read('config'), [key]: value });
  platform.trigger('set_config');

  // The organisation's defaults apply only where they are newer than this.
  if (VIDEO_FIELDS.has(key)) session.write('video_config_set_at', new Date().toISOString());
}
