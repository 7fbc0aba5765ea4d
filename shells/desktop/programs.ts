/** Starts the programs that the client works with, always with a list of arguments and never through a shell. */
import { execFile, spawn, type ChildProcess } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { HostApi, ProgramEvent } from './api.ts';
import { isScripted, system } from './system.ts';
import { allowsUpdate, UPDATER } from './updater.ts';

/** Stands for an argument of a program that the client may choose freely. */
const ANY = /^/;

/** The arguments of one allowed call, each as a text or a pattern. */
type Order = (string | RegExp)[];

interface Program {
  /**
   * What the host runs to start this program: a command of the operating system, or the path of the application's
   * updater. Programs without `command` come with the application, and the host finds them by their name.
   */
  command?: string;
  /**
   * The lists of arguments with which the client may start this program. Without `orders` and `allows`, it may use any
   * arguments.
   */
  orders?: Order[];
  allows?: (args: string[]) => boolean;
  /**
   * Is true for programs that have to do with the computer's Wi-Fi. While new boxes are simulated, a script replaces
   * these programs.
   */
  wifi?: boolean;
}

/** An empty list of allowed calls, for programs that only the host itself may start, and never the client. */
const NONE: Order[] = [];

/**
 * A pattern for the argument that names the Wi-Fi network to delete. It forbids wildcards, because the name `*` would
 * delete all networks that the computer knows.
 */
const PROFILE = /^name=[^*?]+$/;
const MACHINE_KEY = String.raw`HKEY_LOCAL_MACHINE\SOFTWARE\Microsoft\Cryptography`;
const LIST = ['--escape', 'no', '--get-values', 'SSID', 'device', 'wifi', 'list', '--rescan', 'yes'];
const CONNECT = ['--ask', 'device', 'wifi', 'connect', ANY];
const ON_ADAPTER = ['ifname', ANY];

/**
 * The native modules. Each is a program that reads the client's calls as lines of its input, and prints its answers.
 */
const MODULES = [
  'audio',
  'bluetooth',
  'dnsspoof',
  'extend',
  'insomnia',
  'menu',
  'robot',
  'robot_pen',
  'robot_touch',
  'streamer',
  'util',
];

/**
 * The programs that the page can start, and some that only the host itself uses. The page can start no others, because
 * an attacker who controls the page could otherwise run any program of the computer.
 */
const PROGRAMS = new Map<string, Program>([
  ['explorer', { command: 'explorer.exe', orders: [['ms-availablenetworks:']], wifi: true }],
  ['ipconfig', { command: 'ipconfig', orders: [['getsummary', ANY]], wifi: true }],
  [
    'netsh',
    {
      command: 'netsh',
      orders: [
        ['wlan', 'show', 'interfaces'],
        ['wlan', 'delete', 'profile', PROFILE],
      ],
      wifi: true,
    },
  ],
  [
    'networksetup',
    {
      command: 'networksetup',
      orders: [
        ['-setairportpower', ANY, /^(on|off)$/],
        ['-removepreferredwirelessnetwork', ANY, ANY],
      ],
      wifi: true,
    },
  ],
  [
    'nmcli',
    {
      command: 'nmcli',
      orders: [
        LIST,
        [...LIST, ...ON_ADAPTER],
        CONNECT,
        [...CONNECT, ...ON_ADAPTER],
        ['connection', 'delete', 'id', ANY],
      ],
      wifi: true,
    },
  ],
  ['free', { command: 'free', orders: NONE }],
  ['ioreg', { command: 'ioreg', orders: [['-rd1', '-c', 'IOPlatformExpertDevice']] }],
  ['lscpu', { command: 'lscpu', orders: NONE }],
  ['powershell', { command: 'powershell', orders: NONE }],
  ['reg', { command: 'reg', orders: [['QUERY', MACHINE_KEY, '/v', 'MachineGuid']] }],
  ['sw_vers', { command: 'sw_vers', orders: [['-productVersion']] }],
  ['permissions', {}],
  ['pacmd', { command: 'pacmd', orders: [['stat']] }],
  ...MODULES.map((name): [string, Program] => [name, {}]),
  ['system_profiler', { command: 'system_profiler', orders: NONE }],
  ['uname', { command: 'uname', orders: NONE }],
  ['updater', { command: UPDATER, allows: allowsUpdate }],
  ['wifi', { wifi: true }],
  ['xdg-mime', { command: 'xdg-mime', orders: NONE }],
]);

/**
 * This script simulates the programs that come with the application, and the commands of a system that a test pretends.
 * If `DURU_PROGRAMS` names a folder, the programs in that folder run instead.
 */
