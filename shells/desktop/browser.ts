/**
 * Starts a browser with its own profile, which shows the client in a window without tabs, and controls it by a pipe.
 */
import { spawn } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { findBrowsers } from './browsers.ts';
import { MARK, screenName } from './capture.ts';
import { Pipe } from './pipe.ts';
import type { Site } from './site.ts';
import { isRecord, readStored, writeStored } from './stored.ts';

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

function setPreferences(profile: string) {
  const file = join(profile, 'Default', 'Preferences');
  // Keep other users of this computer out of this folder, because it contains the user's sign-ins.
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeStored(file, merged(readStored(file, {}), PREFERENCES));
}

/** The folder in which the browser writes its crash reports. */
const crashFolder = (profile: string) => join(profile, 'Crashes');

/** The folder of the crash reports that are complete. */
export const crashRecords = (profile: string) =>
  join(crashFolder(profile), platform === 'win32' ? 'reports' : 'pending');

interface Options {
  profile: string;
  /** Serves the client's page to the browser, from this computer. */
  site: Site;
  /**
   * More flags for the browser, such as the size of its window. They stand after the flags that every browser gets: if
   * a flag is given twice, the last one counts.
   */
  flags?: string[];
}

/** Starts the browser in a window that shows this page. */
function start(program: string, page: string, { site, profile, flags = [] }: Options) {
  setPreferences(profile);
  const browser = spawn(
    program,
    [
      `--user-data-dir=${profile}`,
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
      env: { ...env, BREAKPAD_DUMP_LOCATION: crashFolder(profile) },
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    },
  );
  const [, , , out, input] = browser.stdio;
  return {
    pipe: new Pipe(out as Writable, input as Readable),
    exited: new Promise<number | null>((resolve) => {
      browser.once('exit', resolve).once('error', () => resolve(null));
    }),
    pid: browser.pid,
    kill: () => browser.kill('SIGKILL'),
  };
}

type Running = ReturnType<typeof start>;

const PATIENCE_MS = {
  /**
   * How long a browser may take from its start until the host controls it. A computer that has just started is slow.
   */
  window: 60_000,
  /**
   * How long a browser that has asked for the client's page may take until the host controls it. If the school forbids
   * remote control, the browser never answers.
   */
  answer: 10_000,
  /**
   * When the host has failed to control a browser, it waits this long for the browser's exit. A browser that still runs
   * then counts as one whose remote control the school forbids.
   */
  end: 500,
  close: 3000,
};

/** Waits for the browser's first page, and connects to it. */
async function attach(pipe: Pipe) {
  for (;;) {
    const { targetInfos } = await pipe.send('Target.getTargets');
    const page = targetInfos.find(({ type }: { type: string }) => type === 'page');
    if (page) {
      const target: string = page.targetId;
      const { sessionId: session } = await pipe.send('Target.attachToTarget', { targetId: target, flatten: true });
      const expression = 'navigator.languages[0]';
      const { result } = await pipe.send('Runtime.evaluate', { expression }, session);
      return { target, session: session as string, language: String(result.value) };
    }
    await wait(20);
  }
}

async function fail(reason: string, when: Promise<unknown>): Promise<never> {
  await when;
  throw new Error(reason);
}

/** Resolves after `time` milliseconds. This timer alone doesn't keep the host's process running. */
const pause = (time: number) => wait(time, undefined, { ref: false });

async function end({ pipe, exited, kill }: Running) {
  pipe.tell('Browser.close');
  await Promise.race([exited, pause(PATIENCE_MS.close)]);
  kill();
  await exited;
}

/** Facts that make the next start quick: the browser's language, and which browsers couldn't show the client. */
interface Known {
  language?: string;
  /** The browsers that could not show the client. They are tried again, but last. */
  silent?: string[];
}

/** The browser runs, but the host can't control it. Probably the school forbids remote control. */
class Refusal extends Error {}

async function startSteered(program: string, language: string, options: Options) {
  const flags = [
    '--remote-debugging-pipe',
    // The browser shares the only screen, or a window that the user has chosen in the client, without asking.
    `--auto-select-desktop-capture-source=${screenName(language)}`,
    `--auto-select-window-capture-source-by-title=${MARK}`,
    ...(options.flags ?? []),
  ];
  const visited = options.site.nextVisit();
  const browser = start(program, '/', { ...options, flags });
  try {
    const page = await Promise.race([
      attach(browser.pipe),
      fail('it opens no window', pause(PATIENCE_MS.window)),
      fail(
        'it answers no commands',
        visited.then(() => pause(PATIENCE_MS.answer)),
      ),
    ]);
    return { ...browser, ...page };
  } catch (error) {
    const hasEnded = await Promise.race([browser.exited.then(() => true), pause(PATIENCE_MS.end)]);
    await end(browser);
    throw hasEnded ? error : new Refusal((error as Error).message);
  }
}

/**
 * Starts the client in the first installed browser that the host can control. Resolves with null if a browser has
 * started, but none lets the host control it. Rejects if no browser starts.
 */
export async function openBrowser(options: Options) {
  const file = join(options.profile, 'browser.json');
  const known = readStored<Known>(file, {});
  const silent = new Set(known.silent);
  const programs = findBrowsers().sort((one, other) => Number(silent.has(one)) - Number(silent.has(other)));
  const expected = known.language ?? Intl.DateTimeFormat().resolvedOptions().locale;
  const errors: unknown[] = [];
  for (const program of programs) {
    try {
      const browser = await startSteered(program, expected, options);
      const { language } = browser;
      silent.delete(program);
      writeStored(file, { language, silent: [...silent] } satisfies Known);
      // To share the screen without asking, the browser was started with the screen's name in the language that we
      // expected. If the browser uses another language, start it again with the right name.
      if (screenName(language) === screenName(expected)) return browser;
      await end(browser);
      return await startSteered(program, language, options);
    } catch (error) {
      console.warn(`${program} can't show Duru: ${(error as Error).message}`);
      errors.push(error);
      silent.add(program);
    }
  }
  if (errors.some((error) => error instanceof Refusal)) return null;
  throw errors[0];
}

/** Shows a page without controlling the browser. This works even if the school forbids remote control. */
export function showPage(page: string, options: Options) {
  const [program = ''] = findBrowsers();
  return start(program, page, options);
}
