import type { PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import config from '../../../../../config/index.ts';
import { getStoredHardwareId, hashHardwareId } from '../../../hardware-id.ts';
import { parseVersion } from '../../../identity.ts';
import type PlatformService from '../../../index.ts';
import { patientTexts } from '../../patient-texts.ts';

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
 * Reads the id by which the backend knows this device from the host's storage. If that fails, the id is kept in the
 * page's storage.
 */
function readHardwareId(texts: PackagedAppApi['texts'], { logger }: PlatformService) {
  return getStoredHardwareId(logger, patientTexts({ name: 'chrome', ...texts })).catch((error: unknown) => {
    logger.warn('the storage of the host failed, keeping the hardware id in the page', { error });
    return getStoredHardwareId(logger);
  });
}

/** Asks users on other systems than ChromeOS to install the application for their system. */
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
