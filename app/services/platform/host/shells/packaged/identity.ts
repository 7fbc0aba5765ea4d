import type { PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import config from '../../../../../config/index.ts';
import { storageAnswer } from '../../../../../lib/device-storage/key-value-store.ts';
import { getStoredHardwareId, hashHardwareId } from '../../../hardware-id.ts';
import { parseVersion } from '../../../identity.ts';
import type PlatformService from '../../../index.ts';

const SYSTEMS = [
  ['OS X', 'mac'],
  ['Windows NT', 'windows'],
  ['Linux', 'linux'],
] as const;

export function identify({ system, texts }: PackagedAppApi, platform: PlatformService) {
  const { logger, userAgent } = platform;
  platform.platform = 'chrome';
  platform.hardwareId = hashHardwareId(readHardwareId(texts, platform));
  platform.hardwareId.catch((error: unknown) => logger.warn('no hardware id', { error }));
  platform.osVersion = parseVersion(/Chrome\/([\d.]+)/.exec(userAgent), '.', [65, 0, 3325, 0]);
  platform.osVersionFriendly = Promise.resolve(`Chrome OS ${platform.osVersion[0]}`);
  if (userAgent.includes('CrOS')) platform.chromebookArch = /CrOS (\w+) /.exec(userAgent)?.[1] ?? '';
  else sendElsewhere(platform);

  system.languages().then(
    (languages) => platform.storeDeviceLocales(languages),
    (error: unknown) => logger.warn('failed to read the languages of the browser', { error }),
  );
}

/**
 * Returns the id that the client has made for this device. It is kept in the host's storage, or if that fails, in the
 * page's own.
 */
function readHardwareId(texts: PackagedAppApi['texts'], { logger }: PlatformService) {
  const hostTexts = {
    read: (key: string) => storageAnswer(texts.read(key)),
    write: (key: string, text: string) => storageAnswer(texts.write(key, text)),
  };
  return getStoredHardwareId(logger, hostTexts).catch((error: unknown) => {
    logger.warn('the storage of the host failed, keeping the hardware id in the page', { error });
    return getStoredHardwareId(logger);
  });
}

/**
 * Is called on other systems than ChromeOS. Except during development, the client then asks the user to install the
 * application for that system.
 */
function sendElsewhere(platform: PlatformService) {
  const { logger, userAgent } = platform;
  if (config.environment === 'development') {
    logger.warn('not on ChromeOS, but ignoring due to development environment');
  } else {
    logger.warn('not on ChromeOS, prompting to get native app');
    platform.chromeGetNative = true;
  }
  for (const [mark, name] of SYSTEMS) if (userAgent.includes(mark)) platform.chromeNativePlatform = name;
}
