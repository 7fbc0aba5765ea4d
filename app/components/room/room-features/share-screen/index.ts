import { WHOLE_SCREEN } from '../../../../services/stream/source.ts';
import type RouteRoom from '../../route-room/index.ts';
import type { RoomAction } from '../actions.ts';
import type { Place } from '../index.ts';

export default class ShareScreen implements RoomAction {
  longIcon = 'display-quarter-top-left';

  protected source = WHOLE_SCREEN;

  constructor(
    protected place: Place,
    protected screen?: RouteRoom,
  ) {}

  protected get isRunning() {
    return this.place.socket.isSharingScreen;
  }

  get inFlight() {
    return this.screen?.showStartScreenSharingOverlay;
  }

  start = () => this.screen?.startSharing({ source: this.source });

  /**
   * In some rooms the screen can be split into quarters. While it isn't split, a short press shares to the whole
   * screen, and a long press lets the user choose a quarter.
   */
  get startLong() {
    const { anyQuadrants, canShare, isQuadrants, portraitMode } = this.place.socket;
    if (!isQuadrants || anyQuadrants || portraitMode || (this.isRunning && !canShare)) return undefined;
    return () => this.screen?.startSharing({ longPress: true, source: this.source });
  }
}
