/** Validators that drop a value of the wrong shape and log it, so that it doesn't cost the values around it. */
import Logger from '../logger/index.ts';
import { isPlainRecord } from '../util/isPlainRecord.ts';
import { anyListP, anyRecordP, booleanP, changedP, fieldsP, type Validated, type Validator } from './index.ts';
import { accept } from './validator.ts';

const logger = Logger.createWithName('Validation');

/**
 * Checks a value. Returns a list that holds only this value, or an empty list when the value has the wrong shape. The
 * log then tells why.
 */
function read<Value>(validator: Validator<Value>, input: unknown, place?: string): Value[] {
  const result = validator(input, place);
  if (result.success) return [result.value];
  const { errors, path, received } = place === undefined ? result.error : result.error.prefix(place);
  // Log the value below its own key, because the log recognises secrets by their keys.
  const found = path.reduceRight<unknown>((value, key) => ({ [key]: value }), received);
  logger.warn('skipped a value of the wrong shape', { expected: errors.map(({ label }) => label), found });
  return [];
}

/**
 * Accepts a missing value and null. A value of the wrong shape counts as missing, so that it doesn't cost the whole
 * record.
 */
export const maybeP =
  <Value>(validator: Validator<Value>): Validator<Value | null | undefined> =>
  (input, key) =>
    accept(input === undefined || input === null ? input : read(validator, input, key)[0]);

/**
 * Reads a switch that protects somebody, such as a privacy mode. The protection is off only if the value is `false`.
 */
export const protectionP: Validator<boolean> = (input, key) => accept(read(booleanP, input, key)[0] ?? true);

/** Accepts a list, and drops only the entries of the wrong shape. */
export const tolerantListP = <Value>(validator: Validator<Value>): Validator<Value[]> =>
  changedP(anyListP, (list) => list.flatMap((entry, index) => read(validator, entry, String(index))));

/**
 * Accepts a record whose values must all have the same shape, whatever their keys. Drops only the values of another
 * shape.
 */
export const tolerantMapP = <Value>(validator: Validator<Value>): Validator<Record<string, Value>> =>
  changedP(anyRecordP, (record) =>
    Object.fromEntries(
      Object.entries(record).flatMap(([key, entry]) => read(validator, entry, key).map((value) => [key, value])),
    ),
  );

type Shape = Record<string, Validator<unknown>>;
export type FieldsOf<Of extends Shape> = { [Key in keyof Of]?: Validated<Of[Key]> | null };

/** Reads the given fields of a record. Fields of the wrong shape are left out, so that the others still count. */
export function readFields<Of extends Shape>(record: unknown, shape: Of) {
  const fields: Record<string, unknown> = {};
  for (const [key, validator] of Object.entries(shape)) {
    if (!isPlainRecord(record) || !Object.hasOwn(record, key)) continue;
    const value = record[key];
    if (value === null) fields[key] = null;
    else for (const accepted of read(validator, value, key)) fields[key] = accepted;
  }
  return fields as FieldsOf<Of>;
}

/**
 * Accepts a record with all `needed` fields. The fields in `others` are left out when they have the wrong shape. All
 * further fields stay unchanged.
 */
export function recordWithP<Needed extends Shape, Others extends Shape>(needed: Needed, others: Others) {
  const neededP = fieldsP(needed);
  return (input: unknown) => {
    const result = neededP(input);
    if (!result.success) return result;
    const unchecked = Object.entries(result.value).filter(([key]) => !Object.hasOwn(others, key));
    return accept({ ...(Object.fromEntries(unchecked) as typeof result.value), ...readFields(input, others) });
  };
}
