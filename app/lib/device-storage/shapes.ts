import { isPlainRecord } from '../util/isPlainRecord.ts';
import ParseError from '../validation/parse-error.ts';
import { changedP, fieldsP } from '../validation/index.ts';
import { accept, refuse, type Validator } from '../validation/validator.ts';
import type { Entries } from './paths.ts';

export const plainRecordP: Validator<Entries> = (input) =>
  isPlainRecord(input) ? accept(input) : refuse(ParseError.simpleError(input, 'a record'));

const listOnlyP: Validator<unknown[]> = (input) =>
  Array.isArray(input) ? accept(input) : refuse(ParseError.simpleError(input, 'a list'));

/**
 * Accepts a list and drops all entries that aren't records. The lists can be long, so this doesn't check the records'
 * fields.
 */
export const recordsP = changedP(listOnlyP, (list) => list.filter(isPlainRecord));

/** Checks only the fields that the record needs to be useful. The others stay as they are. */
export const needsP = <Of extends object>(fields: { [Name in keyof Of]?: Validator<Of[Name]> }) =>
  fieldsP(fields as Record<string, Validator<unknown>>) as unknown as Validator<Of>;
