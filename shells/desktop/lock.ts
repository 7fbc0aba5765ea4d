/** The lock with which a browser keeps all others from its profile. */
import { readlink, rm } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { attempt } from './attempt.ts';

const lockFile = (profile: string) => join(profile, 'SingletonLock');

/** Returns the text that the browser with this process writes into its lock: the computer's name and the process. */
export const lockOf = (pid: number | undefined) => `${hostname()}-${pid}`;

/**
 * A browser that crashes leaves the lock of its profile behind. If the computer then gets another name, each next browser
 * believes that another computer uses the profile, and only shows a question. Other locks stay: with a profile on the
 * network, their browser can still run on another computer.
 */
export async function unlock(profile: string, own: string) {
  const lock = await readlink(lockFile(profile)).catch(() => null);
  if (lock === own) await attempt('removing an old lock', () => rm(lockFile(profile)));
}
