import type { DesktopFace } from '../../../../../shells/desktop/face.ts';
import { listenToPage } from '../browser/device.ts';
import { createBrowserHost } from '../browser/index.ts';
import type { CreateHost } from '../index.ts';
import { createAlertWindow } from './electron/alert-window.ts';
import { identify } from './electron/identity.ts';
import { followLife } from './electron/life.ts';
import { createPrograms } from './electron/programs.ts';
import { createWindow } from './electron/window.ts';

/** The desktop application. Its program around the page is in `shells/desktop/`. */
export const createHost: CreateHost = (platform) => {
  const browser = createBrowserHost(platform);
  const shell = globalThis.duruHost as DesktopFace;
  const { info } = shell;
  const programs = createPrograms(shell);
  return {
    ...browser,
    wrapper: 'electron',
    packaged: info.packaged,
    computer: info,
    programs,
    window: createWindow(shell, platform),
    alertWindow: createAlertWindow(shell, platform),
    system: {
      ...browser.system,
      open: (address) => {
        shell.system
          .openOutside(address)
          .catch((error: unknown) => platform.logger.warn('an address did not open', { error }));
      },
      mayUseCameras: (areListed) =>
        Promise.resolve({ windows: true, mac: platform.hasPermissionsToCamera, linux: areListed }[info.system]),
    },
    start: () => {
      platform.logger.info('running as desktop application');
      listenToPage(platform);
      identify(shell, programs, platform);
      followLife(shell, platform);
    },
  };
};
