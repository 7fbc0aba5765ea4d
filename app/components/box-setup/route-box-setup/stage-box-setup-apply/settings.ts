import { gt as isAfter, lt as isBefore } from 'semver';
import type Logger from '../../../../lib/logger/index.ts';
import type { BoxSetupProfile } from '../../../../services/cloud/operations/box-setup.ts';

/**
 * Returns the profile's settings for a box of this version. Overrides for this version replace the general settings.
 */
export function settingsFor(profile: BoxSetupProfile, version: string, logger: Logger): BoxSetupProfile {
  const matching = profile.overrides.filter(
    ({ gt, lt }) => (!gt || isAfter(version, gt)) && (!lt || isBefore(version, lt)),
  );
  for (const { gt, lt } of matching) logger.info('box version falls under override, applying', { gt, lt, version });
  return Object.assign({}, profile, ...matching.map(({ settings }) => settings)) as BoxSetupProfile;
}

/** Returns the addresses of every firmware that a box of this profile can need. */
export function firmwareAddresses({ firmware, overrides }: BoxSetupProfile) {
  const maps = [firmware, ...overrides.map(({ settings }) => settings.firmware)];
  return [...new Set(maps.flatMap((map) => Object.values(map ?? {}).map(({ url }) => url)))];
}
