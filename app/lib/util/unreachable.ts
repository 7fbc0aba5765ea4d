/** Stands after the last case of a closed choice, so that a new member that nobody handles shows up. */
export function unreachable(value: never): never {
  throw new Error(`Unreachable code executed: ${String(value)}`);
}
