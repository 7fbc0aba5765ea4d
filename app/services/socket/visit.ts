import type Transition from '@ember/routing/transition';
import { action } from '@ember/object';
import { tracked } from '@glimmer/tracking';
import type Room from '../../models/room.ts';
import type { RoomCodeAnswer } from './link.ts';

/** The user's stay in one room, and the questions that the user is asked during it. */
export default class Visit {
  /** Is true while the form for the room's code is shown. */
  @tracked needRoomCode = false;
  @tracked hasRoomCodeTokenSupport = false;
  /** Is set while the user is leaving the room, and is asked whether their clocks may end. */
  @tracked confirmWidgetStopTransition: Transition | null = null;
  /**
   * Is true after the user has typed the room's code, until the box accepts it. If the box asks for the code again, the
   * client then tells the user that the typed code was wrong.
   */
  isRoomCodeTyped = false;
  roomCodeDeferred: RoomCodeAnswer | null = null;
  isKicked = false;
  /**
   * Is true while the user is connected to the room's box. When the connection drops, the client therefore returns the
   * user to the room's main screen, except from the whiteboard.
   */
  wasConnected = false;

  constructor(readonly room: Room) {}

  @action
  handleConfirmWidgetStop(confirmed: boolean) {
    // Try again before `confirmWidgetStopTransition` is cleared: while it is set, the route lets the user leave without
    // a question.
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
