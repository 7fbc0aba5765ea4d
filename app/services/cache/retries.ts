import type NetworkService from '../network/index.ts';
import type SessionService from '../session/index.ts';

type Load = () => Promise<unknown>;

const FIRST_PAUSE = 1000;
const LONGEST_PAUSE = 30_000;

/** Loads again what has failed: soon, then less and less often, and at once when the network is back. */
export default class Retries {
  #failed = new Set<Load>();
  #pause = FIRST_PAUSE;
  #timer?: number;

  constructor(
    private network: NetworkService,
    private session: SessionService,
  ) {
    network.on('network_change', this.handleNetworkChange);
  }

  /** `load` must report here again how it went. */
  report(load: Load, succeeded: boolean) {
    if (succeeded || !this.session.isAuthenticated) this.#failed.delete(load);
    else this.#failed.add(load);
    if (this.#failed.size === 0) this.stop();
    else this.#timer ??= window.setTimeout(this.run, this.#pause);
  }

  /** Forgets all that has failed. */
  stop() {
    window.clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#failed.clear();
    this.#pause = FIRST_PAUSE;
  }

  destroy() {
    this.stop();
    this.network.off('network_change', this.handleNetworkChange);
  }

  private handleNetworkChange = (change: string) => {
    if (change !== 'offline') this.run();
  };

  private run = () => {
    window.clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#pause = Math.min(LONGEST_PAUSE, this.#pause * 2);
    for (const load of this.#failed) void load();
  };
}
