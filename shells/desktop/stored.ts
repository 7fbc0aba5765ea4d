/** Stores values in small JSON files. */
import { readFileSync, renameSync, statSync, truncateSync, writeFileSync } from 'node:fs';

/** Returns `otherwise` if the file is missing or broken. */
export function readStored<Value>(file: string, otherwise: Value): Value {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return otherwise;
  }
}

/**
 * Reads a value that is about to be changed and written back. Throws if the file is there but can't be read, for example
 * because a virus scanner holds it: writing would then delete what nobody has read.
 */
export function readToChange(file: string): unknown {
  let text: string;
  try {
    text = readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
  try {
    return JSON.parse(text);
  } catch {
    return undefined; // the file is broken
  }
}

/**
 * Writes a value into a file. If the application ends in the middle of this, the file still holds the old value. A value
 * that the file already has isn't written again, because the disk may be full.
 */
export function writeStored(file: string, value: unknown) {
  const text = JSON.stringify(value);
  if (JSON.stringify(readStored<unknown>(file, undefined)) === text) return;
  const unfinished = `${file}.part`;
  try {
    writeFileSync(unfinished, text, { mode: 0o600 });
    renameSync(unfinished, file);
  } catch (error) {
    // A full disk must not keep what is to be deleted, such as the sign-in of a user who has left. A text that isn't
    // longer than the old one can take its place.
    const size = Buffer.byteLength(text);
    if (size > (statSync(file, { throwIfNoEntry: false })?.size ?? 0)) throw error;
    writeFileSync(file, text, { flag: 'r+' });
    truncateSync(file, size);
  }
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
