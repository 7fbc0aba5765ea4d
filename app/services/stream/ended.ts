import { cancel, later, type Timer } from '@ember/runloop';
import { StreamTypes } from '../../lib/enums/index.ts';
import { inTime } from '../../lib/util/inTime.ts';
import type { DisplayRecord, Reply } from '../socket/index.ts';
import type StreamService from './index.ts';

/** In ms. How long the box gets for an answer. */
const ANSWER = 1500;
/** In ms. What the box still lists after this time is told to it again. */
const AGAIN = 1500;

/** What a box refuses has a reason; a lost link has none. */
const isRefusal = (error: unknown) => Boolean((error as Reply | undefined)?.reason);

/**
 * The shares that have ended here. The box is told of them until it no longer lists them, however often the link drops.
 * What it orders for them meanwhile isn't captured.
 */
export default class EndedShares {
  /** By the id of their display, with the number of the link on which the box was told. Null when it wasn't yet. */
  #ids = new Map<string, number | null>();
  /** Something ended while there was no list. Whatever the next list has of this client has ended. */
  #endedUnlisted = false;
  #listedLink = 0;
  #telling?: Promise<void>;
  #again?: Timer;

  constructor(private stream: StreamService) {}

  add(displays: DisplayRecord[]) {
    const { socket, streamer } = this.stream;
    if (socket.notReceivedDisplays && streamer) this.#endedUnlisted = true;
    for (const { id } of displays) if (!this.#ids.has(id)) this.#ids.set(id, null);
    this.#tellLater();
  }

  has(display: DisplayRecord | null) {
    return display !== null && this.#ids.has(display.id);
  }

  /** Tells the box once, and then for as long as it is needed. Resolves after the first time, with or without an answer. */
  tell() {
    this.#telling ??= this.#tellOnce().finally(() => {
      this.#telling = undefined;
      this.#tellLater();
    });
    return this.#telling;
  }

  /** The box takes the ended share off when a new one begins. If it refuses the new one, the ended one still has to go. */
  async replace(ask: () => Promise<unknown>) {
    const replaced = new Map(this.#ids);
    this.#ids.clear();
    this.#endedUnlisted = false;
    try {
      await ask();
    } catch (error) {
      for (const [id, toldOn] of replaced) this.#ids.set(id, toldOn);
      this.#tellLater();
      throw error;
    }
  }

  /**
   * On a new link the box may list a share of which nothing is left here: its user has gone without a link, and another one
   * must not inherit it.
   */
  readList = () => {
    const { socket, streamer } = this.stream;
    const { linkCount, myDisplay } = socket;
    for (const id of this.#ids.keys()) if (!socket.getStreamDisplay(id)) this.#ids.delete(id);
    if (linkCount === this.#listedLink) return;
    this.#listedLink = linkCount;
    const hasEnded = this.#endedUnlisted || (myDisplay?.data.ready && !this.stream.isSharedBySystem);
    this.#endedUnlisted = false;
    if (myDisplay && !streamer && hasEnded && myDisplay.data.stream !== StreamTypes.PORT_CHECK) {
      this.stream.logger.info('taking off a share that has ended here');
      this.#ids.set(myDisplay.id, null);
    }
    void this.tell();
  };

  stop() {
    cancel(this.#again);
  }

  get #listed() {
    return [...this.#ids.keys()].flatMap((id) => this.stream.socket.getStreamDisplay(id) ?? []);
  }

  #tellLater() {
    cancel(this.#again);
    if (this.#listed.length > 0 && !this.stream.isDestroying) this.#again = later(() => void this.tell(), AGAIN);
  }

  async #tellOnce() {
    const { logger } = this.stream;
    for (const { id } of this.#listed) {
      try {
        await this.#clear(id);
      } catch (error) {
        logger.warn('failed to stop stream', { error });
        if (isRefusal(error)) this.#ids.delete(id);
      }
    }
  }

  /** Each step looks at the list anew: the display may have moved, or the user may be sharing again. */
  async #clear(id: string) {
    const { socket } = this.stream;
    const find = () => (this.#ids.has(id) ? socket.getStreamDisplay(id) : null);
    const wasTold = this.#ids.get(id) === socket.linkCount;
    // A box that hangs does later what it was told. Told twice, it would also take off what a colleague has begun by then.
    if (wasTold && !(await this.#isAwake(id))) return;
    const screens = find()?.screens;
    if (!screens) return;
    await socket.revokeControl(screens);
    const display = find();
    if (!display) return;
    this.#ids.set(id, socket.linkCount);
    await inTime(socket.displayNoneWithoutRevoking(display.screens), ANSWER);
  }

  async #isAwake(displayId: string) {
    const { socket } = this.stream;
    if (!socket.hasStreamNetworkStatsFeature) return true;
    const answer = socket.sendStreamNetworkStats(displayId, {}).catch(() => null);
    return inTime(answer, ANSWER).then(
      () => true,
      () => false,
    );
  }
}
