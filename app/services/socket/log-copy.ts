import { shorten } from '../../lib/logger/sanitise.ts';
import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';

/** The names of fields that hold a code, a password or a token. The log must not contain their values. */
const SECRET = /^(room_)?code$|password|token/;
/**
 * The copy ends at this depth. Boxes don't nest messages so deeply, but a record that contains itself would never end.
 */
const DEEPEST = 20;

/** Copies a message for the log. Writes "REDACTED" in place of secrets, and "TRUNCATED" in place of long texts. */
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
