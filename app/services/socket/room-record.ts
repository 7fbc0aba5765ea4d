import { atMost } from '../../lib/util/inTime.ts';
import type Room from '../../models/room.ts';
import type Link from './link.ts';

/** The client waits this long for the room's new record. A later one counts at the next attempt to connect. */
const TIMEOUT_MS = 1000;
/**
 * While a box isn't found, the client asks the backend for its address again after this time. It also waits this long
 * after a failed request, because the clients of a whole school ask the same backend.
 */
const LOAD_EVERY_MS = 30_000;

/** Loads the record of the user's room again when the room's box may have a new address. */
export default class RoomRecord {
  #link: Link;
  #hasFailed = false;
  #loadsFrom = 0;
  #loading?: { room: Room; answer: Promise<void> };

  constructor(link: Link) {
    this.#link = link;
  }

  /** Loads the record if it may be old. A late answer still counts: the next attempt to connect uses it. */
  async renew() {
    const { isGraceful, room, roomNeedsReload } = this.#link;
    if (!room) return;
    const isDue = performance.now() >= this.#loadsFrom;
    // Boxes behind the relay need no address.
    const isWanted = this.#hasFailed ? isDue : roomNeedsReload || (isDue && !room.containerised);
    if (!isWanted && !(isGraceful && !room.ip_address)) return;
    if (this.#loading?.room !== room) {
      const loading = { room, answer: this.#load(room) };
      this.#loading = loading;
      void loading.answer.then(() => this.#loading === loading && (this.#loading = undefined));
    }
    await atMost(this.#loading.answer, TIMEOUT_MS);
  }

  /** Resolves when the answer has come for which `renew` no longer waits, or when it has failed. */
  async lateAnswer() {
    await this.#loading?.answer;
  }

  /** Lets the next connection ask at once, although the last request has failed. */
  forgetFailure() {
    this.#hasFailed = false;
  }

  async #load(room: Room) {
    this.#loadsFrom = performance.now() + LOAD_EVERY_MS;
    const wasOnline = navigator.onLine;
    try {
      await room.reload();
      if (this.#link.room !== room) return;
      this.#link.roomNeedsReload = false;
      this.#hasFailed = false;
    } catch (error) {
      this.#link.logger.warn('failed to reload room', { error });
      if (this.#link.room !== room) return;
      // A computer that wakes up may have no network yet. Its request reaches nobody, so the next one needn't wait.
      this.#hasFailed = wasOnline && navigator.onLine;
    }
    // If this request has failed, the list of rooms may have brought the new address meanwhile.
    this.#link.checkAddress();
  }
}
