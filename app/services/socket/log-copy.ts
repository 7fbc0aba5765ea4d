import { isPlainRecord } from '../../lib/logger/sanitise.ts';

/** Anybody who reads a code in the log could enter the room. The logger itself knows the other secrets. */
const CODES = new Set(['code', 'room_code']);

export function logCopy(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(logCopy);
  if (!isPlainRecord(value)) return value;
  const entries = Object.entries(value).map(([key, entry]) => [
    key,
    CODES.has(key) && entry ? 'REDACTED' : logCopy(entry),
  ]);
  return Object.fromEntries(entries) as unknown;
}
