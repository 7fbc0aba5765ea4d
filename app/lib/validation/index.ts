/** Small checks that are put together to the shape of a message, whose type follows from them. */
export * from './combinators.ts';
export { default as ParseError } from './parse-error.ts';
export * from './primitives.ts';
export type { Result, Validated, Validator } from './validator.ts';
