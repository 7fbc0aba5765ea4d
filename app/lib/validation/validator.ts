import type ParseError from './parse-error.ts';

export type Result<Value> = { success: true; value: Value } | { success: false; error: ParseError };

/**
 * Checks any input. Returns an error, or the checked value, which can differ from the input. `key` is the input's name
 * in its record, or its index in its list.
 */
export type Validator<Value> = (input: unknown, key?: string) => Result<Value>;

/** The type of the values that a validator returns: `type Room = Validated<typeof roomP>`. */
export type Validated<Of extends Validator<unknown>> = Of extends Validator<infer Value> ? Value : never;

export const accept = <Value>(value: Value): Result<Value> => ({ success: true, value });
export const refuse = (error: ParseError): Result<never> => ({ success: false, error });
