/** Stores values in small JSON files. */
import { readFileSync, renameSync, writeFileSync } from 'node:fs';

/** Returns `otherwise` if the file is missing or broken. */
export function readStored<Value>(file: string, otherwise: Value): Value {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return otherwise;
  }
}

/** Writes a value into a file. If the application ends in the middle of this, the file still holds the old value. */
export function writeStored(file: string, value: unknown) {
  const unfinished = `${file}.part`;
  writeFileSync(unfinished, JSON.stringify(value), { mode: 0o600 });
  renameSync(unfinished, file);
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
