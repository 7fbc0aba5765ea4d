import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';

const isPair = (entry: unknown): entry is [unknown, unknown] => Array.isArray(entry) && entry.length === 2;

/** Turns a map into a plain object, because JSON can't store maps. */
export function mapToSerializable<Value>(map: Map<string, Value>): Record<string, Value> {
  return Object.fromEntries(map);
}

export function serializableToMap(value: unknown): Map<string, unknown> {
  if (value instanceof Map) return new Map([...value].map(([key, entry]) => [String(key), entry]));
  if (Array.isArray(value)) return new Map(value.filter(isPair).map(([key, entry]) => [String(key), entry]));
  return new Map(isPlainRecord(value) ? Object.entries(value) : []);
}
