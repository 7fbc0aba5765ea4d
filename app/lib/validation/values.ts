import { arrayP, changedP, orP, recordP } from './combinators.ts';
import { numberP, stringP, unknownP } from './primitives.ts';
import type { Validator } from './validator.ts';

export const numberOrTextP = orP(stringP, numberP);
/** Accepts a text or a number, and returns it as a text. */
export const textP = changedP(numberOrTextP, String);
/**
 * Accepts a text that people have written, and shortens it if it is too long. A million letters, or thousands of lines,
 * would freeze each page that shows them.
 */
export const wordsP = (mostLetters = 1000, mostLines = mostLetters) =>
  changedP(textP, (text) => text.slice(0, mostLetters).split('\n', mostLines).join('\n'));
/** Accepts a number, or a text such as "12", and returns the number. */
export const amountP: Validator<number> = (input) =>
  numberP(typeof input === 'string' && input.trim() && !isNaN(Number(input)) ? Number(input) : input);

/** Accepts any value, and returns what `Boolean` makes of it. */
export const yesP = changedP(unknownP, Boolean);

export const anyRecordP = recordP(unknownP);
export const anyListP = arrayP(unknownP);
