import type ParseError from './parse-error.ts';

export type Result<Value> = { success: true; value: Value } | { success: false; error: ParseError };

/** Takes anything and says what it is, or why it isn't. `key` is where it stands in its record or list. */
export type Validator<Value> = (input: unknown, key?: string) => Result<Value>;

/** The type that a validator vouches for: `type Room = Validated<typeof roomP>`. */
export type Validated<Of extends Validator<unknown>> = Of extends Validator<infer Value> ? Value : never;

export const accept = <Value>(value: Value): Result<Value> => ({ success: true, value });
export const refuse = (error: ParseError): Result<never> => ({ success: false, error });
