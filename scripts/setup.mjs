/** Installs what the project needs on a fresh machine. Every command starts with this script, so it uses only Node. */
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

// Relative paths in all scripts start at the project's folder, wherever the command was called.
process.chdir(fileURLToPath(new URL('..', import.meta.url)));

export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', ...options });
  if (error) throw error;
  return status === 0;
}

function stop(message) {
  console.error(`\n${message}\n`);
  process.exit(1);
}

export function checkNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19))
    stop(`Duru needs Node 20.19 or later; this is ${process.versions.node}.`);
}

/** Installs the packages, but only if the lock file has changed since the last time. */
export function installPackages() {
  const stamp = 'node_modules/.duru-lock';
  const wanted = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return;
  console.log('Installing packages, which takes a minute or two …');
  const command = ['ci', '--include=dev', '--prefer-offline', '--no-audit', '--no-fund'];
  if (!run('npm', command, { shell: process.platform === 'win32' })) {
    stop('The packages could not be installed. Is the package registry within reach?');
  }
  writeFileSync(stamp, wanted);
}

function onPath(program) {
  const folder = (process.env.PATH ?? '').split(delimiter).find((candidate) => {
    try {
      accessSync(join(candidate, program), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
  return folder && join(folder, program);
}

/** Returns the best browser of this computer, or undefined if there is none. Needs the packages. */
async function findBrowser() {
  const { tsImport } = await import('tsx/esm/api');
  const { findBrowsers } = await tsImport('../shells/desktop/browsers.ts', import.meta.url);
  try {
    return findBrowsers()[0];
  } catch {
    return undefined;
  }
}

/** Installs system packages, if that is possible without asking the user. */
function installForSystem(...packages) {
  if (process.getuid?.() !== 0 || !onPath('apt-get')) return;
  console.log(`Installing ${packages.join(', ')} …`);
  const quiet = {
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    stdio: ['ignore', 'ignore', 'inherit'],
  };
  run('apt-get', ['update', '-q'], quiet);
  run('apt-get', ['install', '-yq', ...packages], quiet);
}

async function needBrowser(variable) {
  const browser = await findBrowser();
  if (browser) return browser;
  installForSystem('chromium');
  return (
    (await findBrowser()) ??
    stop(`This needs Chromium, Chrome or Edge. Install one, or name its program in the variable ${variable}.`)
  );
}

/** Finds or installs the browser in which the tests run, and names it in the variable `CHROMIUM`. */
export async function needChromium() {
  const { CHROMIUM } = process.env;
  if (CHROMIUM && !existsSync(CHROMIUM)) stop(`The variable CHROMIUM names a program that isn't there: ${CHROMIUM}`);
  process.env.CHROMIUM = CHROMIUM || (await needBrowser('CHROMIUM'));
}

/**
 * Finds or installs a Chromium without windows, and names it in the variable `HEADLESS_CHROMIUM`. It needs half as much
 * of the processor as the usual browser, which stands in for it elsewhere. Call this before `needChromium`, because
 * whoever names a browser in `CHROMIUM` wants all flows to run in it.
 */
export function needHeadlessChromium() {
  const { CHROMIUM, HEADLESS_CHROMIUM } = process.env;
  if (CHROMIUM || HEADLESS_CHROMIUM) return;
  const program = 'chromium-headless-shell';
  if (!onPath(program)) installForSystem(program);
  const found = onPath(program);
  if (found) process.env.HEADLESS_CHROMIUM = found;
}

/**
 * The small programs that the desktop application needs on Linux, with their packages. They hide the window, keep it in
 * front, take its frame away, and keep secrets.
 */
const DESKTOP_HELPERS = {
  xdotool: 'xdotool',
  wmctrl: 'wmctrl',
  xprop: 'x11-utils',
  'secret-tool': 'libsecret-tools',
};

/** The programs with which the flows open windows on an invisible display and look at them, with their packages. */
const UNSEEN_DISPLAY = {
  ...DESKTOP_HELPERS,
  Xvfb: 'xvfb',
  openbox: 'openbox',
  'dbus-daemon': 'dbus',
  ps: 'procps',
};

const missingOf = (programs) => Object.keys(programs).filter((program) => !onPath(program));
const packagesFor = (programs) => [...new Set(missingOf(programs).map((program) => programs[program]))];

/** Finds the browser that the applications need, and on Linux also some small programs. Installs what is missing. */
export async function needDesktop() {
  if (process.platform === 'linux') {
    if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY)
      stop('The desktop application needs a display, and there is none.');
    const packages = packagesFor(DESKTOP_HELPERS);
    if (packages.length > 0) installForSystem(...packages);
  }
  await needBrowser('DURU_BROWSER');
}

/** Whether this machine can open windows on an invisible display. */
export const hasUnseenDisplay = () => missingOf(UNSEEN_DISPLAY).length === 0;

/** Tries to install the programs of `UNSEEN_DISPLAY`. Returns what is still missing. */
export function needUnseenDisplay() {
  if (process.platform !== 'linux') return ['Linux'];
  const packages = packagesFor(UNSEEN_DISPLAY);
  if (packages.length > 0) installForSystem(...packages);
  return missingOf(UNSEEN_DISPLAY);
}

/** Whether a server can have another address than 127.0.0.1 on this computer. On macOS, it can't. */
export const hasManyAddresses = () =>
  new Promise((resolve) => {
    const server = createServer().once('error', () => resolve(false));
    server.listen(0, '127.0.1.2', () => server.close(() => resolve(true)));
  });
