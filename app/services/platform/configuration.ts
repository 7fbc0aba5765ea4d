import { VideoConfigFields } from '../../lib/enums/index.ts';
import type { ClientConfiguration } from '../session/data.ts';
import type PlatformService from './index.ts';

export interface ConfigOptions {
  /** The value must not appear in the log or in usage events. */
  sensitive?: boolean;
  /** Sends no usage event, because the user didn't make this choice. */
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

  // Observers of `config` notice only a new record, not a change inside the old one.
  const before = session.read('config');
  session.write('config', { ...before, [key]: value });
  platform.trigger('set_config');
  if (before?.[key] !== value && !skipCloud) void cloud.sendEvent('set_config', { key, value: told });

  // The organisation's defaults are applied only if they are newer than this time.
  if (videoFields.has(key)) session.write('video_config_set_at', new Date().toISOString());
}
