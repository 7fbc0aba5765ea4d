import ParseError from './parse-error.ts';
import { nullP, pureP, stringP, strLiteralP, undefinedP } from './primitives.ts';
import { accept, refuse, type Result, type Validated, type Validator } from './validator.ts';

type Shape = Record<string, Validator<unknown>>;
type FromShape<Fields extends Shape> = { [Name in keyof Fields]: Validated<Fields[Name]> };

const isObject = (input: unknown): input is Record<string, unknown> => typeof input === 'object' && input !== null;

/** Checks each value with its own validator, and stops at the first value that fails. */
function validateEntries(entries: Iterable<[name: string, value: unknown, validator: Validator<unknown>]>) {
  const values: [string, unknown][] = [];
  for (const [name, value, validator] of entries) {
    const result = validator(value, name);
    if (!result.success) return refuse(result.error.prefix(name));
    values.push([name, result.value]);
  }
  return accept(values);
}

/**
 * Builds the checked copy. Unlike an assignment, `fromEntries` is safe for the name `__proto__`, which would give the
 * copy fields that nobody has checked.
 */
function build<Value>(result: Result<[string, unknown][]>): Result<Value> {
  return result.success ? accept(Object.fromEntries(result.value) as Value) : result;
}

/** Accepts an object with these fields. Other fields are dropped. */
export function objectP<Fields extends Shape>(shape: Fields): Validator<FromShape<Fields>> {
  return (input) => {
    if (!isObject(input)) return refuse(ParseError.simpleError(input, 'an object'));
    return build(validateEntries(Object.entries(shape).map(([name, validator]) => [name, input[name], validator])));
  };
}

/** Accepts a record with these fields. Other fields stay unchanged. */
export function fieldsP<Fields extends Shape>(shape: Fields) {
  const checkedP = objectP(shape);
  return (input: unknown) => {
    const result = checkedP(input);
    return result.success ? accept({ ...(input as object), ...result.value }) : result;
  };
}

/** Accepts an object with any names, if all its values fit the validator. */
export function recordP<Value>(validator: Validator<Value>): Validator<Record<string, Value>> {
  return (input) => {
    if (!isObject(input)) return refuse(ParseError.simpleError(input, 'an object'));
    return build(validateEntries(Object.entries(input).map(([name, value]) => [name, value, validator])));
  };
}

export function arrayP<Value>(validator: Validator<Value>): Validator<Value[]> {
  return (input) => {
    if (!Array.isArray(input)) return refuse(ParseError.simpleError(input, 'an array'));
    const result = validateEntries(Object.entries(input).map(([index, value]) => [index, value, validator]));
    return result.success ? accept(result.value.map(([, value]) => value as Value)) : result;
  };
}

/**
 * Accepts the input with the first alternative that fits. Label the alternatives (`labelP`): otherwise the error
 * doesn't say which of their fields is wrong.
 */
export function orP<Alternatives extends Validator<unknown>[]>(
  ...alternatives: Alternatives
): Validator<Validated<Alternatives[number]>> {
  return (input) => {
    let error = ParseError.empty(input);
    for (const alternative of alternatives) {
      const result = alternative(input);
      if (result.success) return result as Result<Validated<Alternatives[number]>>;
      error = error.combine(result.error);
    }
    return refuse(error);
  };
}

/** Accepts only the given texts. */
export const oneOfP = <const Value extends string>(
  values: Record<string, Value> | readonly Value[],
): Validator<Value> => orP<Validator<Value>[]>(...Object.values(values).map((value) => strLiteralP(value)));

/** Checks a value, and then changes it with `change`. */
export const changedP =
  <From, To>(validator: Validator<From>, change: (value: From) => To): Validator<To> =>
  (input) => {
    const result = validator(input);
    return result.success ? { success: true, value: change(result.value) } : result;
  };

