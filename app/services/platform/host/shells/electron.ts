import type { DesktopFace } from '../../../../../shells/desktop/face.ts';
import { isPrivateAddress } from '../../../network/address.ts';
import { desktopFile } from '../../files.ts';
import { listenToPage } from '../browser/device.ts';
import { createBrowserHost } from '../browser/index.ts';
import { createFilms } from '../films.ts';
import type { CreateHost } from '../index.ts';
import { createAlertWindow } from './electron/alert-window.ts';
import { createCapture } from './electron/capture.ts';
import { clickWindow } from './electron/click.ts';
import { createDisplays } from './electron/displays.ts';
import { createFileOperations } from './electron/files.ts';
import { createBeacons } from './electron/beacons.ts';
import { identify } from './electron/identity.ts';
import { keepAwake } from './electron/insomnia.ts';
import { followLife } from './electron/life.ts';
import { createLogFolder } from './electron/logs.ts';
import { createModules } from './electron/modules.ts';
import { createPictures } from './electron/pictures.ts';
import { createPrograms } from './electron/programs.ts';
import { createReceivers } from './electron/receivers.ts';
import { createRights } from './electron/rights.ts';
import { CredentialStore } from './electron/secrets.ts';
import { signInWindow } from './electron/sign-in-window.ts';
import { followVolume } from './electron/volume.ts';
import { createWifi } from './electron/wifi.ts';
import { createWindow } from './electron/window.ts';

export const createSecretStore = () => new CredentialStore(globalThis.duruHost as DesktopFace);

/** The desktop application. Its program around the page is in `shells/desktop/`. */
export const createHost: CreateHost = (platform) => {
  const browser = createBrowserHost(platform);
  const shell = globalThis.duruHost as DesktopFace;
  const { info } = shell;
  const programs = createPrograms(shell);
  const modules = createModules(programs, platform.logger);
  const rights = info.system === 'mac' ? createRights(programs) : null;
  /** For wishes whose end nobody waits for. */
  const wish = (name: string, wanted: Promise<unknown>) =>
    void wanted.catch((error: unknown) => platform.logger.warn(`${name} failed`, { error }));
  return {
    ...browser,
    wrapper: 'electron',
    packaged: info.packaged,
    computer: info,
    programs,
    capture: createCapture(shell),
    displays: createDisplays(shell),
    modules,
    receivers: info.system === 'mac' ? createReceivers(modules) : null,
    logs: createLogFolder(shell),
    tray: {
      set: (tray) => void shell.tray.set(tray).catch(() => platform.logger.info('there is no tray')),
      onChosen: (handle) => void shell.on('tray', handle),
    },
    extensionServer: { ...shell.extension, listen: (handle) => shell.on('extension', handle) },
    usb: { ...shell.usb, listen: (handle) => shell.on('usb', handle) },
    ports: shell.ports,
    films: createFilms(shell, desktopFile),
    mediaServer: shell.mediaServer,
    files: createFileOperations(shell, browser.files),
    pictures: createPictures(shell, platform, browser.pictures),
    window: createWindow(shell, platform, modules),
    alertWindow: createAlertWindow(shell, platform),
    getLocalAddress: async () => {
      const addresses = await shell.system.addresses();
      const own = addresses.find(isPrivateAddress);
      if (!own) platform.logger.error('no private ip found', { addresses });
      return own ?? null;
    },
    rights,
    beacons: info.system === 'linux' ? null : createBeacons(modules, rights, info.packaged),
    newBoxes: shell.newBoxes,
    wifi: createWifi(info.system, programs, { closeList: () => clickWindow(shell, modules) }),
    system: {
      ...browser.system,
      openAuthPage: signInWindow(shell, browser.system.openAuthPage),
      open: (address) => wish('opening an address', shell.system.openOutside(address)),
      setOpenAtLogin: (on) => wish('opening at login', shell.system.openAtLogin(on)),
      markActive: (active) => wish('the mark of activity', shell.system.markActive(active)),
      insomnia: keepAwake(modules, platform),
      openDevTools: () => wish('opening the developer tools', shell.system.openDevTools()),
      crash: () => wish('the crash', shell.system.crash()),
      restart: () => wish('the restart', shell.system.restart()),
      mayUseCameras: (areListed) =>
        Promise.resolve({ windows: true, mac: platform.hasPermissionsToCamera, linux: areListed }[info.system]),
    },
    start: () => {
      platform.logger.info('running as desktop application');
      listenToPage(platform);
      identify(shell, programs, platform);
      // The last run may have ended in a room, without a word.
      wish('the mark of activity', shell.system.markActive(false));
      platform.systemInfo = shell.system.facts().catch((error: unknown) => {
        platform.logger.warn('the system tells nothing', { error });
        return {};
      });
      followLife(shell, platform);
      if (info.system === 'windows') followVolume(modules, platform);
    },
  };
};
