/** The lock with which a browser keeps all others from its profile. */
import { readlink, rm } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { attempt } from './attempt.ts';

const lockFile = (profile: string) => join(profile, 'SingletonLock');
/** The text in the lock: the computer's name and the browser's process. Is null if the profile isn't locked. */
const readLock = (profile: string) => readlink(lockFile(profile)).catch(() => null);

/** Returns the text that the browser with this process writes into its lock. */
export const lockOf = (pid: number | undefined) => `${hostname()}-${pid}`;

/**
 * A browser that crashes leaves the lock of its profile behind. If the computer then gets another name, each next browser
 * believes that another computer uses the profile, and only shows a question. Other locks stay: with a profile on the
 * network, their browser can still run on another computer.
 */
export async function unlock(profile: string, own: string) {
  if ((await readLock(profile)) === own) await attempt('removing an old lock', () => rm(lockFile(profile)));
}

/**
 * Whether another computer has locked the profile. The browser then asks its user whether to take the profile all the
 * same. If the user declines, or if the system lacks the program for the question, the browser ends and the lock stays.
 */
export async function isLockedElsewhere(profile: string) {
  const lock = await readLock(profile);
  return lock !== null && lock.slice(0, lock.lastIndexOf('-')) !== hostname();
}

/** Whether a browser that still runs on this computer has locked the profile. */
export async function isTaken(profile: string) {
  const lock = await readLock(profile);
  if (lock === null || (await isLockedElsewhere(profile))) return false;
  try {
    return process.kill(Number(lock.slice(lock.lastIndexOf('-') + 1)), 0); // only looks whether the process is there
  } catch {
    return false;
  }
}
