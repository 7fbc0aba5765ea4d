import ParseError from './parse-error.ts';
import { accept, refuse, type Validator } from './validator.ts';

function primitive<Value>(label: string, test: (input: unknown) => input is Value): Validator<Value> {
  return (input) => (test(input) ? accept(input) : refuse(ParseError.simpleError(input, label)));
}

export const booleanP = primitive('a boolean', (input) => typeof input === 'boolean');
export const dateP = primitive('a date', (input): input is Date => input instanceof Date && !isNaN(input.getTime()));
export const falseP = primitive('false', (input) => input === false);
export const trueP = primitive('true', (input) => input === true);
export const nullP = primitive('null', (input) => input === null);
export const undefinedP = primitive('undefined', (input) => input === undefined);
export const numberP = primitive('a number', (input) => typeof input === 'number');
export const stringP = primitive('a string', (input) => typeof input === 'string');
export const unknownP: Validator<unknown> = accept;

export const numLiteralP = <const Value extends number>(value: Value) =>
  primitive(String(value), (input): input is Value => input === value);

export const strLiteralP = <const Value extends string>(value: Value) =>
  primitive(`"${value}"`, (input): input is Value => input === value);

export const instanceOfP = <Instance>(type: abstract new (...args: never[]) => Instance) =>
  primitive(`an instance of ${type.name}`, (input): input is Instance => input instanceof type);

/** Creates a validator that accepts any input, and always returns the given value instead. */
export const pureP =
  <Value>(value: Value): Validator<Value> =>
  () =>
    accept(value);
