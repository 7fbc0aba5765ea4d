/** Creates or deletes the file `active`. It tells other programs on Windows whether the client uses a room. */
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { system } from './system.ts';

const { ALLUSERSPROFILE } = process.env;

export async function markActive(on: boolean) {
  if (system !== 'windows' || !ALLUSERSPROFILE) return;
  const folder = join(ALLUSERSPROFILE, 'Duru');
  const file = join(folder, 'active');
  if (!on) return rm(file, { force: true });
  await mkdir(folder, { recursive: true });
  await writeFile(file, '');
}
