/** Small validators that can be combined to describe a message. The message's type follows from its validator. */
export * from './combinators.ts';
export { default as ParseError } from './parse-error.ts';
export * from './primitives.ts';
export type { Result, Validated, Validator } from './validator.ts';
