/**
 * Starts a browser with its own profile, which shows the client in a window without tabs, and controls it by a pipe.
 */
import { spawn } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { attempt } from './attempt.ts';
import { findBrowsers } from './browsers.ts';
import { MARK, screenName } from './capture.ts';
import { lockOf, unlock } from './lock.ts';
import { Pipe } from './pipe.ts';
import type { Site } from './site.ts';
import { isRecord, readToChange, writeStored } from './stored.ts';

/** The origin of the client's page. */
export const ORIGIN = 'http://duru.localhost';

const { env, platform } = process;

const ALLOWED = 1;

/** Preferences of the browser profile that only this application uses, under the browser's own names. */
const PREFERENCES = {
  // The browser must not offer to save passwords or to translate, because its offers would cover the client.
  credentials_enable_service: false,
  translate: { enabled: false },
  // Only the client may capture the screen. The browser is started with flags that let it share a screen without asking
  // the user, and the pages on which the user signs in must not profit from them.
  hardware: { screen_capture_enabled: false, screen_capture_allowed_by_origins: [ORIGIN] },
  // The client may open windows without a press of the user. Other sites may not.
  profile: { content_settings: { exceptions: { popups: { [`${ORIGIN}:80,*`]: { setting: ALLOWED } } } } },
};

function merged(stored: unknown, own: Record<string, unknown>): Record<string, unknown> {
  const known = isRecord(stored) ? stored : {};
  const changed = Object.entries(own).map(([key, value]) => [key, isRecord(value) ? merged(known[key], value) : value]);
  return { ...known, ...Object.fromEntries(changed) };
}

/** Resolves with whether the browser will start with all of `PREFERENCES`. */
async function setPreferences(profile: string) {
  const file = join(profile, 'Default', 'Preferences');
  const areSet = await attempt('the preferences of its browser', () => {
    // Keep other users of this computer out of this folder, because it contains the user's sign-ins.
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    writeStored(file, merged(readToChange(file), PREFERENCES));
    return true;
  });
  return areSet ?? false;
}

interface Options {
  /** The folder in which Duru and its browser keep their data. */
  home: string;
  /** Serves the client's page to the browser, from this computer. */
  site: Site;
  /**
   * More flags for the browser, such as the size of its window. They stand after the flags that every browser gets: if
   * a flag is given twice, the last one counts.
   */
  flags?: string[];
}

/** The folder in which the browser writes its crash reports. */
const crashFolder = (home: string) => join(home, 'Crashes');

/** Starts the browser in a window that shows this page. */
export function startBrowser(program: string, page: string, { home, site, flags = [] }: Options) {
  const browser = spawn(
    program,
    [
      `--user-data-dir=${home}`,
      `--app=${ORIGIN}${page}`,
      '--window-size=960,650',
      // The local web server has another port at each start. This rule hides the port, because the client finds its
      // stored data only if its page always has the same origin.
      `--host-resolver-rules=MAP ${new URL(ORIGIN).hostname} 127.0.0.1:${site.port}`,
      '--test-type', // prevents the browser's warning about the flag `--host-resolver-rules`
      '--no-first-run',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []), // as root, the browser refuses to start with its sandbox
      '--no-default-browser-check',
      // Under Wayland, no program can hide its window or keep it on top. An X program can.
      ...(platform === 'linux' && env.DISPLAY ? ['--ozone-platform=x11'] : []),
      '--hide-crash-restore-bubble',
      '--disable-features=HttpsUpgrades', // opens http addresses as they are, without trying HTTPS first
      // Browsers slow down the pages of hidden windows. But a hidden client must continue to share, and to receive
      // alerts.
      '--disable-background-timer-throttling',
      '--disable-renderer-backgrounding',
      '--disable-backgrounding-occluded-windows',
      '--autoplay-policy=no-user-gesture-required',
      ...flags,
      ...(env.DURU_BROWSER_FLAGS?.split(' ') ?? []),
    ],
    {
      env: { ...env, BREAKPAD_DUMP_LOCATION: crashFolder(home) },
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    },
  );
  const [, , , out, input] = browser.stdio;
  const pipe = new Pipe(out as Writable, input as Readable);
  const lock = lockOf(browser.pid);
  const exited = new Promise<number | null>((resolve) => {
    browser.once('exit', (code) => void unlock(home, lock).then(() => resolve(code)));
    browser.once('error', () => resolve(null));
  });
  return {
    pipe,
    /** Resolves with the browser's exit code. */
    exited,
    pid: browser.pid,
    /**
     * Ends the browser, also if it follows no commands. Resolves when it has ended, so that another one can start.
     * `patience` is the time that it has for its last work, such as writing what the page has stored.
     */
    async end(patience = PATIENCE_MS.close) {
      pipe.tell('Browser.close');
      await Promise.race([exited, pause(patience)]);
      browser.kill('SIGKILL');
      await exited;
    },
  };
}

