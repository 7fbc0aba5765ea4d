import type { PhoneApi } from '../../../../../shells/phone/api.ts';
import type { KeyValueStore } from '../../../../lib/device-storage/key-value-store.ts';
import { phoneFile } from '../../files.ts';
import { createBrowserHost } from '../browser/index.ts';
import { createFilms } from '../films.ts';
import type { CreateHost } from '../index.ts';
import { createInsomnia } from '../insomnia.ts';
import { inAppBrowser } from './phone/auth-page.ts';
import { createBeacons } from './phone/beacons.ts';
import { createFileOperations } from './phone/files.ts';
import { identify } from './phone/identity.ts';
import { followLife } from './phone/life.ts';
import { createPictures } from './phone/pictures.ts';
import { connectPlugins } from './phone/plugins.ts';
import { readingPage } from './phone/reading-page.ts';
import { createReceivers } from './phone/receivers.ts';
import { createWifi } from './phone/wifi.ts';

/** The menu of the application's icon shows at most this many rooms. */
const MOST_SHORTCUTS = 4;

export function createTextStore(): KeyValueStore {
  const { texts } = globalThis.duruHost as PhoneApi;
  return { name: 'phone', ...texts };
}

/** The application on phones and tablets. */
export const createHost: CreateHost = (platform) => {
  const browser = createBrowserHost(platform);
  const shell = globalThis.duruHost as PhoneApi;
  const { app, info, screen, sharing } = shell;
  /** Logs the failure of a request to the program around the page. Is for requests whose result no caller waits for. */
  const wish = (wanted: Promise<unknown>) =>
    void wanted.catch((error: unknown) => platform.logger.warn('a request to the phone failed', { error }));

  return {
    ...browser,
    wrapper: 'capacitor',
    packaged: true,
    beacons: createBeacons(shell),
    files: createFileOperations(shell, platform.logger, browser.files),
    ports: shell.ports,
    films: createFilms(shell, (file) => phoneFile(file).path),
    getLocalAddress: () => shell.wifi.address(),
    pictures: createPictures(shell, platform, browser.pictures),
    receivers: info.system === 'ios' ? createReceivers(shell) : null,
    screenPlugins: connectPlugins(shell),
    takePhoneLogs: shell.plugins.takeLogs,
    system: {
      ...browser.system,
      copyTextToClipboard: sharing.copyText,
      hidePhoneSplash: () => wish(app.hideSplash()),
      insomnia: createInsomnia((on) => wish(screen.keepAwake(on))),
      mayUseCameras: (areListed) => Promise.resolve(info.system === 'ios' && areListed),
      open: (address) => wish(sharing.openOutside(address)),
      openAuthPage: inAppBrowser(shell, platform),
      openReadingPage: readingPage(shell, platform),
      setRoomShortcuts: (rooms) => {
        const shortcuts = rooms
          .slice(0, MOST_SHORTCUTS)
          .map(({ short, name }) => ({ id: short, title: name, description: 'Join room' }));
        wish(app.setShortcuts(shortcuts));
      },
      saveToShareSheet: sharing.openSheet,
      restartApp: app.restart,
    },
    newBoxes: info.system === 'android' ? shell.newBoxes : null,
    wifi: info.system === 'android' ? createWifi(shell) : null,
    window: {
      ...browser.window,
      getIsFullscreen: () => false,
      setFullscreen: () => Promise.resolve(),
      lockOrientation: (orientation) => wish(screen.lock(orientation)),
      unlockOrientation: () => wish(screen.unlock()),
    },
    start: () => {
      platform.logger.info('running as capacitor app');
      identify(shell, platform);
      followLife(shell, platform);
    },
  };
};
