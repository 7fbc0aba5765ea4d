/** Finds the folder in which the application keeps its data. No browser starts with one in which it can't write. */
import { constants } from 'node:fs';
import { access, mkdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/** At a login, the user's folder can come later than the application, for example over the network. */
const PATIENCE_MS = 60_000;
const LOOK_EVERY_MS = 1000;

async function prepare(folder: string) {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await access(folder, constants.W_OK);
  return folder;
}

export async function findHome(isLogin: boolean): Promise<string> {
  const home = process.env.DURU_PROFILE ?? join(homedir(), '.duru');
  for (const end = Date.now() + (isLogin ? PATIENCE_MS : 0); ; await wait(LOOK_EVERY_MS)) {
    try {
      return await prepare(home);
    } catch (error) {
      if (Date.now() >= end) throw error;
    }
  }
}
