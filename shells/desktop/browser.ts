/** Starts a browser with a profile of its own and a window without tabs, and takes the way on which it is steered. */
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

/** Where every shell serves the client's page. */
export const ORIGIN = 'http://duru.localhost';

const { env, platform } = process;

const ALLOWED = 1;

/** By the browser's own names. They count for this profile, where nobody else opens pages. */
const PREFERENCES = {
  // What the browser would offer its own users, in windows over the client's.
  credentials_enable_service: false,
  translate: { enabled: false },
  // The flags below choose the screen without a question, for every page: also for those on which people sign in.
  hardware: { screen_capture_enabled: false, screen_capture_allowed_by_origins: [ORIGIN] },
  // The client opens such pages without a press. They themselves can't.
  profile: { content_settings: { exceptions: { popups: { [`${ORIGIN}:80,*`]: { setting: ALLOWED } } } } },
};

function merged(stored: unknown, own: Record<string, unknown>): Record<string, unknown> {
  const known = isRecord(stored) ? stored : {};
  const changed = Object.entries(own).map(([key, value]) => [key, isRecord(value) ? merged(known[key], value) : value]);
  return { ...known, ...Object.fromEntries(changed) };
}

function setPreferences(profile: string) {
  const file = join(profile, 'Default', 'Preferences');
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 }); // sign-ins lie there
  writeStored(file, merged(readStored(file, {}), PREFERENCES));
}

/** Where the browser writes down what it was doing when it crashed. */
const crashFolder = (profile: string) => join(profile, 'Crashes');

/** The records of its crashes, once each is complete. */
export const crashRecords = (profile: string) =>
  join(crashFolder(profile), platform === 'win32' ? 'reports' : 'pending');

interface Options {
  profile: string;
  /** Serves the client. */
  site: Site;
  /** The last of a kind counts, so these count before those of every application. */
  flags?: string[];
}

/** In a window with this page. */
function start(program: string, page: string, { site, profile, flags = [] }: Options) {
  setPreferences(profile);
  const browser = spawn(
    program,
    [
      `--user-data-dir=${profile}`,
      `--app=${ORIGIN}${page}`,
      '--window-size=960,650',
      // The client keeps one origin, and with it its storage, whatever port was free this time.
      `--host-resolver-rules=MAP ${new URL(ORIGIN).hostname} 127.0.0.1:${site.port}`,
      '--test-type', // else a bar in the window warns of the rule above
      '--no-first-run',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []), // the browser refuses to start as root with it
      '--no-default-browser-check',
      '--hide-crash-restore-bubble',
      '--disable-features=HttpsUpgrades', // rooms and intranets have plain addresses
      // A hidden window goes on sharing, and alerts reach it.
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

/** In ms. */
const PATIENCE = {
  /** Until its window asks for the client's page. A computer that has just started is slow. */
  window: 60_000,
  /** From then on. A browser that is not to be steered leaves all orders unanswered. */
  answer: 10_000,
  /** Until a browser has ended whose pipe has closed. */
  end: 500,
  close: 3000,
};

/** The first page, once it can be steered. */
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

/** The same wait as elsewhere, but the application can end meanwhile. */
const pause = (time: number) => wait(time, undefined, { ref: false });

async function end({ pipe, exited, kill }: Running) {
  pipe.tell('Browser.close');
  await Promise.race([exited, pause(PATIENCE.close)]);
  kill();
  await exited;
}

/** What the last start has found out, so that the next one is quick. */
interface Known {
  language?: string;
  /** Those that followed no orders. They are tried again, but last. */
  silent?: string[];
}

/** The browser runs, but its school keeps it from being steered. */
class Refusal extends Error {}

async function startSteered(program: string, language: string, options: Options) {
  const flags = [
    '--remote-debugging-pipe',
    // The only screen and a window chosen in the client need no question; other wishes open the browser's list.
    `--auto-select-desktop-capture-source=${screenName(language)}`,
    `--auto-select-window-capture-source-by-title=${MARK}`,
    ...(options.flags ?? []),
  ];
  const visited = options.site.nextVisit();
  const browser = start(program, '/', { ...options, flags });
  try {
    const page = await Promise.race([
      attach(browser.pipe),
      fail('it opens no window', pause(PATIENCE.window)),
      fail(
        'it follows no orders',
        visited.then(() => pause(PATIENCE.answer)),
      ),
    ]);
    return { ...browser, ...page };
  } catch (error) {
    const hasEnded = await Promise.race([browser.exited.then(() => true), pause(PATIENCE.end)]);
    await end(browser);
    throw hasEnded ? error : new Refusal((error as Error).message);
  }
}

/** Null when none of this computer's browsers lets itself be steered. Rejects when none runs at all. */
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
      // It finds the screen by the name that the screen has in its own language, which need not be the system's.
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

/** A window that follows no orders. */
export function showPage(page: string, options: Options) {
  const [program = ''] = findBrowsers();
  return start(program, page, options);
}
