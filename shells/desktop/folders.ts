/** The folders in which a user finds what the application saves. */
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { runProgram } from './programs.ts';
import { system } from './system.ts';

/** The names that Windows gives to these folders. Many users have theirs in OneDrive or in the network. */
const ON_WINDOWS = { DOWNLOAD: '{374DE290-123F-4565-9164-39C4925E467B}', PICTURES: 'My Pictures' };
const REGISTRY = String.raw`HKCU:\Software\Microsoft\Windows\CurrentVersion\Explorer\User Shell Folders`;

async function askWindows(name: string) {
  const order = `[Console]::OutputEncoding = [Text.Encoding]::UTF8; (Get-ItemProperty '${REGISTRY}').'${name}'`;
  return (await runProgram('powershell', ['-NoProfile', '-Command', order]))?.trim();
}

/** Reads the file that names these folders on Linux, where their names are in the user's own language. */
function readPlaces() {
  const settings = process.env.XDG_CONFIG_HOME ?? join(homedir(), '.config');
  try {
    return readFileSync(join(settings, 'user-dirs.dirs'), 'utf8');
  } catch {
    return ''; // there is no such file, so take the English names
  }
}

async function folder(key: keyof typeof ON_WINDOWS, name: string) {
  if (system === 'windows') return (await askWindows(ON_WINDOWS[key])) || join(homedir(), name);
  const [, place] = new RegExp(`^XDG_${key}_DIR="(.+)"$`, 'm').exec(readPlaces()) ?? [];
  return place?.replace('$HOME', homedir()) ?? join(homedir(), name);
}

export const downloadsFolder = () => folder('DOWNLOAD', 'Downloads');
export const picturesFolder = () => folder('PICTURES', 'Pictures');
