/**
 * Simulates a phone or a tablet: a browser window in its size, and a replacement for each function that the native
 * application offers to the client.
 */
import { basename, join } from 'node:path';
import { lookup } from 'mrmime';
import type { Transfer } from '../desktop/api.ts';
import { createFiles } from '../desktop/files.ts';
import { opensOutside, WEB_AND_MAIL } from '../desktop/links.ts';
import { newBoxes } from '../desktop/new-boxes.ts';
import { ports } from '../desktop/ports.ts';
import { serveFilm } from '../desktop/films.ts';
import { forget, join as joinNetwork, listen } from '../scripted/air.mjs';
import { startScripted, type Device, type Start } from '../scripted/host.ts';
import { openPage, type OpenPage } from '../scripted/pages.ts';
import { openTexts } from '../scripted/texts.ts';
import { createEncoder } from './encoder.ts';
import type { PhoneEvents, PhoneFile, PhoneInfo, PhoneWishes } from './api.ts';
import { pickFiles } from './picker.ts';

const DEVICES = {
  iphone: { system: 'ios', model: 'iPhone14,5', version: '19.1', width: 390, height: 844 },
  ipad: { system: 'ios', model: 'iPad13,1', version: '19.1', width: 820, height: 1180 },
  android: { system: 'android', model: 'Pixel 8', version: '14.0', width: 412, height: 915 },
  tablet: { system: 'android', model: 'SM-T510', version: '13.0', width: 800, height: 1280 },
} as const;

/** A phone also opens links to its app stores. */
const openOutside = opensOutside([...WEB_AND_MAIL, 'itms-apps:', 'market:']);

const FOLDERS = ['BackgroundImages', 'Picked'];
/** Simulates functions of a phone that have no effect on this computer. */
const nothing = () => Promise.resolve();
const answer =
  <Value>(value: Value) =>
  () =>
    Promise.resolve(value);

export function startPhone(start: Start) {
  const name = (process.env.DURU_DEVICE ?? 'android') as keyof typeof DEVICES;
  const { width, height, ...device } = DEVICES[name];
  const info: PhoneInfo = { ...device, id: `stand-in-${name}` };
  let link = start.launch[0] ?? null;

  async function create({ pipe, raise, restart, session, site, target }: Device<PhoneEvents>) {
    await pipe.send(
      'Emulation.setDeviceMetricsOverride',
      { width, height, screenWidth: width, screenHeight: height, deviceScaleFactor: 2, mobile: true },
      session,
    );
    await pipe.send('Emulation.setScrollbarsHidden', { hidden: true }, session);
    const tell = (transfer: Transfer) => void raise('transfer', transfer);
    const { allowed, files, open } = createFiles(start.home, site, tell, { folders: FOLDERS });
    const texts = await openTexts(join(start.home, 'texts.json'));
    const encoder = createEncoder(pipe, site, target);
    const albums: { id: string; name: string }[] = [];
    let page: OpenPage | undefined;

    async function take(path: string): Promise<PhoneFile> {
      await open(path);
      const mime = lookup(path) ?? '';
      return { mime, name: basename(path), path: await files.copy(path, 'Picked') };
    }

    const wishes: PhoneWishes = {
      app: {
        launch: () => {
          const given = link;
          link = null;
          return Promise.resolve(given);
        },
        hideSplash: nothing,
        setShortcuts: nothing,
        restart: () => Promise.resolve(restart()),
      },
      screen: { lock: nothing, unlock: nothing, darkenStatusBar: nothing, keepAwake: nothing },
      texts,
      files: {
        ...files,
        async pick(kind, multiple) {
          const chosen = await pickFiles(pipe, session, kind, multiple);
          return chosen && Promise.all(chosen.map(take));
        },
      },
      photos: {
        albums: answer(albums),
        createAlbum: (name) => Promise.resolve(void albums.push({ id: name, name })),
        save: nothing,
      },
      sharing: { copyText: nothing, copyImage: nothing, openSheet: nothing, openOutside },
      browser: {
        async open(address) {
          page = await openPage(pipe, address, {
            begins: (at) => void raise('browser.begins', at),
            loaded: (at) => void raise('browser.loaded', at),
            closed: () => {
              page = undefined;
              void raise('browser.closed', null);
            },
          });
        },
        run: async (script) => page?.run(script),
        close: () => Promise.resolve(page?.close()),
      },
      newBoxes: { ask: newBoxes.ask },
      wifi: {
        address: answer(null),
        request: answer(true),
        scan: async () => (await listen()).networks,
        suggest: nothing,
        connect: joinNetwork,
        current: async () => (await listen()).current,
        removeSuggestion: forget,
      },
      beacons: { start: nothing, stop: nothing },
      airplay: { spoof: nothing, clear: nothing },
      ports,
      films: {
        serve: ({ host, port, path }) =>
          serveFilm({ host, port, path: allowed(path) }, () => void raise('film.ended', path)),
      },
      plugins: {
        run(id, service, action, args) {
          const says = (value: unknown, goesOn = false) => void raise('plugin', { id, says: value, goesOn });
          const fails = (error: unknown) => void raise('plugin', { id, fails: error });
          if (service === 'DetectChromeOS') says(false);
          else if (service === 'ScreenShareWebRTC') encoder.run(action, args, says, fails);
          // On a real phone, the plugin `ScreenShare` sends the screen to the box. The simulated phone sends nothing.
          else if (service === 'ScreenShare') says(action, action === 'startScreenShare');
          else fails(`${service} is not on this device`);
          return Promise.resolve();
        },
        takeLogs: answer([]),
      },
    };
    /**
     * Is called when the user starts the application while it already runs. If this start has a link, the page gets it.
     */
    const launched = ([address]: string[]) => void (address && raise('link', address));
    return { launched, wishes };
  }

  return startScripted<PhoneEvents>({
    ...start,
    shell: 'capacitor',
    info,
    flags: [`--window-size=${width},${height}`],
    create,
  });
}
