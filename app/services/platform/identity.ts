import Logger from '../../lib/logger/index.ts';
import type PlatformService from './index.ts';

/** `15.1` gives [15, 1, 0, 0]. Of a pattern's match the first group is read. */
export function parseVersion(
  source: string | RegExpMatchArray | null | undefined,
  separator: string,
  defaults: number[],
): number[] {
  const text = typeof source === 'string' ? source : source?.[1];
  const numbers = text ? text.split(separator).map((piece) => Number.parseInt(piece, 10) || 0) : defaults;
  return [...numbers, 0, 0, 0, 0].slice(0, Math.max(numbers.length, 4));
}

/** Support needs these facts with every log. */
export function addLogContext(platform: PlatformService) {
  const { userAgent, wrapper, platform: system, isPortable, isPwa, isHttpsContext, osVersion } = platform;
  const facts = { userAgent, wrapper, platform: system, isPortable, isPwa, isHttpsContext, osVersion };
  for (const [name, value] of Object.entries(facts)) Logger.addContext(name, value);

  const report = (name: string) => (value: unknown) => Logger.addContext(name, value);
  void platform.osVersionFriendly.then(report('osVersionFriendly'));
  void platform.systemInfo.then(report('systemInfo'));
}
