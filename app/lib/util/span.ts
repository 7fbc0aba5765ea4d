/**
 * A span of time, such as a search or a share. What was begun in it is no longer wanted when it has ended. So call
 * `watch` before an `await`, and the function that it returns after it.
 */
export default class Span {
  #current = {};

  /** Ends the span, and begins the next one. */
  end() {
    this.#current = {};
  }

  /** Returns a function that tells whether the present span still goes on. */
  watch() {
    const watched = this.#current;
    return () => watched === this.#current;
  }
}
