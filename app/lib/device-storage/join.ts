import { isPlainRecord } from '../util/isPlainRecord.ts';

const identify = (entry: unknown) =>
  isPlainRecord(entry) && entry.id !== undefined ? entry.id : JSON.stringify(entry);

const isList = (value: unknown): value is unknown[] => Array.isArray(value);

/** Two lists become one, in which the newer entry with an id counts. Of two other values, the newer one counts. */
export function join(older: unknown, newer: unknown): unknown {
  if (!isList(older) || !isList(newer)) return newer ?? older;
  const known = new Set(newer.map(identify));
  return [...older.filter((entry) => !known.has(identify(entry))), ...newer];
}
