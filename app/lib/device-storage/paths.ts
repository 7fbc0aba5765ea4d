import { isPlainRecord } from '../util/isPlainRecord.ts';

export type Entries = Record<string, unknown>;

/** Reads a value inside of a record: `valueAt(record, 'config.proxy_password')`. */
export function valueAt(record: Entries, path: string): unknown {
  return path.split('.').reduce<unknown>((value, key) => (isPlainRecord(value) ? value[key] : undefined), record);
}

/** Returns a copy of the record with one value replaced. */
export function withValue(record: Entries, path: string, value: unknown): Entries {
  const [key = '', ...rest] = path.split('.');
  const inner = record[key];
  return {
    ...record,
    [key]: rest.length === 0 ? value : withValue(isPlainRecord(inner) ? inner : {}, rest.join('.'), value),
  };
}
