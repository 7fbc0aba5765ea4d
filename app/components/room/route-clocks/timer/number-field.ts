const DIGITS = /^\d{1,3}$/;

/** The number that a text stands for: null for an empty one, undefined for one that the field doesn't take. */
export function readNumber(text: string, limit: number) {
  if (text === '') return null;
  const value = DIGITS.test(text) ? Number(text) : Infinity;
  return value <= limit ? value : undefined;
}

/** At either end the arrows go on at the other. */
export const oneUp = (value: number | null, limit: number) => ((value ?? 0) >= limit ? 0 : (value ?? 0) + 1);
export const oneDown = (value: number | null, limit: number) => ((value ?? 0) <= 0 ? limit : (value ?? 0) - 1);
