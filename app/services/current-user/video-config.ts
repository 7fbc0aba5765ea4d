import {
  DefaultVideoConfig,
  LimitableMaxVideoConfigFields,
  resolutionValues,
  VideoConfigFields,
  VideoConfigLookup,
  type LimitableMaxVideoConfigField,
  type Resolution,
} from '../../lib/enums/index.ts';
import type PlatformService from '../platform/index.ts';
import type { VideoConfiguration } from '../session/data.ts';

export interface ResolutionLimit {
  resolution: Resolution;
  /** Is true if this limit of the resolution holds for all streaming methods of this device, not only for one. */
  unconditional: boolean;
}

const ranksAbove = (values: readonly string[], value: string | undefined, limit: string) =>
  value !== undefined && values.indexOf(value) > values.indexOf(limit);

/**
 * Returns the organisation's video settings, with the default resolution lowered to this device's limit. If the limit
 * holds for all streaming methods, the maximum resolution is lowered, too.
 */
export function withinLimit(
  raw: VideoConfiguration | null | undefined,
  limit?: ResolutionLimit | null,
): VideoConfiguration {
  const config = structuredClone<VideoConfiguration>(raw ?? DefaultVideoConfig);
  const entry = config.resolution;
  if (!limit || !entry) return config;
  const { resolution, unconditional } = limit;
  if (ranksAbove(resolutionValues, entry.default, resolution)) entry.default = resolution;
  const open = entry.max === undefined || ranksAbove(resolutionValues, entry.max, resolution);
  if (unconditional && open) entry.max = resolution;
  return config;
}

/**
 * Applies the organisation's video settings on this device. A default replaces the user's choice if the organisation
 * has set it after the user last chose a video setting. A maximum always holds.
 */
export function applyOrganisationDefaults(platform: PlatformService, config: VideoConfiguration) {
  const { session } = platform;
  // Read the time of the user's last choice before the loop, because each `set` in the loop changes this time.
  const chosenAt = session.read('video_config_set_at');
  const current = (field: LimitableMaxVideoConfigField) => session.read('config')?.[field];
  const set = (field: LimitableMaxVideoConfigField, value?: string) =>
    platform.setConfig(field, value as never, { skipCloud: true });

  for (const field of LimitableMaxVideoConfigFields) {
    const entry = config[field];
    if (!entry) continue;
    const changedSince = chosenAt && entry.set_at ? Date.parse(entry.set_at) > Date.parse(chosenAt) : false;
    if (!chosenAt || changedSince || current(field) === undefined) set(field, entry.default);
    if (entry.max && ranksAbove(VideoConfigLookup[field], current(field), entry.max)) set(field, entry.max);
  }
}

/**
 * Deletes the user's video settings, so that the defaults of the next organisation replace them. Otherwise, a choice
 * that is newer than these defaults would stay.
 */
export function forgetVideoConfig(platform: PlatformService) {
  for (const field of VideoConfigFields) platform.setConfig(field, undefined, { skipCloud: true });
  platform.session.write('video_config_set_at', undefined);
}
