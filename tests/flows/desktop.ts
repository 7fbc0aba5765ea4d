import { spawn, type ChildProcess } from 'node:child_process';
import { appendFile, mkdir, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Browser, type Page } from '@playwright/test';
import type { Display } from '../../shells/desktop/api.ts';
import { AMIRA, expect, logIn, openRoom, test as base } from './client.ts';

/** What a stand-in program does, as `shells/desktop/native/stand-in.mjs` tells it. */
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
  /** Of a native module, by the call's name. */
  calls?: Record<string, Step[]>;
}

interface Call {
  args?: string[];
  line?: string;
}

interface StartOptions {
  /** The system that the client believes in. Its commands are scripted. */
  system?: 'windows' | 'mac' | 'linux';
  /** More arguments of the start, such as a link. */
  args?: string[];
  env?: Record<string, string>;
  /** Values in place of those of the build configuration. */
  config?: object;
}

export class Desktop {
  #processes: ChildProcess[] = [];
  #env: NodeJS.ProcessEnv;
  #profile: string;
  #scripts: string;

  constructor(
    /** The home of its user. */
    readonly folder: string,
    env: NodeJS.ProcessEnv,
  ) {
    this.#profile = join(folder, 'profile');
    this.#scripts = join(folder, 'scripts');
    this.#env = { ...env, DURU_PROFILE: this.#profile, DURU_SCRIPTS: this.#scripts, HOME: folder };
  }

  /** Starts the application as its user does. Another start with the same profile hands over to the first. */
  launch({ system, args = [], env = {}, config }: StartOptions = {}) {
    const known = JSON.parse(this.#env.DURU_CONFIG ?? '{}') as object;
    const child = spawn(process.execPath, ['--import', 'tsx', 'scripts/desktop.ts', ...args], {
      env: {
        ...this.#env,
        ...(system && { DURU_SYSTEM: system }),
        DURU_CONFIG: JSON.stringify({ ...known, ...config }),
        ...env,
      },
      stdio: ['ignore', 'inherit', 'inherit'],
    });
    this.#processes.push(child);
    return { exited: new Promise<number | null>((resolve) => child.once('exit', resolve)), stop: () => child.kill() };
  }

  /** Starts the application and gives its page. */
  async start(options: StartOptions = {}): Promise<Page> {
    // Only for the test: the application itself opens no port for the browser.
    this.launch({ ...options, env: { DURU_BROWSER_FLAGS: '--remote-debugging-port=0', ...options.env } });
    return this.connect();
  }

  /** The page of the running application. */
  async connect(): Promise<Page> {
    let browser: Browser | undefined;
    await expect(async () => {
      const [port] = (await readFile(join(this.#profile, 'DevToolsActivePort'), 'utf8')).split('\n');
      browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    }).toPass();
    if (!browser) throw new Error('The application has no browser.');
    const context = browser.contexts()[0];
    // The question of a proxy may be open already, and stand before it.
    const isClient = (page: Page) => !page.url().includes('/proxy/');
    // The application answers all questions of its browser. Without a listener, this driver would accept them first.
    context?.on('dialog', () => {});
    const page = context?.pages().find(isClient) ?? (await context?.waitForEvent('page', isClient));
    if (!page) throw new Error('The application has no window.');
    return page;
  }

  /** Says which displays the computer has, in place of the real one. */
  async plugIn(...displays: Display[]) {
    await writeFile(join(this.#scripts, 'displays.json'), JSON.stringify(displays));
  }

  /** The computer sleeps for so many seconds. */
  async sleep(seconds: number) {
    await writeFile(join(this.#scripts, 'slept'), String(seconds));
  }

  /** Says what the program does when it is started with arguments that fit `args`. After the steps it hangs. */
  async script(program: string, rules: Rule[]) {
    await writeFile(join(this.#scripts, `${program}.json`), JSON.stringify(rules));
  }

  /** Gives the application a native module, and says what it answers. Calls that are not named get null. */
  async install(module: string, answers: Record<string, unknown> = {}) {
    const calls = Object.fromEntries(Object.entries(answers).map(([call, answer]) => [call, [{ answer }]]));
    await writeFile(join(this.#scripts, `${module}.json`), JSON.stringify([{ calls }]));
  }

  /** Makes a native module tell an event. */
  tell(module: string, event: string, ...data: unknown[]) {
    return this.order(module, { print: JSON.stringify({ event, data }) });
  }

  /** The calls of a native module in their order, each with its arguments. */
  async asked(module: string): Promise<[name: string, ...args: unknown[]][]> {
    const lines = (await this.calls(module)).flatMap(({ line }) => (line ? [JSON.parse(line)] : []));
    return lines.map(({ call, args }) => [call, ...args]);
  }

  /** Tells the running program to do more. */
  async order(program: string, ...steps: Step[]) {
    await appendFile(
      join(this.#scripts, `${program}.orders`),
      steps.map((step) => `${JSON.stringify(step)}\n`).join(''),
    );
  }

  /** The arguments of each start, and the lines that the program was sent, in their order. */
  async calls(program: string): Promise<Call[]> {
    const text = await readFile(join(this.#scripts, `${program}.calls`), 'utf8').catch(() => '');
    return text
      .split('\n')
      .filter(Boolean)
      .map((line) => JSON.parse(line));
  }

  /** Opens another program on the display. It ends with the test. */
  open(program: string, ...args: string[]) {
    this.#processes.push(spawn(program, args, { env: this.#env }));
  }

  /** Runs a command on the display, such as `wmctrl -l`, and gives its output. */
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
  /** In px. */
  displaySize: string;
  /** An X server with a window manager, by the name of its display. */
  display: string;
}

/** The desktop application against the peers, on a display that nobody sees. */
export const test = base.extend<Fixtures, WorkerFixtures>({
  displaySize: ['1600x900', { option: true, scope: 'worker' }],
  display: [
    async ({ displaySize }, use) => {
      const size = ['-screen', '0', `${displaySize}x24`];
      const server = spawn('Xvfb', ['-displayfd', '3', '-nolisten', 'tcp', ...size], {
        stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
      });
      const number = await new Promise((resolve) => server.stdio[3]?.once('data', resolve));
      const display = `:${String(number).trim()}`;
      // Without a window manager, nothing can be minimised, kept in front or fill the screen.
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

/** From the first screen into the room where the box stands. */
export async function enterRoom(page: Page, email = AMIRA) {
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await logIn(page, email);
  await openRoom(page);
}

/** Chooses a file by its path, as its user does. `setInputFiles` would hand over a copy that has none. */
export async function chooseFile(page: Page, input: string, path: string) {
  const session = await page.context().newCDPSession(page);
  const { result } = await session.send('Runtime.evaluate', {
    expression: `document.querySelector(${JSON.stringify(input)})`,
  });
  await session.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId });
  await session.detach();
}
