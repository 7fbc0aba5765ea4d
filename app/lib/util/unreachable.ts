/**
 * Call this where all values of a type have been handled: the type check then fails as soon as a new value is
 * forgotten.
 */
export function unreachable(value: never): never {
  throw new Error(`Unreachable code executed: ${String(value)}`);
}