const PATIENCE_MS = {
  /** How long a browser may take from its start until the host controls it. If the school forbids that, it never does. */
  start: 60_000,
  close: 3000,
};

/** Resolves with the browser's first page as soon as it has a window. */
const firstPage = (pipe: Pipe) =>
  new Promise<string>((resolve) => {
    pipe.listen(({ method, params }) => {
      if (method === 'Target.targetCreated' && params.targetInfo.type === 'page') resolve(params.targetInfo.targetId);
    });
    pipe.tell('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] });
  });

async function attach(pipe: Pipe) {
  const target = await firstPage(pipe);
  const { sessionId: session } = await pipe.send('Target.attachToTarget', { targetId: target, flatten: true });
  const { result } = await pipe.send('Runtime.evaluate', { expression: 'navigator.languages[0]' }, session);
  return { target, session: session as string, language: String(result.value) };
}

/** Resolves after `time` milliseconds. This timer alone doesn't keep the host's process running. */
const pause = (time: number) => wait(time, undefined, { ref: false });

/** The browser has handed over to that of another host, which already shows the client to this user. */
export class Handover extends Error {}

/** Resolves with undefined if the browser runs, but follows no commands. */
async function startSteered(program: string, language: string, options: Options) {
  const flags = ['--remote-debugging-pipe'];
  // The browser shares the only screen, or a window that the user has chosen in the client, without asking. Without the
  // preferences, sign-in pages could profit from that, too.
  if (await setPreferences(options.home)) {
    flags.push(`--auto-select-desktop-capture-source=${screenName(language)}`);
    flags.push(`--auto-select-window-capture-source-by-title=${MARK}`);
  }
  const browser = startBrowser(program, '/', { ...options, flags: [...flags, ...(options.flags ?? [])] });
  const ended = browser.exited.then((code) => {
    throw code === 0 ? new Handover('it already shows Duru') : new Error('it has ended');
  });
  const page = await Promise.race([attach(browser.pipe), ended, pause(PATIENCE_MS.start)]).catch(async (error) => {
    await browser.end();
    throw error;
  });
  if (!page) return void (await browser.end());
  return {
    ...browser,
    ...page,
    /** The folder of the crash reports that are complete. */
    crashReports: join(crashFolder(options.home), platform === 'win32' ? 'reports' : 'pending'),
  };
}

/** A browser that shows the client's page, and follows the host's commands. */
export type SteeredBrowser = NonNullable<Awaited<ReturnType<typeof startSteered>>>;

/**
 * Starts the client in the first installed browser that the host can control. If browsers have started, but none lets
 * the host control it, resolves with the path of one of them. Rejects if no browser starts.
 */
export async function openBrowser(options: Options): Promise<SteeredBrowser | string> {
  const expected = Intl.DateTimeFormat().resolvedOptions().locale;
  let refusing: string | undefined;
  let reason: unknown;
  for (const program of findBrowsers()) {
    try {
      const browser = await startSteered(program, expected, options);
      // To share the screen without asking, the browser was started with the screen's name in the language that we
      // expected. If the browser uses another language, start it again with the right name.
      if (browser && screenName(browser.language) !== screenName(expected)) {
        await browser.end();
        return (await startSteered(program, browser.language, options)) ?? program;
      }
      if (browser) return browser;
      refusing ??= program;
    } catch (error) {
      if (error instanceof Handover) throw error;
      console.warn(`${program} can't show Duru: ${(error as Error).message}`);
      reason = error;
    }
  }
  if (refusing === undefined) throw reason;
  return refusing;
}
