import type { DesktopApi } from '../../../../../shells/desktop/api.ts';
import type { KeyValueStore } from '../../../../lib/device-storage/key-value-store.ts';
import { EncryptedStore } from '../../../../lib/device-storage/secret-store.ts';
import { isPrivateAddress } from '../../../network/address.ts';
import { desktopFile } from '../../files.ts';
import { listenToPage } from '../browser/device.ts';
import { createBrowserHost } from '../browser/index.ts';
import { createFilms } from '../films.ts';
import type { CreateHost } from '../index.ts';
import { createAlertWindow } from './desktop/alert-window.ts';
import { createCapture } from './desktop/capture.ts';
import { clickWindow } from './desktop/click.ts';
import { createDisplays } from './desktop/displays.ts';
import { createFileOperations } from './desktop/files.ts';
import { createBeacons } from './desktop/beacons.ts';
import { identify } from './desktop/identity.ts';
import { keepAwake } from './desktop/insomnia.ts';
import { followLife } from './desktop/life.ts';
import { createLogFolder } from './desktop/logs.ts';
import { createModules } from './desktop/modules.ts';
import { createPictures } from './desktop/pictures.ts';
import { createPrograms } from './desktop/programs.ts';
import { keepProxyLogin } from './desktop/proxy-login.ts';
import { createReceivers } from './desktop/receivers.ts';
import { createRights } from './desktop/rights.ts';
import { signInWindow } from './desktop/sign-in-window.ts';
import { followVolume } from './desktop/volume.ts';
import { createWifi } from './desktop/wifi.ts';
import { createWindow } from './desktop/window.ts';

export function createTextStore(): KeyValueStore {
  const { texts } = globalThis.duruHost as DesktopApi;
  return { name: 'desktop', ...texts };
}

export const createSecretStore = () => new EncryptedStore((globalThis.duruHost as DesktopApi).secrets);

/**
 * Waits until the window no longer fills the screen for the page before this one. Otherwise the whiteboard would take it
 * for the user's wish, and leave the window so.
 */
export const prepare = () => (globalThis.duruHost as DesktopApi).window.ready();

/** The desktop application. The program around the page is in the folder `shells/desktop/`, beside `app/`. */
export const createHost: CreateHost = (platform) => {
  const browser = createBrowserHost(platform);
  const shell = globalThis.duruHost as DesktopApi;
  const { info } = shell;
  const programs = createPrograms(shell);
  const modules = createModules(programs, info.modules, platform.logger);
  const { makeRoom, window } = createWindow(shell, platform, modules);
  const rights = info.system === 'mac' ? createRights(programs) : null;
  /** Logs the failure of a request to the program around the page. Is for requests whose result no caller waits for. */
  const wish = (name: string, wanted: Promise<unknown>) =>
    void wanted.catch((error: unknown) => platform.logger.warn(`${name} failed`, { error }));
  return {
    ...browser,
    wrapper: 'electron',
    packaged: info.packaged,
    computer: info,
    programs,
    capture: createCapture(shell, platform.logger, makeRoom),
    displays: createDisplays(shell),
    modules,
    receivers: info.system === 'mac' ? createReceivers(modules) : null,
    logs: createLogFolder(shell),
    tray: {
      set: (tray) => void shell.tray.set(tray).catch(() => platform.logger.info('there is no tray')),
      isShown: shell.tray.isShown,
      onChosen: (handle) => void shell.on('tray', handle),
    },
    extensionServer: { ...shell.extension, listen: (handle) => shell.on('extension', handle) },
    usb: { ...shell.usb, listen: (handle) => shell.on('usb', handle) },
    ports: shell.ports,
    films: createFilms(shell, desktopFile),
    mediaServer: shell.mediaServer,
    files: createFileOperations(shell, platform, browser.files),
    pictures: createPictures(shell, platform, browser.pictures),
    window,
    alertWindow: createAlertWindow(shell, platform),
    getLocalAddress: async () => {
      const addresses = await shell.system.addresses();
      const own = addresses.find(isPrivateAddress);
      if (!own) platform.logger.error('no private ip found', { addresses });
      return own ?? null;
    },
    rights,
    beacons:
      info.system === 'linux' || !modules.isInstalled('bluetooth')
        ? null
        : createBeacons(modules, rights, info.packaged),
    // The client must join the network of a new box. On Windows and macOS, it can do that only if the program `wifi` is
    // installed.
    newBoxes: info.system === 'linux' || info.modules.includes('wifi') ? shell.newBoxes : null,
    wifi: createWifi(info.system, programs, { closeList: () => clickWindow(shell, modules) }),
    system: {
      ...browser.system,
      openAuthPage: signInWindow(shell, browser.system.openAuthPage),
      open: (address) => wish('opening an address', shell.system.openOutside(address)),
      setOpenAtLogin: (on) => wish('opening at login', shell.system.openAtLogin(on)),
      markActiveOnDisk: (active) => wish('telling whether a room is in use', shell.system.markActive(active)),
      insomnia: keepAwake(modules, platform),
      openDevTools: () => wish('opening the developer tools', shell.system.openDevTools()),
      crashApp: () => wish('crashing', shell.system.crash()),
      quitApp: () => wish('quitting', shell.system.quit()),
      restartApp: () => wish('restarting', shell.system.restart()),
      mayUseCameras: (areListed) =>
        Promise.resolve({ windows: true, mac: platform.hasPermissionsToCamera, linux: areListed }[info.system]),
    },
    start: () => {
      platform.logger.info('running as desktop application');
      listenToPage(platform);
      identify(shell, programs, platform);
      // The client is in no room yet. Tell this to other programs: if the client has crashed in a room, they still
      // believe that it is there.
      wish('telling whether a room is in use', shell.system.markActive(false));
      platform.systemInfo = shell.system.facts().catch((error: unknown) => {
        platform.logger.warn('failed to read the facts about the system', { error });
        return {};
      });
      keepProxyLogin(shell, platform.logger);
      followLife(shell, platform);
      if (info.system === 'windows') followVolume(modules, platform);
    },
  };
};
