import { createBrowserHost } from '../browser/index.ts';
import type { CreateHost } from '../index.ts';

/** What the desktop program puts into the page. */
export interface DesktopFace {
  shell: 'electron';
  info: {
    system: 'windows' | 'mac' | 'linux';
    architecture: string;
    environment: Record<string, string | undefined>;
    packaged: boolean;
  };
}

export const createHost: CreateHost = (platform) => {
  const browser = createBrowserHost(platform);
  const { info } = globalThis.duruHost as DesktopFace;
  return {
    ...browser,
    wrapper: 'electron',
    packaged: info.packaged,
    computer: info,
    system: {
      ...browser.system,
      mayUseCameras: (areListed) =>
        Promise.resolve({ windows: true, mac: platform.hasPermissionsToCamera, linux: areListed }[info.system]),
    },
    start: () => {
      browser.start();
      platform.platform = info.system;
    },
  };
};
