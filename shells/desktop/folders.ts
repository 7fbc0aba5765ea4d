/** The folders in which a user finds what the application saves. */
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** On Linux these folders have names in the user's own language. This file holds the names. */
function readPlaces() {
  const settings = process.env.XDG_CONFIG_HOME ?? join(homedir(), '.config');
  try {
    return readFileSync(join(settings, 'user-dirs.dirs'), 'utf8');
  } catch {
    return ''; // another system, or the folders have their English names
  }
}

function folder(key: string, name: string) {
  const [, place] = new RegExp(`^XDG_${key}_DIR="(.+)"$`, 'm').exec(readPlaces()) ?? [];
  return place?.replace('$HOME', homedir()) ?? join(homedir(), name);
}

export const downloadsFolder = () => folder('DOWNLOAD', 'Downloads');
export const picturesFolder = () => folder('PICTURES', 'Pictures');
