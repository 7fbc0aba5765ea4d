/** The union of an enumeration's values: `type TimerPhase = ValueOf<typeof TimerPhase>`. */
export type ValueOf<Enumeration> = Enumeration[keyof Enumeration];

/** An enumeration whose members are named like their values, in capitals. */
export function enumerate<const Value extends string>(...values: Value[]) {
  return Object.fromEntries(values.map((value) => [value.toUpperCase(), value])) as { [V in Value as Uppercase<V>]: V };
}
