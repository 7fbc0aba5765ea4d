import type { PackagedAppApi } from '../../../../../shells/packaged/api.ts';
import type { KeyValueStore } from '../../../../lib/device-storage/key-value-store.ts';
import { packagedAppFile } from '../../files.ts';
import { listenToPage } from '../browser/device.ts';
import { createBrowserHost } from '../browser/index.ts';
import { createFilms } from '../films.ts';
import type { CreateHost } from '../index.ts';
import { createInsomnia } from '../insomnia.ts';
import { createAlertWindow } from './packaged/alert-window.ts';
import { guestApplet } from './packaged/applet-page.ts';
import { embeddedPage } from './packaged/auth-page.ts';
import { createCapture } from './packaged/capture.ts';
import { createFileOperations } from './packaged/files.ts';
import { identify } from './packaged/identity.ts';
import { followLife } from './packaged/life.ts';
import { localAddress } from './packaged/network.ts';
import { createPictures } from './packaged/pictures.ts';
import { createWindow, takeOver } from './packaged/window.ts';

export function createTextStore(): KeyValueStore {
  const { sharedTexts, texts } = globalThis.duruHost as PackagedAppApi;
  return {
    name: 'chrome',
    ...texts,
    read: async (key) => {
      const text = await texts.read(key);
      const shared = text === null ? await sharedTexts.read(key) : null;
      if (shared === null) return text;
      await texts.write(key, shared);
      await sharedTexts.remove(key);
      return shared;
    },
  };
}

export const prepare = () => takeOver(globalThis.duruHost as PackagedAppApi);

/** The application for Chromebooks. */
export const createHost: CreateHost = (platform) => {
  const browser = createBrowserHost(platform);
  const shell = globalThis.duruHost as PackagedAppApi;
  const { controls, window } = createWindow(shell, platform);
  /** Logs the failure of a request to the program around the page. Is for requests whose result no caller waits for. */
  const wish = (wanted: Promise<unknown>) =>
    void wanted.catch((error: unknown) => platform.logger.warn('a request to the host failed', { error }));
  return {
    ...browser,
    wrapper: 'chrome',
    packaged: true,
    window,
    windowControls: controls,
    alertWindow: createAlertWindow(shell, platform),
    capture: createCapture(shell),
    files: createFileOperations(shell, browser.files),
    ports: shell.ports,
    films: createFilms(shell, (file) => packagedAppFile(file) as string),
    getLocalAddress: () => localAddress(shell, platform),
    pictures: createPictures(shell, browser.pictures),
    system: {
      ...browser.system,
      insomnia: createInsomnia((on) => wish(shell.system.keepAwake(on))),
      mayUseCameras: () => Promise.resolve(false),
      openAppletPage: guestApplet(shell),
      openAuthPage: embeddedPage(shell, platform),
      open: (address) => wish(shell.system.openOutside(address)),
    },
    start: () => {
      platform.logger.info('running as chrome packaged app');
      listenToPage(platform);
      identify(shell, platform);
      followLife(shell, platform);
    },
  };
};
