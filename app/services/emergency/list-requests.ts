import Retries from '../network/retries.ts';
import type EmergencyService from './index.ts';

/** A client that depends on the list asks for it again when the answer takes longer than this. */
const PATIENCE_MS = 3000;
/**
 * The longest pauses before the client asks again. An emergency that has ended must soon leave the screen. But while the
 * backend would report the end by itself, a whole school needn't ask as often.
 */
const LONGEST_PAUSE_MS = 30_000;
const LONGEST_PAUSE_IN_EMERGENCY_MS = 6000;

/**
 * Decides when the client asks the backend for the list of emergencies again: after a failure, and as long as nobody else
 * would tell this client that an emergency has ended.
 */
export default class ListRequests {
  /** The number of the last request. They are counted from 1. */
  #last = 0;
  /** The number of the latest request whose answer the client has taken. */
  #accepted = 0;
  /** How many requests still wait for their answer. */
  #waiting = 0;
  /** The first request whose answer tells of the emergency that this user has just raised. */
  #firstWithNews = 0;
  /** The sync link that was open when the client asked for the last list that it has taken. */
  #link: unknown = null;
  #retries?: Retries;

  constructor(private service: EmergencyService) {}

  begin() {
    const number = (this.#last += 1);
    const link = this.openLink;
    this.#waiting += 1;
    const silence = window.setTimeout(this.follow, PATIENCE_MS);
    return {
      isOutdated: () => number < this.#accepted,
      accept: () => {
        this.#accepted = number;
        this.#link = link;
      },
      end: () => {
        window.clearTimeout(silence);
        this.#waiting -= 1;
        this.follow();
      },
    };
  }

  /**
   * Tells whether the sync link would have told this client of each end since the last list. Without a link, or when a
   * new one has opened since then, an end may have been missed.
   */
  get hearsOfEnds() {
    return this.openLink !== null && this.openLink === this.#link;
  }

  private get openLink() {
    const { connected, syncSocket } = this.service.sync;
    return connected ? syncSocket : null;
  }

  /** Call this when the user has raised an emergency, which the next list will have. */
  expectNews() {
    this.#firstWithNews = this.#last + 1;
  }

  repeat = async () => {
    if (this.canAsk) await this.service.refreshEmergencies({ isRepeated: true });
  };

  /** Call this whenever the client may have to ask again, or needn't any more. */
  follow = () => {
    if (this.service.isDestroying || !this.canAsk) return;
    const { missesEnd, network, session } = this.service;
    this.#retries ??= new Retries(network, this.longestPause);
    const hasFailed = this.#accepted < this.#last;
    this.#retries.report(this.repeat, !session.isAuthenticated || !(hasFailed || missesEnd));
  };

  destroy() {
    this.#retries?.destroy();
  }

  private longestPause = () =>
    this.service.missesEnd || this.awaitsNews ? LONGEST_PAUSE_IN_EMERGENCY_MS : LONGEST_PAUSE_MS;

  private get awaitsNews() {
    return this.#accepted < this.#firstWithNews;
  }

  /**
   * An overloaded backend answers late. It would never recover if all clients of a school asked again meanwhile, so only
   * those do that depend on the list.
   */
  private get canAsk() {
    return this.#waiting === 0 || this.service.missesEnd || this.awaitsNews;
  }
}
