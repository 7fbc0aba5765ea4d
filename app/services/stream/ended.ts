import { cancel, later, type Timer } from '@ember/runloop';
import { StreamTypes } from '../../lib/enums/index.ts';
import { inTime } from '../../lib/util/inTime.ts';
import { isRefusedByBox } from '../socket/framing.ts';
import type { DisplayRecord } from '../socket/index.ts';
import type StreamService from './index.ts';

const ANSWER_TIMEOUT_MS = 1500;
/** If the box still lists a share this long after it was told of the share's end, it is told again. */
const REPEAT_MS = 1500;

/**
 * The shares that this client has ended, but that the box still lists. The client asks the box to take them off. If the
 * box orders such a share to start, the client ignores the order.
 */
export default class EndedShares {
  /**
   * The ended shares, by the id of their display. The value is the number of the connection (`linkCount`) over which
   * the box was last told of the end, or null if it hasn't been told yet. By this number, the client notices when it
   * would tell the box twice over the same connection.
   */
  #ids = new Map<string, number | null>();
  /** Is true when a share has ended while there was no display list. The next list may still have its display. */
  #endedUnlisted = false;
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

  /** Asks the box to take the ended shares off. Resolves when the box has answered, or was silent for too long. */
  tell() {
    this.#telling ??= this.#tellOnce().finally(() => {
      this.#telling = undefined;
      this.#tellLater();
    });
    return this.#telling;
  }

  /**
   * Asks for a new share with `ask`. The box then takes the ended share off by itself. If the request fails, the ended
   * share must still be taken off.
   */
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
   * Reads a new display list. After a new connection, the list may have a share that ended here while the connection
   * was lost. Such a share is taken off, because it would never get a new picture.
   */
  readList = (isFirst: boolean) => {
    const { socket, streamer } = this.stream;
    const { myDisplay } = socket;
    for (const id of this.#ids.keys()) if (!socket.getStreamDisplay(id)) this.#ids.delete(id);
    if (!isFirst) return;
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
    if (this.#listed.length > 0 && !this.stream.isDestroying) this.#again = later(() => void this.tell(), REPEAT_MS);
  }

  async #tellOnce() {
    const { logger } = this.stream;
    for (const { id } of this.#listed) {
      try {
        await this.#clear(id);
      } catch (error) {
        logger.warn('failed to stop stream', { error });
        if (isRefusedByBox(error)) this.#ids.delete(id);
      }
    }
  }

  /**
   * Asks the box to clear the screens of an ended share. Looks the share up again before each request, because it may
   * have moved or disappeared meanwhile.
   */
  async #clear(id: string) {
    const { socket } = this.stream;
    const find = () => (this.#ids.has(id) ? socket.getStreamDisplay(id) : null);
    const wasTold = this.#ids.get(id) === socket.linkCount;
    // A box that hangs carries out its requests later. A second request could then take off what a colleague has
    // started meanwhile, so it is sent only when the box answers.
    if (wasTold && !(await this.#isAwake(id))) return;
    const screens = find()?.screens;
    if (!screens) return;
    await socket.revokeControl(screens);
    const display = find();
    if (!display) return;
    this.#ids.set(id, socket.linkCount);
    await inTime(socket.displayNoneWithoutRevoking(display.screens), ANSWER_TIMEOUT_MS);
  }

  async #isAwake(displayId: string) {
    const { socket } = this.stream;
    if (!socket.hasStreamNetworkStatsFeature) return true;
    const answer = socket.sendStreamNetworkStats(displayId, {}).catch(() => null);
    return inTime(answer, ANSWER_TIMEOUT_MS).then(
      () => true,
      () => false,
    );
  }
}
