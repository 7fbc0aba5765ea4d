import { spawn, type ChildProcess } from 'node:child_process';
import { appendFile, mkdir, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Browser, type Page } from '@playwright/test';
import type { Display } from '../../shells/desktop/api.ts';
import { AMIRA, expect, logIn, openRoom, test as base } from './client.ts';
import { ONE_ENCODER_THREAD } from './flags.ts';

/** One step of a stand-in program. `shells/desktop/native/stand-in.mjs` describes all steps. */
type Step =
  | { print: string }
  | { complain: string }
  | { answer: unknown }
  | { refuse: string }
  | { wait: number }
  | { exit: number }
  | { die: true };

interface Rule {
  args?: string;
  steps?: Step[];
  /** What a native module does when it is called. The keys are the names of the calls. */
  calls?: Record<string, Step[]>;
}

interface Call {
  args?: string[];
  line?: string;
}

interface StartOptions {
  /** The system on which the client believes to run. If it isn't the real one, a script simulates its commands. */
  system?: 'windows' | 'mac' | 'linux';
  /** More arguments for the application, such as a link. */
  args?: string[];
  env?: NodeJS.ProcessEnv;
  /** Values that replace those of the build configuration. */
  config?: object;
}

export class Desktop {
  #processes: ChildProcess[] = [];
  #env: NodeJS.ProcessEnv;
  #profile: string;
  #scripts: string;

  constructor(
    /** The home folder of the application's user. */
    readonly folder: string,
    env: NodeJS.ProcessEnv,
  ) {
    this.#profile = join(folder, 'profile');
    this.#scripts = join(folder, 'scripts');
    this.#env = { ...env, DURU_PROFILE: this.#profile, DURU_SCRIPTS: this.#scripts, HOME: folder };
  }

