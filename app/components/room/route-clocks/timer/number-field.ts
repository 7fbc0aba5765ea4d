const DIGITS = /^\d{1,3}$/;

/**
 * Reads the text of a number field. Returns null for an empty text, and undefined if the field must refuse the text.
 */
export function readNumber(text: string, limit: number) {
  if (text === '') return null;
  const value = DIGITS.test(text) ? Number(text) : Infinity;
  return value <= limit ? value : undefined;
}

/** With the arrow buttons, the numbers go round: after the highest comes 0, and before 0 comes the highest. */
export const oneUp = (value: number | null, limit: number) => ((value ?? 0) >= limit ? 0 : (value ?? 0) + 1);
export const oneDown = (value: number | null, limit: number) => ((value ?? 0) <= 0 ? limit : (value ?? 0) - 1);
