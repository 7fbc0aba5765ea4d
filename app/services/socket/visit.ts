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
  /** A move out of the room that the user is yet to confirm. */
  @tracked confirmWidgetStopTransition: Transition | null = null;
  roomCodeDeferred: RoomCodeAnswer | null = null;
  isKicked = false;
  /** The link was up: when it drops now, the screens inside the room have lost their ground. */
  wasConnected = false;

  constructor(readonly room: Room) {}

  @action
  handleConfirmWidgetStop(confirmed: boolean) {
    // Still recorded while it is tried again: that lets it pass.
    if (confirmed) this.confirmWidgetStopTransition?.retry();
    this.confirmWidgetStopTransition = null;
  }

  @action
  handleSubmitRoomCode(issueToken = false) {
    this.needRoomCode = false;
    this.answerRoomCode(issueToken);
  }

  answerRoomCode(issueToken?: boolean) {
    const answer = this.roomCodeDeferred;
    this.roomCodeDeferred = null;
    answer?.resolve(issueToken);
  }
}
