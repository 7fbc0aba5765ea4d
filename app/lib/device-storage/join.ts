import { isPlainRecord } from '../util/isPlainRecord.ts';

/** Returns what identifies an entry of a list: its id, its token, or otherwise its whole content. */
const identify = (entry: unknown) =>
  (isPlainRecord(entry) ? (entry.id ?? entry.authToken) : undefined) ?? JSON.stringify(entry);

const isList = (value: unknown): value is unknown[] => Array.isArray(value);

/**
 * Joins two versions of a stored value. Two lists become one list; if both have an entry, the newer one counts. Of
 * other values, the newer one counts.
 */
export function join(older: unknown, newer: unknown): unknown {
  if (!isList(older) || !isList(newer)) return newer ?? older;
  const known = new Set(newer.map(identify));
  return [...older.filter((entry) => !known.has(identify(entry))), ...newer];
}
