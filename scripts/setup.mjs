/**
 * Installs what the project needs on a fresh machine. Every command starts with it, so it uses nothing but Node.
 */
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

// Relative paths in all scripts start at the project's folder, wherever the command was called.
process.chdir(fileURLToPath(new URL('..', import.meta.url)));

const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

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

/** The packages of the lock file, installed again only when that file has changed. */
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

export function findChromium() {
  return process.env.CHROMIUM || BROWSERS.map(onPath).find(Boolean);
}

/** Installs packages of the system where that is possible without asking anybody. */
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

/** The tests run in a real browser: the system's own, or one from its packages. */
export function needChromium() {
  if (!findChromium()) installForSystem('chromium');
  const chromium = findChromium();
  if (!chromium) stop('The tests need Chromium. Install it, or name its program in the variable CHROMIUM.');
  process.env.CHROMIUM = chromium;
  return chromium;
}

/** With their packages. They hide the window, keep it in front, take its frame away, and keep secrets. */
const DESKTOP_HELPERS = {
  xdotool: 'xdotool',
  wmctrl: 'wmctrl',
  xprop: 'x11-utils',
  'secret-tool': 'libsecret-tools',
};

/** With their packages. By these the flows open windows that nobody sees, and look at them. */
const UNSEEN_DISPLAY = {
  ...DESKTOP_HELPERS,
  Xvfb: 'xvfb',
  openbox: 'openbox',
  xmessage: 'x11-utils',
  'dbus-daemon': 'dbus',
  ps: 'procps',
};

const missingOf = (programs) => Object.keys(programs).filter((program) => !onPath(program));
const packagesFor = (programs) => [...new Set(missingOf(programs).map((program) => programs[program]))];

/** The desktop application runs in the browser of this computer, and on Linux needs small helpers. */
export function needDesktop() {
  if (process.platform !== 'linux') return;
  if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY)
    stop('The desktop application needs a display, and there is none.');
  const packages = packagesFor(DESKTOP_HELPERS);
  if (!findChromium()) packages.push('chromium');
  if (packages.length > 0) installForSystem(...packages);
}

/** False on a machine where no window can be opened unseen. */
export const hasUnseenDisplay = () => missingOf(UNSEEN_DISPLAY).length === 0;

/** The flows through the shells open real windows. Gives what is still missing for them. */
export function needUnseenDisplay() {
  const packages = packagesFor(UNSEEN_DISPLAY);
  if (packages.length > 0) installForSystem(...packages);
  return missingOf(UNSEEN_DISPLAY);
}
