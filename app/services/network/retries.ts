import type NetworkService from './index.ts';

type Load = () => Promise<unknown>;

const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 30_000;

/** Repeats failed requests: soon, then less and less often, and at once when the network is back. */
export default class Retries {
  #failed = new Set<Load>();
  #pause = FIRST_PAUSE_MS;
  #timer?: number;
  #isOver = false;

  constructor(private network: NetworkService) {
    network.on('network_change', this.handleNetworkChange);
  }

  /**
   * Call this after each attempt of `load`, the function that sends a request. If `isDone` is false, `load` is called
   * again later. `isDone` is true when the request has succeeded, or when nobody waits for it any more.
   */
  report(load: Load, isDone: boolean) {
    if (isDone) this.#failed.delete(load);
    else this.#failed.add(load);
    if (this.#failed.size === 0) this.stop();
    else if (!this.#isOver) this.#timer ??= window.setTimeout(this.run, this.nextPause());
  }

  /** Forgets all failed requests, so that they aren't repeated. */
  stop() {
    window.clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#failed.clear();
    this.#pause = FIRST_PAUSE_MS;
  }

  destroy() {
    this.#isOver = true;
    this.stop();
    this.network.off('network_change', this.handleNetworkChange);
  }

  /** The pauses vary: after a failure of the backend, the clients of a school would otherwise all ask in step. */
  private nextPause() {
    return this.#pause * (0.5 + Math.random() / 2);
  }

  private handleNetworkChange = (change: string) => {
    if (change !== 'offline') this.run();
  };

  private run = () => {
    window.clearTimeout(this.#timer);
    this.#timer = undefined;
    if (this.#failed.size === 0) return;
    this.#pause = Math.min(LONGEST_PAUSE_MS, this.#pause * 2);
    for (const load of this.#failed) void load();
  };
}
