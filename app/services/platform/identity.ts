/** At least four numbers: `15.1` is [15, 1, 0, 0]. A pattern's match counts by its first group. */
export function parseVersion(
  source: string | RegExpMatchArray | null | undefined,
  separator: string,
  defaults: number[],
): number[] {
  const text = typeof source === 'string' ? source : source?.[1];
  const numbers = text ? text.split(separator).map((piece) => Number.parseInt(piece, 10) || 0) : defaults;
  return [...numbers, 0, 0, 0, 0].slice(0, Math.max(numbers.length, 4));
}
