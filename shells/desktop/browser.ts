/**
 * Starts a browser with its own profile, which shows the client in a window without tabs, and controls it by a pipe.
 */
import { spawn } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { arrayP, objectP, optionalP } from '../../app/lib/validation/combinators.ts';
import { stringP } from '../../app/lib/validation/primitives.ts';
import type { Validated } from '../../app/lib/validation/validator.ts';
import { attempt } from './attempt.ts';
import { findBrowsers } from './browsers.ts';
import { MARK, screenName } from './capture.ts';
import { passingFolder, profileFor } from './home.ts';
import { isLockedElsewhere, isTaken, lockOf, unlock } from './lock.ts';
import { Pipe } from './pipe.ts';
import type { Site } from './site.ts';
import { isRecord, readStored, readToChange, writeStored } from './stored.ts';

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
  /** The folder in which Duru keeps its data. */
  home: string;
  /** Serves the client's page to the browser, from this computer. */
  site: Site;
  /**
   * More flags for the browser, such as the size of its window. They stand after the flags that every browser gets: if
   * a flag is given twice, the last one counts.
   */
  flags?: string[];
  /** Is called if the user closes the window before the host controls the browser. The browser then starts anew. */
  closed?: () => void;
}

interface StartOptions extends Options {
  /** The folder in which the browser keeps its own data. Only a snap has another one than `home`. */
  profile: string;
}

/** The folder in which the browser writes its crash reports. */
const crashFolder = (profile: string) => join(profile, 'Crashes');

