/** A position in a film. It moves by itself while the film plays. In seconds. */
export class Playhead {
  #from = 0;
  /** When it began to move, by `performance.now()`. */
  #since?: number;
  #end?: NodeJS.Timeout;

  /** Called when the end is reached. */
  constructor(private ended: () => void) {}

  get isMoving() {
    return this.#since !== undefined;
  }

  get seconds() {
    const moved = this.#since === undefined ? 0 : (performance.now() - this.#since) / 1000;
    return this.#from + moved;
  }

  /** Without a duration, somebody else tells when the film has ended. */
  move(seconds: number, isMoving: boolean, duration?: number) {
    clearTimeout(this.#end);
    this.#from = Math.max(0, Math.min(seconds, duration ?? Infinity));
    this.#since = isMoving ? performance.now() : undefined;
    if (isMoving && duration) this.#end = setTimeout(this.ended, (duration - this.#from) * 1000).unref();
  }
}
