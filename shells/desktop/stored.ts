/**
 * Small files that the application needs to start. They stay whole even if the computer is switched off at any moment.
 */
import { readFileSync, renameSync, writeFileSync } from 'node:fs';

/** Returns `otherwise` if the file is missing or broken. */
export function readStored<Value>(file: string, otherwise: Value): Value {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return otherwise;
  }
}

/**
 * Writes a value into a file. Even if the computer is switched off meanwhile, the file holds either all of the old
 * value or all of the new one.
 */
export function writeStored(file: string, value: unknown) {
  const unfinished = `${file}.part`;
  writeFileSync(unfinished, JSON.stringify(value), { mode: 0o600 });
  renameSync(unfinished, file);
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