/** Accepts the input unchanged if both validators accept it. */
export function and2P<A, B>(a: Validator<A>, b: Validator<B>): Validator<A & B> {
  return (input) => {
    const first = a(input);
    if (!first.success) return first;
    const second = b(input);
    return second.success ? accept(input as A & B) : second;
  };
}

export const and3P = <A, B, C>(a: Validator<A>, b: Validator<B>, c: Validator<C>) => and2P(a, and2P(b, c));

export const and4P = <A, B, C, D>(a: Validator<A>, b: Validator<B>, c: Validator<C>, d: Validator<D>) =>
  and2P(and2P(a, b), and2P(c, d));

export const and5P = <A, B, C, D, E>(
  a: Validator<A>,
  b: Validator<B>,
  c: Validator<C>,
  d: Validator<D>,
  e: Validator<E>,
) => and2P(and2P(a, b), and3P(c, d, e));

/** Passes the result of the first validator to the second. */
export function composeP<Value>(a: Validator<unknown>, b: Validator<Value>): Validator<Value> {
  return (input) => {
    const result = a(input);
    return result.success ? b(result.value) : result;
  };
}

/** Never refuses: a value of the wrong shape is replaced, too. */
export const defaultP = <Default, Value>(value: Default, validator: Validator<Value>): Validator<Default | Value> =>
  orP(validator, pureP(value));

/** Uses a fallback when the value is missing or null. Refuses a value of the wrong shape. */
export const ifMissingP =
  <Value>(fallback: unknown, validator: Validator<Value>): Validator<Value> =>
  (input) =>
    validator(input ?? fallback);

/**
 * If the value doesn't fit, the error message first says that `label` was expected, and then gives the validator's own
 * error as the reason.
 */
export function labelP<Value>(label: string, validator: Validator<Value>): Validator<Value> {
  return (input) => {
    const result = validator(input);
    return result.success ? result : refuse(ParseError.label(label, result.error));
  };
}

export const nullableP = <Value>(validator: Validator<Value>): Validator<Value | null> => orP(validator, nullP);

export const optionalP = <Value>(validator: Validator<Value>): Validator<Value | undefined> =>
  orP(undefinedP, validator);

const jsonTextP = labelP('JSON string', stringP);

/** Accepts a JSON text and returns its parsed value. */
export const jsonP: Validator<unknown> = (input) => {
  const text = jsonTextP(input);
  if (!text.success) return text;
  try {
    return accept(JSON.parse(text.value) as unknown);
  } catch {
    return refuse(ParseError.simpleError(input, 'valid JSON'));
  }
};

const snakeCase = (name: string) => name.replace(/(?!^)[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

/**
 * Accepts an object with fields such as `room_group_id`, and returns them as `roomGroupId`. The error names all fields
 * that are wrong.
 */
export function snakeCaseObjectP<Fields extends Shape>(shape: Fields): Validator<FromShape<Fields>> {
  return (input) => {
    const record = isObject(input) ? input : {};
    try {
      const results = Object.entries(shape).map(([name, validator]) => {
        const field = snakeCase(name);
        const value = Object.hasOwn(record, field) ? record[field] : undefined;
        return { name, field, value, result: validator(value) };
      });
      const errors = results
        .filter(({ result }) => !result.success)
        .map(({ field, value }) => ParseError.simpleError(value, `...in the field '${field}'`));
      if (errors.length > 0) {
        return refuse(errors.reduce((all, error) => all.combine(error), ParseError.empty(input)));
      }
      const values = results.map(({ name, result }) => [name, result.success && result.value]);
      return accept(Object.fromEntries(values) as FromShape<Fields>);
    } catch {
      return refuse(ParseError.simpleError(input, `Expected object, found ${typeof input}`));
    }
  };
}

/** Returns the checked value, or throws an error that says what is wrong with it. */
export function validate<Value>(input: unknown, validator: Validator<Value>): Value {
  const result = validator(input);
  if (!result.success) throw new Error(result.error.display());
  return result.value;
}
