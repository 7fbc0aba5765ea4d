import Logger from '../logger/index.ts';
import { isPlainRecord } from '../util/isPlainRecord.ts';
import {
  arrayP,
  booleanP,
  numberP,
  objectP,
  orP,
  recordP,
  stringP,
  strLiteralP,
  unknownP,
  type Validated,
  type Validator,
} from './index.ts';
import { accept } from './validator.ts';

/** A record with these fields. Newer boxes send more, which pass untouched. */
export function fieldsP<Shape extends Record<string, Validator<unknown>>>(shape: Shape) {
  const checkedP = objectP(shape);
  return (input: unknown) => {
    const result = checkedP(input);
    return result.success ? accept({ ...(input as object), ...result.value }) : result;
  };
}

const logger = Logger.createWithName('Validation');

/** The value; nothing when it has the wrong shape. The log then tells why. */
function read<Value>(validator: Validator<Value>, input: unknown, place?: string): Value[] {
  const result = validator(input, place);
  if (result.success) return [result.value];
  const { errors, path, received } = place === undefined ? result.error : result.error.prefix(place);
  // The log knows secrets by their keys, so the value is logged below its own.
  const found = path.reduceRight<unknown>((value, key) => ({ [key]: value }), received);
  logger.warn('skipped a value of the wrong shape', { expected: errors.map(({ label }) => label), found });
  return [];
}

/** Boxes leave a value out or send null where there is none. One of the wrong shape must not cost the whole record. */
export const maybeP =
  <Value>(validator: Validator<Value>): Validator<Value | null | undefined> =>
  (input, key) =>
    accept(input === undefined || input === null ? input : read(validator, input, key)[0]);

/** A switch that protects somebody, such as a privacy mode. A value of the wrong shape protects, too. */
export const protectionP: Validator<boolean> = (input, key) => accept(read(booleanP, input, key)[0] ?? true);

/** What holds where a box leaves the value out. */
export const fallbackP =
  <Value>(fallback: unknown, validator: Validator<Value>): Validator<Value> =>
  (input) =>
    validator(input ?? fallback);

/** One of the values of an enumeration. */
export const oneOfP = <const Value extends string>(
  values: Record<string, Value> | readonly Value[],
): Validator<Value> => orP<Validator<Value>[]>(...Object.values(values).map((value) => strLiteralP(value)));

/** Checks a value and hands on what `change` makes of it. */
export const changedP =
  <From, To>(validator: Validator<From>, change: (value: From) => To): Validator<To> =>
  (input) => {
    const result = validator(input);
    return result.success ? { success: true, value: change(result.value) } : result;
  };

export const numberOrTextP = orP(stringP, numberP);
/** Some boxes send ids, codes and settings as numbers. */
export const textP = changedP(numberOrTextP, String);
/** What people write for others to read. A million letters, or thousands of lines, would freeze each page that shows them. */
export const wordsP = (mostLetters = 1000, mostLines = mostLetters) =>
  changedP(textP, (text) => text.slice(0, mostLetters).split('\n', mostLines).join('\n'));
/** Some boxes send numbers as texts. */
export const amountP: Validator<number> = (input) =>
  numberP(typeof input === 'string' && input.trim() && !isNaN(Number(input)) ? Number(input) : input);

/** Whether there is something that counts as a yes. */
export const yesP = changedP(unknownP, Boolean);

export const anyRecordP = recordP(unknownP);
export const anyListP = arrayP(unknownP);

/** A list without the entries of the wrong shape, so that one of them doesn't cost the others. */
export const listP = <Value>(validator: Validator<Value>): Validator<Value[]> =>
  changedP(anyListP, (list) => list.flatMap((entry, index) => read(validator, entry, String(index))));

/** The same for a record whose fields are all alike. */
export const mapP = <Value>(validator: Validator<Value>): Validator<Record<string, Value>> =>
  changedP(anyRecordP, (record) =>
    Object.fromEntries(
      Object.entries(record).flatMap(([key, entry]) => read(validator, entry, key).map((value) => [key, value])),
    ),
  );

type Shape = Record<string, Validator<unknown>>;
export type FieldsOf<Of extends Shape> = { [Key in keyof Of]?: Validated<Of[Key]> | null };

/** The fields of a record from the box. One of the wrong shape is left out, so that the others still count. */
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
 * A record with the `needed` fields. One of the `others` is left out when it has the wrong shape; all further fields
 * pass untouched.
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