/** Starts the browser in a window that shows this page. */
function start(program: string, page: string, { site, profile, flags = [] }: StartOptions) {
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
  const pipe = new Pipe(out as Writable, input as Readable);
  const lock = lockOf(browser.pid);
  const exited = new Promise<number | null>((resolve) => {
    browser.once('exit', (code) => void unlock(profile, lock).then(() => resolve(code)));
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
  /**
   * How long a browser may take from its start until the host controls it. A computer that has just started is slow.
   */
  window: 60_000,
  /**
   * How long a browser that has asked for the client's page may take until the host controls it. If the school forbids
   * remote control, the browser never answers.
   */
  answer: 10_000,
  close: 3000,
};

/** Resolves with the browser's first page as soon as it has a window, even if the user closes that at once. */
const firstPage = (pipe: Pipe) =>
  new Promise<string>((resolve) => {
    pipe.listen(({ method, params }) => {
      if (method === 'Target.targetCreated' && params.targetInfo.type === 'page') resolve(params.targetInfo.targetId);
    });
    pipe.tell('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] });
  });

const pageClosed = (pipe: Pipe, target: string) =>
  new Promise<void>((resolve) => {
    pipe.listen(({ method, params }) => {
      if (method === 'Target.targetDestroyed' && params.targetId === target) resolve();
    });
  });

async function attach(pipe: Pipe, target: string) {
  const { sessionId: session } = await pipe.send('Target.attachToTarget', { targetId: target, flatten: true });
  const { result } = await pipe.send('Runtime.evaluate', { expression: 'navigator.languages[0]' }, session);
  return { target, session: session as string, language: String(result.value) };
}

async function fail(reason: Error, when: Promise<unknown>): Promise<never> {
  await when;
  throw reason;
}

/** Resolves after `time` milliseconds. This timer alone doesn't keep the host's process running. */
const pause = (time: number) => wait(time, undefined, { ref: false });

/** Notes that make the next start quick. */
const notesP = objectP({
  /** The browser's language. */
  language: optionalP(stringP),
  /** The browsers that the host could not control. They are tried again, but last. */
  silent: optionalP(arrayP(stringP)),
  /** The browser that the host has controlled last. If it is silent, it is only slow. */
  last: optionalP(stringP),
});
type Notes = Partial<Validated<typeof notesP>>;
const notesFile = (home: string) => join(home, 'browser.json');

/** The notes of this run. They count even if their file can't be written. */
let notes: Notes | undefined;

function readNotes(home: string): Notes {
  const stored = notesP(readStored<unknown>(notesFile(home), {}));
  return (notes ??= stored.success ? stored.value : {});
}

async function addNotes(home: string, news: Notes) {
  notes = { ...readNotes(home), ...news };
  await attempt('notes for its next start', () => writeStored(notesFile(home), notes));
}

/** The browser runs, but the host can't control it. Probably the school forbids remote control. */
class Refusal extends Error {}

/** The user has closed the window before the host controls the browser. */
class ClosedWindow extends Error {}

/** The browser has handed over to that of another host, which already shows the client to this user. */
export class Handover extends Error {}

async function startSteered(program: string, language: string, options: StartOptions) {
  const { home, profile, site } = options;
  const flags = ['--remote-debugging-pipe'];
  // The browser shares the only screen, or a window that the user has chosen in the client, without asking. Without the
  // preferences, sign-in pages could profit from that, too.
  if (await setPreferences(profile)) {
    flags.push(`--auto-select-desktop-capture-source=${screenName(language)}`);
    flags.push(`--auto-select-window-capture-source-by-title=${MARK}`);
  }
  const visited = site.nextVisit();
  const browser = start(program, '/', { ...options, flags: [...flags, ...(options.flags ?? [])] });
  let hasAnswered = false;
  browser.pipe.send('Browser.getVersion').then(
    () => (hasAnswered = true),
    () => {}, // the browser has ended, which the commands below notice, too
  );
  /** Stays false if the browser ends by itself, for example after its own update. */
  let hasWindow = false;
  async function connect() {
    const target = await firstPage(browser.pipe);
    hasWindow = true;
    // On a Mac, the browser goes on without a window, and a page that is closed just now never answers.
    const closed = fail(new ClosedWindow('its window was closed'), pageClosed(browser.pipe, target));
    return Promise.race([attach(browser.pipe, target), closed]);
  }
  const isKnown = notes?.last === program;
  async function silence() {
    await visited;
    await pause(isKnown ? PATIENCE_MS.window : PATIENCE_MS.answer);
    if (hasAnswered) await browser.exited; // it is only slow
  }
  async function darkness() {
    await pause(PATIENCE_MS.window);
    if (await isLockedElsewhere(profile)) await browser.exited; // its question waits for the user
  }
  try {
    const page = await Promise.race([
      connect(),
      fail(new Error('it has ended'), browser.exited),
      fail(new Refusal('it opens no window'), darkness()),
      fail(new Refusal('it answers no commands'), silence()),
    ]);
    return {
      ...browser,
      ...page,
      /** The folder of the client's texts. While another computer uses the browser's profile, this is a passing one. */
      home,
      /** The folder of the crash reports that are complete. */
      crashReports: join(crashFolder(profile), platform === 'win32' ? 'reports' : 'pending'),
    };
  } catch (error) {
    await browser.end();
    const hasCrashed = (await browser.exited) !== 0;
    if (!hasCrashed && !hasWindow && (await isTaken(profile))) throw new Handover('it already shows Duru');
    const hasEndedInOrder = hasWindow && !hasCrashed && !(error instanceof Refusal);
    if (error instanceof ClosedWindow || hasEndedInOrder) options.closed?.();
    throw error;
  }
}

/** A browser that shows the client's page, and follows the host's commands. */
export type SteeredBrowser = Awaited<ReturnType<typeof startSteered>>;

/**
 * Starts a browser once more if it ends early. After its own update, a browser can do that once, and the user may close
 * its window at once.
 */
const startAnyway = (program: string, language: string, options: StartOptions) =>
  startSteered(program, language, options).catch(async (error: unknown) => {
    const isFinal = error instanceof Refusal || error instanceof Handover;
    if (isFinal || (await isLockedElsewhere(options.profile))) throw error;
    console.warn(`${program} is started once more: ${(error as Error).message}`);
    return startSteered(program, language, options);
  });

/**
 * Starts the client in the first installed browser that the host can control. If browsers have started, but none lets
 * the host control it, resolves with the path of one of them. Rejects if no browser starts. If the profile stays with
 * another computer, the client gets another one, in which its user has to sign in.
 */
export async function openBrowser(options: Options): Promise<SteeredBrowser | string> {
  const { home } = options;
  const { language: expected = Intl.DateTimeFormat().resolvedOptions().locale, silent = [] } = readNotes(home);
  const found = await Promise.all(
    findBrowsers().map(async (program) => ({ program, profile: await profileFor(program, home) })),
  );
  /** A snap comes after other browsers: in its own folder, it lacks what they have stored, such as drawings. */
  const rank = ({ program, profile }: (typeof found)[number]) =>
    (silent.includes(program) ? 2 : 0) + (profile !== home && program !== env.DURU_BROWSER ? 1 : 0);
  const programs = found.sort((one, other) => rank(one) - rank(other));
  const refusing = new Set(silent);
  const errors: unknown[] = [];
  let refused: string | undefined;
  for (const { program, profile } of programs) {
    const own = { ...options, profile };
    try {
      const browser = await startAnyway(program, expected, own);
      const { language } = browser;
      refusing.delete(program);
      await addNotes(home, { language, last: program, silent: [...refusing] });
      // To share the screen without asking, the browser was started with the screen's name in the language that we
      // expected. If the browser uses another language, start it again with the right name.
      if (screenName(language) === screenName(expected)) return browser;
      await browser.end();
      return await startAnyway(program, language, own);
    } catch (error) {
      console.warn(`${program} can't show Duru: ${(error as Error).message}`);
      if (error instanceof Handover) throw error;
      if (await isLockedElsewhere(profile)) {
        const other = await passingFolder();
        if (other !== home) return openBrowser({ ...options, home: other });
      }
      errors.push(error);
      if (!(error instanceof Refusal)) continue;
      // No school forbids a snap to be controlled: snaps may just not pass the pipe on. So it can't explain anything.
      if (profile !== home) continue;
      refused ??= program;
      refusing.add(program);
      await addNotes(home, { last: undefined });
    }
  }
  if (refused !== undefined) return refused;
  throw errors[0];
}

/**
 * Shows a page in a browser that the host can't control, because the school forbids it. `answered` is called if the
 * browser follows commands after all, and was only slow.
 */
export function showPage(program: string, page: string, options: Options, answered: () => void) {
  const browser = start(program, page, { ...options, profile: options.home, flags: ['--remote-debugging-pipe'] });
  const note = () => addNotes(options.home, { last: program });
  browser.pipe
    .send('Browser.getVersion')
    .then(note)
    .then(answered, () => {}); // fails when the browser ends
  return browser;
}
