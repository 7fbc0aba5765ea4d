/** The computer that the client runs on, or the one that a test pretends. */
import { existsSync, readFileSync } from 'node:fs';
import { arch, release, uptime as realUptime } from 'node:os';
import { join } from 'node:path';
import { env, platform } from 'node:process';
import { fileURLToPath } from 'node:url';
import type { Display, HostInfo } from './api.ts';

const SYSTEMS: Partial<Record<NodeJS.Platform, HostInfo['system']>> = { win32: 'windows', darwin: 'mac' };
const real = SYSTEMS[platform] ?? 'linux';

export const system = (env.DURU_SYSTEM as HostInfo['system'] | undefined) ?? real;

/** Whether a test pretends another system. Scripts then simulate that system's commands. */
export const isScripted = system !== real;

/**
 * If this file lies beside the application's folder, the application runs without being installed, for example from a
 * USB stick.
 */
const BESIDE_APPLICATION = fileURLToPath(new URL('../../../portable', import.meta.url));

/** Returns the computer's screens that a test pretends, or null if it pretends none. */
export function scriptedDisplays(): Display[] | null {
  const text = env.DURU_SCRIPTS && read(join(env.DURU_SCRIPTS, 'displays.json'));
  return text ? JSON.parse(text) : null;
}

/** How many seconds ago the computer was started, including its sleep. A test can add seconds by the file `slept`. */
export const uptime = () => realUptime() + Number((env.DURU_SCRIPTS && read(join(env.DURU_SCRIPTS, 'slept'))) ?? 0);

/** The environment variables that the client gets. Others could hold secrets. */
const VARIABLES = ['LANG', 'LANGUAGE', 'LC_ALL', 'LC_MESSAGES', 'PROCESSOR_ARCHITECTURE', 'PROCESSOR_ARCHITEW6432'];

const read = (file: string) => {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return undefined; // there is no such file
  }
};

function distribution() {
  const text = read('/etc/os-release');
  const value = (name: string) => new RegExp(`^${name}="?([^"\\n]*)`, 'm').exec(text ?? '')?.[1] ?? '';
  return `${value('NAME')} ${value('VERSION_ID')}`.trim() || undefined;
}

export const info: Omit<HostInfo, 'startReason' | 'modules'> = {
  system,
  release: env.DURU_RELEASE ?? release(),
  architecture: env.DURU_ARCHITECTURE ?? arch(),
  machineId: read('/var/lib/dbus/machine-id')?.trim(),
  distribution: distribution(),
  environment: Object.fromEntries(VARIABLES.map((name) => [name, env[name]])),
  portable: env.DURU_PORTABLE === 'true' || existsSync(BESIDE_APPLICATION),
  packaged: env.DURU_PACKAGED === 'true',
};
