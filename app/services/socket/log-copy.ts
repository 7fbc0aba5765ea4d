import { shorten } from '../../lib/logger/sanitise.ts';
import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';

/** Anybody who reads a code in the log could enter the room. */
const SECRET = /^(room_)?code$|password|token/;
/** No box nests its messages like this, and a copy of one that does would never end. */
const DEEPEST = 20;

/** What the log keeps of a message, for hours and in the clear: no secret, and no whole picture. */
export function logCopy(value: unknown, isSecret = false, depth = 0): unknown {
  if (typeof value === 'string') return isSecret && value ? 'REDACTED' : shorten(value);
  if (typeof value !== 'object' || value === null) return value;
  if (depth === DEEPEST) return 'TRUNCATED';
  if (Array.isArray(value)) return value.map((entry) => logCopy(entry, isSecret, depth + 1));
  if (!isPlainRecord(value)) return value;
  const entries = Object.entries(value).map(([key, entry]) => [
    key,
    logCopy(entry, isSecret || key === 'headers' || SECRET.test(key), depth + 1),
  ]);
  return Object.fromEntries(entries) as unknown;
}
