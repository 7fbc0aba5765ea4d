/** The computer that the client runs on, or the one that a test pretends. */
import { readFileSync } from 'node:fs';
import { arch, release } from 'node:os';
import { env, platform } from 'node:process';
import type { HostInfo } from './face.ts';

const SYSTEMS: Partial<Record<NodeJS.Platform, HostInfo['system']>> = { win32: 'windows', darwin: 'mac' };
const real = SYSTEMS[platform] ?? 'linux';

export const system = (env.DURU_SYSTEM as HostInfo['system'] | undefined) ?? real;

/** The client believes in another system, whose commands are scripted. */
export const isScripted = system !== real;

/** The client reads these; others could hold secrets. */
const VARIABLES = ['LANG', 'LANGUAGE', 'LC_ALL', 'LC_MESSAGES', 'PROCESSOR_ARCHITECTURE', 'PROCESSOR_ARCHITEW6432'];

const read = (file: string) => {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return undefined; // another system, or a container
  }
};

function distribution() {
  const text = read('/etc/os-release');
  const value = (name: string) => new RegExp(`^${name}="?([^"\\n]*)`, 'm').exec(text ?? '')?.[1] ?? '';
  return `${value('NAME')} ${value('VERSION_ID')}`.trim() || undefined;
}

export const info: HostInfo = {
  system,
  release: env.DURU_RELEASE ?? release(),
  architecture: env.DURU_ARCHITECTURE ?? arch(),
  machineId: read('/var/lib/dbus/machine-id')?.trim(),
  distribution: distribution(),
  environment: Object.fromEntries(VARIABLES.map((name) => [name, env[name]])),
  packaged: env.DURU_PACKAGED === 'true',
};
