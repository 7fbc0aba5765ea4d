/** A position in a film, in seconds. It moves by itself while the film plays. */
export class Playhead {
  #from = 0;
  /** The time by `performance.now()` when the position began to move. */
  #since?: number;
  #end?: NodeJS.Timeout;

  /** `ended` is called when the position reaches the end of the film. */
  constructor(private ended: () => void) {}

  get isMoving() {
    return this.#since !== undefined;
  }

  get seconds() {
    const moved = this.#since === undefined ? 0 : (performance.now() - this.#since) / 1000;
    return this.#from + moved;
  }

  /** Sets the position. Without a duration, `ended` is never called. */
  move(seconds: number, isMoving: boolean, duration?: number) {
    clearTimeout(this.#end);
    this.#from = Math.max(0, Math.min(seconds, duration ?? Infinity));
    this.#since = isMoving ? performance.now() : undefined;
    if (isMoving && duration) this.#end = setTimeout(this.ended, (duration - this.#from) * 1000).unref();
  }
}
