import { inTab } from '../../lib/util/inTab.ts';
import { setIntervalInRunLoop } from '../../lib/util/setIntervalInRunLoop.ts';
import type Link from './link.ts';

/** Whoever is away from their room for longer than this may sit in another one by now, in the next lesson. */
export const LONG_ABSENCE_MS = 3 * 60_000;
const LOOK_EVERY_MS = 10_000;
/** Browsers end hidden tabs to save memory, and load them anew when the user is back. So the tab keeps the time. */
const SEEN_AT = 'duru_link_seen_at';

/**
 * Notices when the client has had no link to its room for long. A device that sleeps loses the link, but hears of that
 * only when it wakes up. So this looks at the time again and again.
 */
export default class Absence {
  #isLong = false;
  #looking: number;
  /**
   * When the client was last seen with a link. Before the first link, this is when the user entered the room: whoever did
   * that at home may open their laptop in another room.
   */
  #seenAt = Date.now();

  constructor(
    private link: Pick<Link, 'isConnected'>,
    /** Whether the page has opened in this room. Otherwise, the user has just chosen it, and knows where they are. */
    isStart: boolean,
  ) {
    if (isStart) this.#seenAt = Number(inTab((tab) => tab.getItem(SEEN_AT))) || this.#seenAt;
    this.#looking = setIntervalInRunLoop(this.#look, LOOK_EVERY_MS);
  }

  #look = () => {
    const now = Date.now();
    this.#isLong ||= now - this.#seenAt > LONG_ABSENCE_MS;
    if (!this.link.isConnected) return;
    this.#seenAt = now;
    inTab((tab) => tab.setItem(SEEN_AT, String(now)));
  };

  /** Call this when there is a link again. Returns whether it was missing for long. */
  end() {
    this.#look();
    const wasLong = this.#isLong;
    this.#isLong = false;
    return wasLong;
  }

  /** Call this when the user leaves the room. It isn't called when the page ends. */
  destroy() {
    clearInterval(this.#looking);
    inTab((tab) => tab.removeItem(SEEN_AT));
  }
}
