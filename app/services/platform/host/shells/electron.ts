import type { DesktopFace } from '../../../../../shells/desktop/face.ts';
import { createBrowserHost } from '../browser/index.ts';
import type { CreateHost } from '../index.ts';
import { createPrograms } from './electron/programs.ts';

export const createHost: CreateHost = (platform) => {
  const browser = createBrowserHost(platform);
  const shell = globalThis.duruHost as DesktopFace;
  const { info } = shell;
  return {
    ...browser,
    wrapper: 'electron',
    packaged: info.packaged,
    computer: info,
    programs: createPrograms(shell),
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
