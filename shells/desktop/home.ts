/** Finds the folder in which the application keeps its data. No browser starts with one in which it can't write. */
import { constants } from 'node:fs';
import { access, lstat, mkdir, mkdtemp, open, realpath } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/** At a login, the user's folder can come later than the application, for example over the network. */
const PATIENCE_MS = 60_000;
const LOOK_EVERY_MS = 1000;

async function prepare(folder: string) {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await access(folder, constants.W_OK);
  return folder;
}

/**
 * Returns a folder that lasts until the computer is started anew. It is always the same one, so that a second start finds
 * the first. Another user could have made it, to read the sign-in, and then it isn't taken.
 */
export async function passingFolder() {
  const uid = process.getuid?.() ?? -1; // Windows has none
  const folder = join(tmpdir(), `duru-${uid}`);
  const isOwn = await prepare(folder)
    .then((path) => lstat(path))
    .then((found) => found.isDirectory() && (uid < 0 || (found.uid === uid && (found.mode & 0o077) === 0)))
    .catch(() => false);
  return isOwn ? folder : mkdtemp(join(tmpdir(), 'duru-'));
}

/** Whether this browser is a snap, as Ubuntu's own Chromium is, or a script that starts one. */
async function isSnap(program: string) {
  if (basename(await realpath(program)) === 'snap') return true;
  const file = await open(program);
  const { buffer } = await file.read(Buffer.alloc(4096)).finally(() => file.close());
  return buffer.includes('/snap/bin/');
}

/**
 * Returns the folder in which this browser keeps its profile. Snaps may not enter hidden folders such as `~/.duru`, so
 * they get a folder in their own one.
 */
export async function profileFor(program: string, home: string) {
  if (!(await isSnap(program).catch(() => false))) return home;
  return join(homedir(), 'snap', 'chromium', 'common', basename(home).replace(/^\./, ''));
}

export async function findHome(isLogin: boolean): Promise<string> {
  const home = process.env.DURU_PROFILE ?? join(homedir(), '.duru');
  for (const end = Date.now() + (isLogin ? PATIENCE_MS : 0); ; await wait(LOOK_EVERY_MS)) {
    try {
      return await prepare(home);
    } catch (error) {
      if (Date.now() < end) continue;
      console.warn(`Duru runs without its own folder, so its user has to sign in: ${(error as Error).message}`);
      return passingFolder();
    }
  }
}
