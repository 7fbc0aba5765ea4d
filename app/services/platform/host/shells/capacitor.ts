import type { PhoneFace } from '../../../../../shells/phone/face.ts';
import type { KeyValueStore } from '../../../../lib/device-storage/key-value-store.ts';
import { phoneFile } from '../../files.ts';
import { createBrowserHost } from '../browser/index.ts';
import { createFilms } from '../films.ts';
import type { CreateHost } from '../index.ts';
import { createInsomnia } from '../insomnia.ts';
import { patientTexts } from '../patient-texts.ts';
import { inAppBrowser } from './capacitor/auth-page.ts';
import { createBeacons } from './capacitor/beacons.ts';
import { createFileOperations } from './capacitor/files.ts';
import { identify } from './capacitor/identity.ts';
import { followLife } from './capacitor/life.ts';
import { createPictures } from './capacitor/pictures.ts';
import { connectPlugins } from './capacitor/plugins.ts';
import { readingPage } from './capacitor/reading-page.ts';
import { createReceivers } from './capacitor/receivers.ts';
import { createWifi } from './capacitor/wifi.ts';

/** The menu of an application's icon has room for so many. */
const MOST_SHORTCUTS = 4;

export function createTextStore(): KeyValueStore {
  const { texts } = globalThis.duruHost as PhoneFace;
  return patientTexts({ name: 'phone', ...texts });
}

/** The application on phones and tablets. */
export const createHost: CreateHost = (platform) => {
  const browser = createBrowserHost(platform);
  const shell = globalThis.duruHost as PhoneFace;
  const { app, info, screen, sharing } = shell;
  /** For wishes whose end nobody waits for. */
  const wish = (wanted: Promise<unknown>) =>
    void wanted.catch((error: unknown) => platform.logger.warn('the phone refused', { error }));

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
      copyText: sharing.copyText,
      hideSplash: () => wish(app.hideSplash()),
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
      share: sharing.openSheet,
      restart: app.restart,
    },
    newBoxes: info.system === 'android' ? shell.newBoxes : null,
    wifi: info.system === 'android' ? createWifi(shell) : null,
    window: {
      ...browser.window,
      isFullscreen: () => false,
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
