/**
 * Keeps the built client as it was when the application started. An update may replace its files while the application
 * runs, and a page of the new client would ask for what this host doesn't have yet.
 */
import type { Dirent } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';

interface Copy {
  /** The content of each file, by its path. */
  files: Map<string, Buffer>;
  /** The paths of the folders. */
  folders: Set<string>;
}

const copies = new Map<string, Promise<Copy>>();

async function read(folder: string): Promise<Copy> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  if (!entries.some(({ name, parentPath }) => name === 'index.html' && parentPath === folder))
    throw new Error('its page is missing, because the files are just being replaced');
  const pathOf = ({ name, parentPath }: Dirent) => join(parentPath, name);
  const files = entries.filter((entry) => entry.isFile()).map(pathOf);
  return {
    files: new Map(await Promise.all(files.map(async (path) => [path, await readFile(path)] as const))),
    folders: new Set(entries.filter((entry) => entry.isDirectory()).map(pathOf)),
  };
}

/** Resolves with the files and folders that were in the folder at the first call. */
export function copyOf(folder: string): Promise<Copy> {
  const copy = copies.get(folder) ?? read(folder);
  copies.set(folder, copy);
  copy.catch(() => copies.delete(folder)); // the next request tries again
  return copy;
}