const STAND_IN = fileURLToPath(new URL('native/stand-in.mjs', import.meta.url));
/**
 * While new boxes are simulated (`DURU_NEW_BOXES`), this script simulates the programs that have to do with the
 * computer's Wi-Fi.
 */
const RADIO = process.env.DURU_NEW_BOXES && fileURLToPath(new URL('native/radio.mjs', import.meta.url));

const isOrder = (order: Order, args: string[]) =>
  order.length === args.length &&
  order.every((word, index) => (typeof word === 'string' ? word === args[index] : word.test(args[index] ?? '')));

/** Throws unless the client may start this program with these arguments. */
export function check(name: string, args: string[]) {
  const program = PROGRAMS.get(name);
  if (!program) throw new Error(`there is no program ${name}`);
  const { orders, allows = () => orders?.some((order) => isOrder(order, args)) ?? true } = program;
  // `spawn` takes an object in place of the list for its options. With them, the page could run any command.
  if (!Array.isArray(args) || !allows(args)) throw new Error(`${name} is not started with these arguments`);
}

function commandFor(name: string, args: string[]): [string, string[]] {
  const program = PROGRAMS.get(name);
  if (program?.wifi && RADIO) return [process.execPath, [RADIO, name, ...args]];
  // When a test pretends another system, that system's commands don't exist on this computer, so a script simulates
  // them.
  if (program?.command && !isScripted) return [program.command, args];
  const folder = process.env.DURU_PROGRAMS;
  return folder ? [join(folder, name), args] : [process.execPath, [STAND_IN, name, ...args]];
}

/**
 * Returns the names of the native modules in the folder `DURU_PROGRAMS`, and `wifi` if that program can run. Without
 * this folder, those modules count that a script in the folder `DURU_SCRIPTS` simulates.
 */
export function installedModules() {
  const { DURU_PROGRAMS, DURU_SCRIPTS } = process.env;
  const places = (name: string) => {
    if (DURU_PROGRAMS) return [join(DURU_PROGRAMS, name), join(DURU_PROGRAMS, `${name}.exe`)];
    return DURU_SCRIPTS ? [join(DURU_SCRIPTS, `${name}.json`)] : [];
  };
  const isInstalled = (name: string) => places(name).some((place) => existsSync(place));
  return [...MODULES.filter(isInstalled), ...(RADIO || isInstalled('wifi') ? ['wifi'] : [])];
}

/** To install an update, the updater ends the application, and has to go on without it. */
const outlives = (name: string) => name === 'updater';

/** `runProgram` ends a program that takes longer than this. */
const TIMEOUT_MS = 10_000;
const LAST_WORK_MS = 1000;

const environment = { ...process.env, DURU_SYSTEM: system };

/** Runs a program for the host, with arguments that the page can't choose. Resolves with null if it fails. */
export const runProgram = (name: string, args: string[]) =>
  new Promise<string | null>((resolve) => {
    execFile(...commandFor(name, args), { env: environment, timeout: TIMEOUT_MS }, (error, output) =>
      resolve(error ? null : output),
    );
  });

export function createPrograms(tell: (event: ProgramEvent) => void) {
  const running = new Map<number, { name: string; child: ChildProcess }>();
  let lastId = 0;

  const programs: HostApi['programs'] = {
    async start(name, args) {
      check(name, args);
      // On Windows, other programs than detached ones end with the application.
      const child = spawn(...commandFor(name, args), { detached: outlives(name), env: environment });
      const id = ++lastId;
      running.set(id, { name, child });
      createInterface(child.stdout).on('line', (line) => tell({ id, line, from: 'output' }));
      createInterface(child.stderr).on('line', (line) => tell({ id, line, from: 'errors' }));
      child.stdin.on('error', () => {}); // writing fails when the program has ended, which the page hears anyway
      const end = (code: number | null, signal: string | null, error?: string) => {
        if (running.delete(id)) tell({ id, ended: { code, signal, error } });
      };
      child.on('error', ({ message }) => end(null, null, message));
      child.on('close', end);
      return id;
    },
    async write(id, line) {
      running.get(id)?.child.stdin?.write(`${line}\n`);
    },
    async stop(id) {
      running.get(id)?.child.kill();
    },
  };
  return {
    programs,
    /**
     * Stops all programs that the page has started, except for the updater. Each has one second to finish its last
     * command, for example to give the computer's sound back to its loudspeakers.
     */
    async stopAll() {
      const stopped = [...running.values()].filter(({ name }) => !outlives(name));
      await Promise.all(
        stopped.map(async ({ child }) => {
          const ended = new Promise((resolve) => child.once('close', resolve));
          child.stdin?.end();
          await Promise.race([ended, wait(LAST_WORK_MS, undefined, { ref: false })]);
          child.kill('SIGKILL');
        }),
      );
    },
  };
}
