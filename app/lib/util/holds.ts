/**
 * Knows which things are still needed, such as files or addresses. Whoever needs a thing holds it, and lets it go when
 * done. Only what nobody holds may be deleted.
 */
export default class Holds<Thing> {
  #counts = new Map<Thing, number>();

  /** `onFree` is called when the last holder has let a thing go. */
  constructor(private onFree: (thing: Thing) => void = () => {}) {}

  has(thing: Thing) {
    return this.#counts.has(thing);
  }

  /** The thing that was held last, of those that are still held. */
  get latest() {
    return [...this.#counts.keys()].at(-1);
  }

  /** Returns the function that lets the things go. */
  hold(...things: Thing[]) {
    const held = new Set(things);
    for (const thing of held) this.#counts.set(thing, (this.#counts.get(thing) ?? 0) + 1);
    return () => {
      for (const thing of held) this.#letGo(thing);
      held.clear();
    };
  }

  /** Holds the things until `work` has ended. */
  async during<Result>(things: Thing[], work: () => Promise<Result>) {
    const letGo = this.hold(...things);
    try {
      return await work();
    } finally {
      letGo();
    }
  }

  #letGo(thing: Thing) {
    const count = this.#counts.get(thing);
    if (count === undefined) return;
    if (count > 1) this.#counts.set(thing, count - 1);
    else {
      this.#counts.delete(thing);
      this.onFree(thing);
    }
  }
}
