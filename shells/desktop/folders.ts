/** The folder in which a user finds the pictures that the application saves. */
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { runProgram } from './programs.ts';
import { system } from './system.ts';

const REGISTRY = String.raw`HKCU:\Software\Microsoft\Windows\CurrentVersion\Explorer\User Shell Folders`;

/** Asks where Windows keeps the folder. Many users have theirs in OneDrive or in the network. */
async function askWindows() {
  const order = `[Console]::OutputEncoding = [Text.Encoding]::UTF8; (Get-ItemProperty '${REGISTRY}').'My Pictures'`;
  return (await runProgram('powershell', ['-NoProfile', '-Command', order]))?.trim();
}

/** Reads the file that names the user's folders on Linux, where their names are in the user's own language. */
function readPlaces() {
  const settings = process.env.XDG_CONFIG_HOME ?? join(homedir(), '.config');
  try {
    return readFileSync(join(settings, 'user-dirs.dirs'), 'utf8');
  } catch {
    return ''; // there is no such file, so take the English names
  }
}

export async function picturesFolder() {
  const otherwise = join(homedir(), 'Pictures');
  if (system === 'windows') return (await askWindows()) || otherwise;
  const [, place] = /^XDG_PICTURES_DIR="(.+)"$/m.exec(readPlaces()) ?? [];
  return place?.replace('$HOME', homedir()) ?? otherwise;
}
