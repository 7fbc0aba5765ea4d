import Logger from '../logger/index.ts';
import { isPlainRecord } from '../util/isPlainRecord.ts';
import { changedP } from '../validation/index.ts';
import type { Validated, Validator } from '../validation/validator.ts';
import type { Entries } from './paths.ts';
import { plainRecordP } from './shapes.ts';

/** Describes one value in a record that is stored on the device. */
interface StoredValue<Value = unknown, Standard = unknown> {
  /** A sign-out deletes the values of the person. Those of the school and of the device stay for the next person. */
  whose: 'person' | 'school' | 'device';
  shape: Validator<Value>;
  /** The default while nothing is stored. */
  standard: Standard;
  /** True for a secret. The client keeps it in the `SecretStore`, and in the record's text only if that fails. */
  isSecret?: boolean;
  /** If the stored value is a record itself, this describes each value in it. */
  parts?: StoredValues;
}

export type StoredValues = Record<string, StoredValue>;
export type ValuesOf<Values extends StoredValues> = { [Name in keyof Values]: Validated<Values[Name]['shape']> };

const logger = Logger.createWithName('StoredValues');

function belongsTo(whose: StoredValue['whose']) {
  function define<Value>(shape: Validator<Value>): StoredValue<Value, undefined>;
  function define<Value>(shape: Validator<Value>, standard: NoInfer<Value>): StoredValue<Value, Value>;
  function define(shape: Validator<unknown>, standard?: unknown) {
    return { whose, shape, standard };
  }
  return define;
}

export const persons = belongsTo('person');
export const schools = belongsTo('school');
export const devices = belongsTo('device');

export const secret = <Value, Standard>(value: StoredValue<Value, Standard>) => ({ ...value, isSecret: true });

export function inParts<Parts extends StoredValues>(parts: Parts) {
  const shape = changedP(plainRecordP, (record) => withoutMisfits(record, parts) as Partial<ValuesOf<Parts>>);
  return { ...devices(shape), parts };
}

/**
 * Finds the description of a stored value by its name. Stored data can contain any name: `constructor`, for example,
 * must not find the method that every object has.
 */
const find = (values: StoredValues, name: string) => (Object.hasOwn(values, name) ? values[name] : undefined);

/**
 * Returns the record without the values that have a wrong shape, so that one bad value doesn't cost the others. Unknown
 * names stay, because other versions of the client use the same record.
 */
export function withoutMisfits(record: Entries, values: StoredValues): Entries {
  const entries = Object.entries(record).flatMap(([name, value]): [string, unknown][] => {
    const known = find(values, name);
    if (!known) return [[name, value]];
    const result = known.shape(value);
    if (result.success) return [[name, result.value]];
    // The value may be a secret, so the log gets only its name.
    if (value !== null) logger.warn('a stored value has the wrong shape', { name });
    return [];
  });
  return Object.fromEntries(entries);
}

/** Returns the part of a record that stays on the device when its person signs out. */
export function withoutPerson(record: Entries, values: StoredValues): Entries {
  const entries = Object.entries(record).flatMap(([name, value]): [string, unknown][] => {
    const known = find(values, name);
    if (known?.whose === 'person') return [];
    return [[name, known?.parts && isPlainRecord(value) ? withoutPerson(value, known.parts) : value]];
  });
  return Object.fromEntries(entries);
}

/** Returns the places of all secrets, such as `config.proxy_password`. */
export function secretPaths(values: StoredValues): string[] {
  return Object.entries(values).flatMap(([name, { isSecret, parts = {} }]) =>
    isSecret ? [name] : secretPaths(parts).map((path) => `${name}.${path}`),
  );
}
