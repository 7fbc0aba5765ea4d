import type { PhoneApi } from '../../../../../../shells/phone/api.ts';
import Logger from '../../../../../lib/logger/index.ts';
import { hashHardwareId } from '../../../hardware-id.ts';
import { parseVersion } from '../../../identity.ts';
import type PlatformService from '../../../index.ts';
import { connectPlugins } from './plugins.ts';

export function identify(shell: PhoneApi, platform: PlatformService) {
  const { id, model, system, version } = shell.info;
  const { logger } = platform;
  logger.info(`running on ${system}`);
  platform.platform = system;
  platform.hardwareId = hashHardwareId(Promise.resolve(id));
  platform.hardwareId.catch((error: unknown) => logger.warn('no hardware id', { error }));

  if (system === 'ios') {
    platform.iosType = model.includes('iPad') ? 'ipad' : 'iphone';
    platform.iosModel = model;
    platform.subPlatform = platform.iosType;
    platform.osVersion = parseVersion(version, '.', [11, 0]);
    platform.osVersionFriendly = Promise.resolve(`iOS ${platform.osVersion[0]}`);
    Logger.addContext('iosModel', model);
  } else {
    platform.subPlatform = platform.isPhoneBasedOnSize ? 'phone' : 'tablet';
    platform.osVersion = parseVersion(version, '.', [6, 0]);
    platform.osVersionFriendly = Promise.resolve(`Android ${platform.osVersion.slice(0, 2).join('.')}`);
    Logger.addContext('androidModel', model);
    warnOnChromeOS(shell, platform);
  }

  platform.deviceLocales = [navigator.language];
  // The constructor of `PlatformService` is still running. Choose the client's language when it has ended.
  queueMicrotask(() => platform.storeDeviceLocales(platform.deviceLocales));
}

/** Chromebooks can run this application for phones. The user should install the application for Chromebooks instead. */
function warnOnChromeOS(shell: PhoneApi, platform: PlatformService) {
  const { logger } = platform;
  connectPlugins(shell).detectchromeos.isChromeOS(
    (isChromeOS) => {
      if (!isChromeOS) return;
      logger.warn('running on ChromeOS, prompting to get native app');
      platform.chromeGetNative = true;
    },
    (error) => logger.warn('error while detecting if running on ChromeOS', { error }),
  );
}
