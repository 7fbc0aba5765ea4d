import { ANY_WINDOW } from '../platform/capture.ts';
import { isRefusedByBox } from '../socket/framing.ts';
import type { DisplayRecord } from '../socket/index.ts';
import type StreamService from './index.ts';
import type Share from './share.ts';
import { sourceNamed, WHOLE_SCREEN, type ShareSource } from './source.ts';

/** Has the source of a display. Of a display whose share has run here, this is the share itself. */
type Known = Pick<Share, 'source'> & Partial<Pick<Share, 'displayId' | 'standIn'>>;

/** Lets the user choose a window. */
const UNKNOWN: Known = { source: { kind: 'window', id: ANY_WINDOW } };

function rank(share: Known, running: Share | null) {
  if (share === running) return 0;
  return share.source.kind === 'screen' ? 2 : 1;
}

/**
 * Knows what this client's displays in the room show, so that no order of the box makes the client show more than
 * before. A paused share that was set aside for another one later goes on with its own source.
 */
export default class Sources {
  /** By the id of the display. Until the share of a new display begins, this is the share that the display replaces. */
  #shares = new Map<string, { screens: number[]; share: Known }>();
  /**
   * What the share shows that this client has asked the box for. Is null once this share has begun. `isLost` says that
   * the link was lost before the answer, so that the box may not have heard of it.
   */
  #requested: { source: ShareSource; isLost: boolean } | null = null;

  constructor(private stream: StreamService) {}

  of({ id }: DisplayRecord) {
    return this.#shares.get(id)?.share.source;
  }

  /** What the share must show that the box has ordered. */
  get ordered(): ShareSource {
    const { socket, streamer } = this.stream;
    const { myDisplay, streamSource } = socket;
    if (!myDisplay) return WHOLE_SCREEN;
    const known = this.#shares.get(myDisplay.id)?.share ?? streamer;
    const isNew = known?.displayId !== myDisplay.id;
    const requested = socket.displayStartedByMe(myDisplay) ? this.#requested : null;
    if (requested && (isNew || !requested.isLost)) return requested.source;
    // While the user draws on the camera's picture, the box calls the camera a screen.
    if (known?.standIn && known.displayId === myDisplay.id) return known.source;
    return sourceNamed(streamSource, known?.source);
  }

  /** Asks the box for a share of this source with `ask`. The share begins when the box orders it. */
  async request(source: ShareSource, ask: () => Promise<unknown>) {
    const requested = { isLost: false, source };
    this.#requested = requested;
    // The box takes an ended share off for the new one, which may get the same id.
    this.stream.ended.clear();
    try {
      await ask();
    } catch (error) {
      requested.isLost = true;
      if (isRefusedByBox(error) && this.#requested === requested) this.#requested = null;
      throw error;
    }
  }

  begin(share: Share) {
    const { socket } = this.stream;
    const { myDisplay } = socket;
    if (!myDisplay) return;
    if (socket.displayStartedByMe(myDisplay)) this.#requested = null;
    share.displayId = myDisplay.id;
    this.#shares.set(myDisplay.id, { screens: myDisplay.screens, share });
  }

  readList = () => {
    const { socket, streamer } = this.stream;
    const before = this.#shares;
    const gone = [...before].flatMap(([id, place]) => (socket.getStreamDisplay(id) ? [] : place));
    // While the box moves displays, its list lacks some that will come back.
    this.#shares = new Map(socket.displayTransferring ? before : []);
    for (const { data, id, screens } of socket.myDisplays) {
      // A preview takes no screen from another display.
      const replaced = data.hidden
        ? []
        : gone.filter((place) => place.screens.some((one) => screens.includes(one))).map(({ share }) => share);
      // Of several, take the running one, or else a window: the whole screen would show more.
      const [heir] = replaced.sort((one, other) => rank(one, streamer) - rank(other, streamer));
      const share = before.get(id)?.share ?? heir ?? (data.hibernating ? UNKNOWN : undefined);
      if (share) this.#shares.set(id, { screens, share });
    }
  };
}
