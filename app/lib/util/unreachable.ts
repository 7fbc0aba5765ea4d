/** Put this after the last case of a `switch`: the type check then fails as soon as a new value has no case. */
export function unreachable(value: never): never {
  throw new Error(`Unreachable code executed: ${String(value)}`);
}
