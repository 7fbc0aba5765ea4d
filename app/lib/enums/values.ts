/** The union of an enumeration's values: `type TimerPhase = ValueOf<typeof TimerPhase>`. */
export type ValueOf<Enumeration> = Enumeration[keyof Enumeration];

/** Creates an enumeration: `enumerate('end', 'low')` returns `{ END: 'end', LOW: 'low' }`. */
export function enumerate<const Value extends string>(...values: Value[]) {
  return Object.fromEntries(values.map((value) => [value.toUpperCase(), value])) as { [V in Value as Uppercase<V>]: V };
}
