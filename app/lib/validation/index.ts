/** Small validators that can be combined into larger ones. The type of a checked value follows from its validator. */
export * from './combinators.ts';
export { default as ParseError } from './parse-error.ts';
export * from './primitives.ts';
export * from './values.ts';
export type { Result, Validated, Validator } from './validator.ts';
