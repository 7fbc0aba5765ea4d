/** Finds an installed browser and starts it with a profile of its own and a window without tabs. */
import { spawn } from 'node:child_process';
import { accessSync, constants, mkdirSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { MARK, screenName } from './capture.ts';
import { Pipe } from './pipe.ts';
import { readStored, writeStored } from './stored.ts';

/** Where every shell serves the client's page. */
export const ORIGIN = 'http://duru.localhost';

const { env, platform } = process;
const { locale } = Intl.DateTimeFormat().resolvedOptions();
const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];
const PLACES: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['Google Chrome', 'Microsoft Edge', 'Chromium'].map(
    (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
  ),
  win32: [env['ProgramFiles'], env['ProgramFiles(x86)'], env.LOCALAPPDATA].flatMap((folder) =>
    folder
      ? [join(folder, 'Google/Chrome/Application/chrome.exe'), join(folder, 'Microsoft/Edge/Application/msedge.exe')]
      : [],
  ),
};

export function findBrowser(): string {
  const onPath = (env.PATH ?? '').split(delimiter).flatMap((folder) => NAMES.map((name) => join(folder, name)));
  const found = [env.DURU_BROWSER, ...(PLACES[platform] ?? onPath)].find((file) => file && runs(file));
  if (!found) throw new Error('Duru needs Chrome, Edge or Chromium. Install one, or name it in DURU_BROWSER.');
  return found;
}

function runs(file: string) {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** What the browser would offer its own users, in windows over the client's. */
const PREFERENCES = {
  credentials_enable_service: false,
  translate: { enabled: false },
};

function setPreferences(profile: string) {
  const file = join(profile, 'Default', 'Preferences');
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 }); // sign-ins lie there
  writeStored(file, { ...readStored(file, {}), ...PREFERENCES });
}

/** Where the browser writes down what it was doing when it crashed. */
const crashFolder = (profile: string) => join(profile, 'Crashes');

/** The records of its crashes, once each is complete. */
export const crashRecords = (profile: string) =>
  join(crashFolder(profile), platform === 'win32' ? 'reports' : 'pending');

interface Options {
  origin: string;
  port: number;
  profile: string;
  /** The last of a kind counts, so these count before those of every application. */
  flags?: string[];
}

export function startBrowser({ origin, port, profile, flags = [] }: Options) {
  setPreferences(profile);
  const browser = spawn(
    findBrowser(),
    [
      '--remote-debugging-pipe',
      `--user-data-dir=${profile}`,
      `--app=${origin}/`,
      '--window-size=960,650',
      // The client keeps one origin, and with it its storage, whatever port was free this time.
      `--host-resolver-rules=MAP ${new URL(origin).hostname} 127.0.0.1:${port}`,
      '--test-type', // else a bar in the window warns of the rule above
      '--no-first-run',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []), // the browser refuses to start as root with it
      '--no-default-browser-check',
      '--hide-crash-restore-bubble',
      '--disable-popup-blocking', // sign-in windows also open by themselves
      '--disable-features=HttpsUpgrades', // rooms and intranets have plain addresses
      // A hidden window goes on sharing, and alerts reach it.
      '--disable-background-timer-throttling',
      '--disable-renderer-backgrounding',
      '--disable-backgrounding-occluded-windows',
      '--autoplay-policy=no-user-gesture-required',
      // The only screen and a window chosen in the client need no question; other wishes open the browser's list.
      `--auto-select-desktop-capture-source=${screenName(locale)}`,
      `--auto-select-window-capture-source-by-title=${MARK}`,
      ...flags,
      ...(env.DURU_BROWSER_FLAGS?.split(' ') ?? []),
    ],
    {
      env: { ...env, BREAKPAD_DUMP_LOCATION: crashFolder(profile) },
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    },
  );
  const [, , , out, input] = browser.stdio;
  const exited = new Promise<number | null>((resolve) => browser.once('exit', resolve));
  return {
    pipe: new Pipe(out as Writable, input as Readable),
    exited,
    pid: browser.pid,
    kill: () => browser.kill('SIGKILL'),
  };
}

export async function firstPage(pipe: Pipe): Promise<string> {
  for (;;) {
    const { targetInfos } = await pipe.send('Target.getTargets');
    const page = targetInfos.find(({ type }: { type: string }) => type === 'page');
    if (page) return page.targetId;
    await wait(20);
  }
}
