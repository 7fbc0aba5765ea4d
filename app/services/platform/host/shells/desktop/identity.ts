import type { DesktopApi, HostInfo } from '../../../../../../shells/desktop/api.ts';
import { macVersionOf } from '../../../../../lib/enums/mac-versions.ts';
import Logger from '../../../../../lib/logger/index.ts';
import { getStoredHardwareId, hashHardwareId } from '../../../hardware-id.ts';
import { parseVersion } from '../../../identity.ts';
import type PlatformService from '../../../index.ts';
import type { Programs } from '../../index.ts';

/** What the system tells about this computer. */
interface Identity {
  /** Returns the system's id of this computer, or undefined if there is none. */
  hardwareId: () => Promise<string | undefined>;
  version: () => Promise<number[]>;
  friendlyName: (version: number[]) => string;
  locale: string | undefined;
}

function windowsName([major = 0, minor = 0, build = 0]: number[]) {
  const name = () => {
    if (major === 10) return build >= 22000 ? '11' : '10';
    if (major > 6 || minor > 1) return major === 6 && minor === 3 ? '8.1' : '8';
    return '7';
  };
  return `Windows ${name()} ${build || 'Unknown'}`;
}

/** Reads the user's language from the environment variables of Linux. Turns `de_DE.UTF-8` into `de-DE`. */
const localeOf = ({ LC_ALL, LC_MESSAGES, LANG, LANGUAGE }: HostInfo['environment']) =>
  [LC_ALL, LC_MESSAGES, LANG, LANGUAGE].find(Boolean)?.split(/[.:]/)[0]?.replace('_', '-');

const identityOf = (info: HostInfo, { run }: Programs, logger: Logger): Identity =>
  ({
    windows: {
      hardwareId: async () => {
        const key = String.raw`HKEY_LOCAL_MACHINE\SOFTWARE\Microsoft\Cryptography`;
        return (await run('reg', ['QUERY', key, '/v', 'MachineGuid'])).split('REG_SZ')[1]?.replace(/\s/g, '');
      },
      version: () => Promise.resolve(parseVersion(info.release, '.', [10, 0])),
      friendlyName: windowsName,
      locale: undefined,
    },
    mac: {
      hardwareId: async () => {
        const device = await run('ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice']);
        return /IOPlatformUUID(.*)/.exec(device)?.[1]?.replace(/[=\s"]/g, '');
      },
      version: async () => {
        try {
          return parseVersion((await run('sw_vers', ['-productVersion'])).trim(), '.', [10, 11, 0]);
        } catch (error) {
          logger.warn('scraping ver command failed', { error });
          // The command has failed. The version of the kernel also tells which macOS this is.
          return parseVersion(macVersionOf(Number.parseInt(info.release, 10)), '.', []);
        }
      },
      friendlyName: ([major, minor]: number[]) => `macOS ${major}.${minor}`,
      locale: undefined,
    },
    linux: {
      hardwareId: () => Promise.resolve(info.machineId),
      version: () => Promise.resolve([0, 0, 0, 0]),
      friendlyName: () => info.distribution ?? 'Unknown Linux',
      locale: localeOf(info.environment),
    },
  })[info.system];

export function identify({ info }: DesktopApi, programs: Programs, platform: PlatformService) {
  const { logger } = platform;
  const identity = identityOf(info, programs, logger);

  const readHardwareId = async () => {
    const own = await identity.hardwareId().catch((error: unknown) => logger.warn('no hardware id', { error }));
    return own || getStoredHardwareId(logger);
  };
  platform.hardwareId = hashHardwareId(readHardwareId());
  platform.hardwareId.catch((error: unknown) => logger.warn('no hardware id', { error }));

  Logger.addContext('startReason', info.startReason);
  platform.platform = info.system;
  platform.isPortable = info.portable;
  if (info.portable) logger.info('running in portable mode');
  const version = identity.version();
  void version.then((numbers) => {
    platform.osVersion = numbers;
    Logger.addContext('osVersion', numbers);
  });
  platform.osVersionFriendly = version.then(identity.friendlyName);

  platform.deviceLocales = [identity.locale || navigator.language];
  // The constructor of `PlatformService` is still running. Choose the client's language when it has ended.
  queueMicrotask(() => platform.storeDeviceLocales(platform.deviceLocales));
}
