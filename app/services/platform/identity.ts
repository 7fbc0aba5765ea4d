import Logger from '../../lib/logger/index.ts';
import type PlatformService from './index.ts';

/** Turns `15.1` into [15, 1, 0, 0]. If `source` is the match of a pattern, its first group is the text to read. */
export function parseVersion(
  source: string | RegExpMatchArray | null | undefined,
  separator: string,
  defaults: number[],
): number[] {
  const text = typeof source === 'string' ? source : source?.[1];
  const numbers = text ? text.split(separator).map((piece) => Number.parseInt(piece, 10) || 0) : defaults;
  return [...numbers, 0, 0, 0, 0].slice(0, Math.max(numbers.length, 4));
}

/** Notes facts about the device once for the whole log, not in each entry. */
export function addLogContext(platform: PlatformService) {
  const { userAgent, wrapper, platform: system, isPortable, isPwa, isHttpsContext, osVersion } = platform;
  const facts = { userAgent, wrapper, platform: system, isPortable, isPwa, isHttpsContext, osVersion };
  for (const [name, value] of Object.entries(facts)) Logger.addContext(name, value);

  const report = (name: string) => (value: unknown) => Logger.addContext(name, value);
  void platform.osVersionFriendly.then(report('osVersionFriendly'));
  void platform.systemInfo.then(report('systemInfo'));
}
