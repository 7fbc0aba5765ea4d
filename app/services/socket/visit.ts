import type Transition from '@ember/routing/transition';
import { action } from '@ember/object';
import { tracked } from '@glimmer/tracking';
import type Room from '../../models/room.ts';
import type { RoomCodeAnswer } from './link.ts';

/** One stay in a room, and what the user is asked in it. */
export default class Visit {
  /** The form for the room's code is shown. */
  @tracked needRoomCode = false;
  @tracked hasRoomCodeTokenSupport = false;
  /** The user is leaving the room, and is asked whether their clocks may end. */
  @tracked confirmWidgetStopTransition: Transition | null = null;
  /** The user has typed the code that was sent last; otherwise it was remembered. */
  isRoomCodeTyped = false;
  roomCodeDeferred: RoomCodeAnswer | null = null;
  isKicked = false;
  /** When a connection that was up drops, the user returns to the room's main screen. */
  wasConnected = false;

  constructor(readonly room: Room) {}

  @action
  handleConfirmWidgetStop(confirmed: boolean) {
    // The route lets the second try pass because `confirmWidgetStopTransition` is still set.
    if (confirmed) this.confirmWidgetStopTransition?.retry();
    this.confirmWidgetStopTransition = null;
  }

  @action
  handleSubmitRoomCode(issueToken = false) {
    this.needRoomCode = false;
    this.isRoomCodeTyped = true;
    this.answerRoomCode(issueToken);
  }

  answerRoomCode(issueToken?: boolean) {
    const answer = this.roomCodeDeferred;
    this.roomCodeDeferred = null;
    answer?.resolve(issueToken);
  }
}
