import { UAParser } from 'ua-parser-js';
import type PlatformService from './index.ts';

/** The systems that the client recognises in a plain browser, by their names in `ua-parser-js`. */
const SYSTEMS = new Map<string | undefined, { native: PlatformService['browserNativePlatform']; friendly: string }>([
  ['Android', { native: 'android', friendly: 'Android' }],
  ['Chromium OS', { native: 'chrome', friendly: 'ChromeOS' }],
  ['iOS', { native: 'ios', friendly: 'iOS' }],
  ['Mac OS', { native: 'mac', friendly: 'macOS' }],
  ['Windows', { native: 'windows', friendly: 'Windows' }],
]);

export function readUserAgent(userAgent: string) {
  const parser = new UAParser(userAgent);
  const [browser, os] = [parser.getBrowser(), parser.getOS()];
  const { native, friendly } = SYSTEMS.get(os.name) ?? { native: 'unknown', friendly: os.name ?? 'Unknown' };
  return {
    isSafari: browser.name === 'Safari',
    isChrome: browser.name === 'Chrome',
    browserNativePlatform: native,
    friendlyName: `${browser.name ?? 'Unknown'} ${browser.major ?? 'Unknown'} (${friendly})`,
  };
}

/** Don't call this during the start: it is slow, because it compares with hundreds of device models. */
export const isMobile = (userAgent: string) =>
  ['mobile', 'tablet'].includes(new UAParser(userAgent).getDevice().type ?? '');
