const SECOND_MS = 1000;

/** Counts the pictures or pieces of sound that arrived within the last second. */
export class Rhythm {
  #times: number[] = [];

  beat() {
    this.#times.push(performance.now());
    this.#forget();
  }

  get perSecond() {
    this.#forget();
    return this.#times.length;
  }

  /** The pauses between the arrivals, in seconds: their standard deviation, the longest and the mean. */
  get pauses() {
    this.#forget();
    const pauses = this.#times.slice(1).map((time, index) => (time - (this.#times[index] ?? time)) / SECOND_MS);
    if (pauses.length === 0) return undefined;
    const mean = pauses.reduce((sum, pause) => sum + pause, 0) / pauses.length;
    const variance = pauses.reduce((sum, pause) => sum + (pause - mean) ** 2, 0) / pauses.length;
    return { dev: Math.sqrt(variance), max: Math.max(...pauses), mean };
  }

  #forget() {
    const begin = performance.now() - SECOND_MS;
    while ((this.#times[0] ?? Infinity) < begin) this.#times.shift();
  }
}
