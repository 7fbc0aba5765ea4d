/** The computer that the client runs on, or the one that a test pretends. */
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

export const info: HostInfo = {
  system,
  release: env.DURU_RELEASE ?? release(),
  architecture: env.DURU_ARCHITECTURE ?? arch(),
  environment: Object.fromEntries(VARIABLES.map((name) => [name, env[name]])),
  packaged: env.DURU_PACKAGED === 'true',
};
