/** Simulates the device on which the client runs in the packaged browser application, mostly a Chromebook. */
import { readFileSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { homedir, networkInterfaces } from 'node:os';
import { basename, join } from 'node:path';
import { createFiles } from '../desktop/files.ts';
import { openOutside } from '../desktop/links.ts';
import { ports } from '../desktop/ports.ts';
import { serveFilm } from '../desktop/films.ts';
import { startScripted, type Device, type Start } from '../scripted/host.ts';
import { openTexts } from '../scripted/texts.ts';
import { createAlertWindow } from './alert.ts';
import { Background } from './background.ts';
import type { PackagedAppEvents, PackagedAppWishes } from './api.ts';
import { createViews, ONE_PROCESS } from './views.ts';
import { createWindow, SIZE } from './window.ts';

/**
 * The devices that this host can play. On `windows`, the packaged application asks its user to install the desktop
 * application for Windows instead.
 */
const DEVICES = {
  chromebook: { system: 'X11; CrOS x86_64 16033.51.0', engine: 138 },
  /**
   * Simulates a Chromebook with an older browser. Version 122 is the last that can run the application's own program
   * for encoding the screen.
   */
  'old-chromebook': { system: 'X11; CrOS x86_64 15753.55.0', engine: 122 },
  windows: { system: 'Windows NT 10.0; Win64; x64', engine: 138 },
} as const;

const ENCODER = readFileSync(new URL('encoder.js', import.meta.url), 'utf8');
const DOWNLOADS = join(homedir(), 'Downloads');

export function startPackagedApp(start: Start) {
  const { engine, system } = DEVICES[(process.env.DURU_DEVICE ?? 'chromebook') as keyof typeof DEVICES];
  const userAgent = `Mozilla/5.0 (${system}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${engine}.0.0.0 Safari/537.36`;

  async function create(device: Device<PackagedAppEvents>) {
    const { pipe, raise, session, site, target } = device;
    const { allowed, files, open } = createFiles(start.home, site, () => {}, { folders: [] });
    const chosen = async (path: string) => {
      await open(path);
      await files.keep(path);
    };
    const texts = await openTexts(join(start.home, 'texts.json'), (key, text) => {
      void raise('stored', { key, text });
      stored({ key, text });
    });
    const { read, remove } = await openTexts(join(start.home, 'shared-texts.json'));
    const window = createWindow(device);
    const { alert, stored } = createAlertWindow(device, texts);
    await pipe.send('Page.enable', {}, session);
    await pipe.send('Page.addScriptToEvaluateOnNewDocument', { source: ENCODER }, session);
    const background = new Background(
      { show: window.show, post: (launch) => void raise('launch', launch) },
      start.launch[0],
    );
    pipe.listen(({ method, params, sessionId }) => {
      const { frame } = params ?? {};
      if (sessionId === session && method === 'Page.frameNavigated' && frame.id === target) background.disconnect();
    });

    const wishes: PackagedAppWishes = {
      background: { connect: () => Promise.resolve(background.connect()) },
      system: {
        languages: () => Promise.resolve(['en-US', 'en']),
        addresses: () =>
          Promise.resolve(
            Object.entries(networkInterfaces()).flatMap(([adapter, entries = []]) =>
              entries.map(({ address }) => ({ adapter, address })),
            ),
          ),
        openOutside,
        keepAwake: () => Promise.resolve(),
      },
      window,
      capture: {
        async choose() {
          // A page may open the browser's dialog for sharing the screen only after a press of the user, so the host
          // pretends one.
          await pipe.send('Runtime.evaluate', { expression: '0', userGesture: true }, session);
          return { hasSound: true };
        },
      },
      alert,
      files: {
        address: files.address,
        stat: files.stat,
        hash: files.hash,
        // A real device asks the user where to save the file. Here, it goes into the folder `Downloads`, and a test's
        // script can pretend another answer.
        async save(name) {
          await mkdir(DOWNLOADS, { recursive: true });
          return site.writable(join(DOWNLOADS, basename(name)));
        },
      },
      ports,
      films: {
        serve: ({ host, port, path }) =>
          serveFilm({ host, port, path: allowed(path) }, () => void raise('film.ended', path)),
      },
      views: createViews(device, start.dist),
      texts,
      sharedTexts: { read, remove },
    };
    return { launched: ([link]: string[]) => void background.launch(link), chosen, wishes };
  }

  return startScripted<PackagedAppEvents>({
    ...start,
    shell: 'chrome',
    info: {},
    flags: [`--window-size=${SIZE.width},${SIZE.height}`, `--user-agent=${userAgent}`, ...ONE_PROCESS],
    create,
  });
}
