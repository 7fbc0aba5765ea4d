import { VideoConfigFields } from '../../lib/enums/index.ts';
import type { ClientConfiguration } from '../session/data.ts';
import type PlatformService from './index.ts';

export interface ConfigOptions {
  /** Keeps the setting's value out of the log and out of usage events. */
  sensitive?: boolean;
  /** Sends the backend no usage event about the setting that this call changes. */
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

  // Remember when a video setting was last changed. A default of the organisation that is newer than this replaces the
  // user's choice.
  if (videoFields.has(key)) session.write('video_config_set_at', new Date().toISOString());
}
