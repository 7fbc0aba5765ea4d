import { isPlainRecord } from '../util/isPlainRecord.ts';

/** Reports of boxes have an id. Saved users have none, but a token of their own. */
const identify = (entry: unknown) =>
  (isPlainRecord(entry) ? (entry.id ?? entry.authToken) : undefined) ?? JSON.stringify(entry);

const isList = (value: unknown): value is unknown[] => Array.isArray(value);

/** Two lists become one, in which the newer entry counts where both have it. Of two other values, the newer one counts. */
export function join(older: unknown, newer: unknown): unknown {
  if (!isList(older) || !isList(newer)) return newer ?? older;
  const known = new Set(newer.map(identify));
  return [...older.filter((entry) => !known.has(identify(entry))), ...newer];
}
