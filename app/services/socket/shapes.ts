import type Logger from '../../lib/logger/index.ts';
import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import {
  and2P,
  arrayP,
  numberP,
  objectP,
  orP,
  recordP,
  stringP,
  strLiteralP,
  unknownP,
  type Validated,
  type Validator,
} from '../../lib/validation/index.ts';

/** A record with these fields. Newer boxes send more, which pass untouched. */
export const fieldsP = <Shape extends Record<string, Validator<unknown>>>(shape: Shape) =>
  and2P(objectP(shape), unknownP);

/** Boxes leave a value out or send null where there is none. */
export const maybeP =
  <Value>(validator: Validator<Value>): Validator<Value | null | undefined> =>
  (input) =>
    input === undefined || input === null ? { success: true, value: input } : validator(input);

/** One of the values of an enumeration. */
export const oneOfP = <Value extends string>(values: Record<string, Value>): Validator<Value> =>
  orP<Validator<Value>[]>(...Object.values(values).map((value) => strLiteralP(value)));

/** Checks a value and hands on what `change` makes of it. */
export const changedP =
  <From, To>(validator: Validator<From>, change: (value: From) => To): Validator<To> =>
  (input) => {
    const result = validator(input);
    return result.success ? { success: true, value: change(result.value) } : result;
  };

export const numberOrTextP = orP(stringP, numberP);
export const anyRecordP = recordP(unknownP);
export const anyListP = arrayP(unknownP);

type Shape = Record<string, Validator<unknown>>;
export type FieldsOf<Of extends Shape> = { [Key in keyof Of]?: Validated<Of[Key]> | null };

/** The fields of a record from the box. One of the wrong shape is left out, so that the others still count. */
export function readFields<Of extends Shape>(logger: Logger, record: unknown, shape: Of) {
  const fields: Record<string, unknown> = {};
  for (const [key, validator] of Object.entries(shape)) {
    if (!isPlainRecord(record) || !Object.hasOwn(record, key)) continue;
    const value = record[key];
    const result = value === null ? { success: true as const, value } : validator(value);
    if (result.success) fields[key] = result.value;
    else logger.warn('skipped a value of the wrong shape', { error: result.error.prefix(key).display() });
  }
  return fields as FieldsOf<Of>;
}
