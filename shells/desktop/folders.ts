/** The folders in which a user finds what the application saves. */
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** Reads the file that names these folders on Linux, where their names are in the user's own language. */
function readPlaces() {
  const settings = process.env.XDG_CONFIG_HOME ?? join(homedir(), '.config');
  try {
    return readFileSync(join(settings, 'user-dirs.dirs'), 'utf8');
  } catch {
    return ''; // there is no such file, so take the English names
  }
}

function folder(key: string, name: string) {
  const [, place] = new RegExp(`^XDG_${key}_DIR="(.+)"$`, 'm').exec(readPlaces()) ?? [];
  return place?.replace('$HOME', homedir()) ?? join(homedir(), name);
}

export const downloadsFolder = () => folder('DOWNLOAD', 'Downloads');
export const picturesFolder = () => folder('PICTURES', 'Pictures');
