import { VideoConfigFields } from '../../lib/enums/index.ts';
import type { ClientConfiguration } from '../session/data.ts';
import type PlatformService from './index.ts';

export interface ConfigOptions {
  /** Neither the log nor the backend may learn the value. */
  sensitive?: boolean;
  /** The user didn't choose this, so it is no usage event. */
  skipCloud?: boolean;
}

const videoFields = new Set<string>(VideoConfigFields);

export function setConfig<Key extends keyof ClientConfiguration>(
  platform: PlatformService,
  key: Key,
  value: ClientConfiguration[Key],
  { sensitive = false, skipCloud = false }: ConfigOptions = {},
) {
  const { cloud, logger, session } = platform;
  const told = sensitive ? 'REDACTED' : value;
  logger.info('setting config', { key, value: told });

  // A new record each time: whoever shows one of its values wouldn't hear of a change inside the old one.
  const before = session.read('config');
  session.write('config', { ...before, [key]: value });
  platform.trigger('set_config');
  if (before?.[key] !== value && !skipCloud) void cloud.sendEvent('set_config', { key, value: told });

  // The organisation's defaults apply only where they are newer than this.
  if (videoFields.has(key)) session.write('video_config_set_at', new Date().toISOString());
}