  /**
   * Starts the application as a user does. If it already runs with this profile, the new start hands over to it and
   * ends.
   */
  launch({ system, args = [], env = {}, config }: StartOptions = {}) {
    const known = JSON.parse(this.#env.DURU_CONFIG ?? '{}') as object;
    const child = spawn(process.execPath, ['--import', 'tsx', 'scripts/desktop.ts', ...args], {
      env: {
        ...this.#env,
        ...(system && { DURU_SYSTEM: system }),
        DURU_CONFIG: JSON.stringify({ ...known, ...config }),
        ...env,
        DURU_BROWSER_FLAGS: [env.DURU_BROWSER_FLAGS, ONE_ENCODER_THREAD].filter(Boolean).join(' '),
      },
      stdio: ['ignore', 'inherit', 'inherit'],
    });
    this.#processes.push(child);
    return { exited: new Promise<number | null>((resolve) => child.once('exit', resolve)), stop: () => child.kill() };
  }

  /** Starts the application and resolves with its page. */
  async start({ noDefaults, ...options }: StartOptions & { noDefaults?: boolean } = {}): Promise<Page> {
    // The application itself opens no port for the browser's driver. Only the test needs one.
    this.launch({ ...options, env: { DURU_BROWSER_FLAGS: '--remote-debugging-port=0', ...options.env } });
    return this.connect(noDefaults);
  }

  /**
   * Resolves with the page of the running application. With `noDefaults`, the test driver leaves the browser's own
   * settings alone, such as those for downloads.
   */
  async connect(noDefaults = false): Promise<Page> {
    let browser: Browser | undefined;
    await expect(async () => {
      const [port] = (await readFile(join(this.#profile, 'DevToolsActivePort'), 'utf8')).split('\n');
      browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults });
    }).toPass();
    if (!browser) throw new Error('The application has no browser.');
    const context = browser.contexts()[0];
    // The window that asks for a proxy's credentials may be open already, and come first.
    const isClient = (page: Page) => !page.url().includes('/proxy/');
    // The application answers when the browser asks whether the page may close. Without a listener, the test driver
    // would answer first.
    context?.on('dialog', () => {});
    const page = context?.pages().find(isClient) ?? (await context?.waitForEvent('page', isClient));
    if (!page) throw new Error('The application has no window.');
    return page;
  }

  /** Sets the displays that the computer seems to have. */
  async plugIn(...displays: Display[]) {
    await writeFile(join(this.#scripts, 'displays.json'), JSON.stringify(displays));
  }

  /** Tells the application that the computer has slept for this time. */
  async sleep(seconds: number) {
    await writeFile(join(this.#scripts, 'slept'), String(seconds));
  }

  /** Sets what a program does when it is started with arguments that fit `args`. It runs on until a step ends it. */
  async script(program: string, rules: Rule[]) {
    await writeFile(join(this.#scripts, `${program}.json`), JSON.stringify(rules));
  }

  /** Gives the application a native module, and sets what the module answers. Calls without an answer here get null. */
  async install(module: string, answers: Record<string, unknown> = {}) {
    const calls = Object.fromEntries(Object.entries(answers).map(([call, answer]) => [call, [{ answer }]]));
    await writeFile(join(this.#scripts, `${module}.json`), JSON.stringify([{ calls }]));
  }

  /** Makes a native module raise an event. */
  tell(module: string, event: string, ...data: unknown[]) {
    return this.order(module, { print: JSON.stringify({ event, data }) });
  }

  /** Resolves with the calls of a native module in their order, each with its arguments. */
  async asked(module: string): Promise<[name: string, ...args: unknown[]][]> {
    const lines = (await this.calls(module)).flatMap(({ line }) => (line ? [JSON.parse(line)] : []));
    return lines.map(({ call, args }) => [call, ...args]);
  }

  /** Gives a running program more steps. */
  async order(program: string, ...steps: Step[]) {
    await appendFile(
      join(this.#scripts, `${program}.orders`),
      steps.map((step) => `${JSON.stringify(step)}\n`).join(''),
    );
  }

  /** Resolves with the arguments of each start and the lines that the program was sent, in their order. */
  async calls(program: string): Promise<Call[]> {
    const text = await readFile(join(this.#scripts, `${program}.calls`), 'utf8').catch(() => '');
    return text
      .split('\n')
      .filter(Boolean)
      .map((line) => JSON.parse(line));
  }

  /** Opens another program on the display. The program ends with the test. */
  open(program: string, ...args: string[]) {
    this.#processes.push(spawn(program, args, { env: this.#env }));
  }

  /** Runs a command on the display, such as `wmctrl -l`, and resolves with its output. */
  async command(program: string, ...args: string[]) {
    const child = spawn(program, args, { env: this.#env });
    let output = '';
    child.stdout.on('data', (data) => (output += data));
    await new Promise((resolve, reject) => child.once('close', resolve).once('error', reject));
    return output;
  }

  async close() {
    const running = this.#processes.filter(({ exitCode, signalCode }) => exitCode === null && signalCode === null);
    await Promise.all(
      running.map((child) => {
        child.kill();
        return new Promise((resolve) => child.once('exit', resolve));
      }),
    );
  }
}

interface Fixtures {
  desktop: Desktop;
}

interface WorkerFixtures {
  /** The width and height of the display in pixels. */
  displaySize: string;
  /** The name of a display, with an X server and a window manager of its own. */
  display: string;
}

/** Starts an X server whose display nobody sees. */
export async function startDisplay(size: string) {
  const server = spawn('Xvfb', ['-displayfd', '3', '-nolisten', 'tcp', '-screen', '0', `${size}x24`], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const number = await new Promise((resolve) => server.stdio[3]?.once('data', resolve));
  return { display: `:${String(number).trim()}`, server };
}

/** For tests that start the desktop application. It runs with the peers, on a display that nobody sees. */
export const test = base.extend<Fixtures, WorkerFixtures>({
  displaySize: ['1600x900', { option: true, scope: 'worker' }],
  display: [
    async ({ displaySize }, use) => {
      const { display, server } = await startDisplay(displaySize);
      // Without a window manager, no window can be minimised, kept in front or fill the screen.
      const manager = spawn('openbox', { env: { ...process.env, DISPLAY: display }, stdio: 'ignore' });
      await use(display);
      manager.kill();
      server.kill();
    },
    { scope: 'worker' },
  ],
  desktop: async ({ display, server: { url }, box: _box }, use, { testId }) => {
    const folder = join(tmpdir(), `duru-${testId}-${Date.now()}`);
    await mkdir(join(folder, 'scripts'), { recursive: true });
    const defaultBackends = [{ name: 'Test', url, portal: url, relay: url, sync: url, wildcardCert: false }];
    const env = { ...process.env, DISPLAY: display, DURU_CONFIG: JSON.stringify({ defaultBackends, surveySite: url }) };
    const desktop = new Desktop(folder, env);
    await use(desktop);
    await desktop.close();
  },
});

export * from './client.ts';

/** Goes from the first screen into the room with the box. */
export async function enterRoom(page: Page, email = AMIRA) {
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await logIn(page, email);
  await openRoom(page);
}

/** Loads the client anew, as it does itself for an update. */
export const reload = (page: Page) => page.evaluate(() => void setTimeout(() => location.reload()));

/** Ends the application's browser from outside. `SIGTERM` is how a system ends programs politely. */
export async function endBrowser(desktop: Desktop, signal: NodeJS.Signals = 'SIGTERM') {
  const [, pid] = /^\S+ +\S+ +(\d+) .*Duru$/m.exec(await desktop.command('wmctrl', '-lp')) ?? [];
  process.kill(Number(pid), signal);
}

/** Puts a file into an input, with its path. Playwright's `setInputFiles` would put in a copy without a path. */
export async function chooseFile(page: Page, input: string, path: string) {
  const session = await page.context().newCDPSession(page);
  const { result } = await session.send('Runtime.evaluate', {
    expression: `document.querySelector(${JSON.stringify(input)})`,
  });
  await session.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId });
  await session.detach();
}
