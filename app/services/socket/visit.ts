import type Transition from '@ember/routing/transition';
import { action } from '@ember/object';
import { tracked } from '@glimmer/tracking';
import type Room from '../../models/room.ts';
import type { RoomCodeAnswer } from './link.ts';

/** The user's stay in one room, and the questions that the user is asked during it. */
export default class Visit {
  /** Is true while the client waits for the user to type the room's code. */
  @tracked needRoomCode = false;
  @tracked hasRoomCodeTokenSupport = false;
  /** The way to the list of rooms, while the client asks the user whether their clocks may end. */
  @tracked leavingTransition: Transition | null = null;
  /**
   * Is true after the user has typed the room's code, until the box has accepted or refused it. If the box refuses it,
   * the client tells the user that the code was wrong.
   */
  isRoomCodeTyped = false;
  roomCodeDeferred: RoomCodeAnswer | null = null;
  /** Is true from the moment when the box sends the user out of the room, until they have left or are let in again. */
  isKicked = false;
  /**
   * Is true while the user is connected to the room's box. By this value, the client notices that a connection has just
   * dropped.
   */
  isInside = false;

  constructor(readonly room: Room) {}

  @action
  handleConfirmLeave(confirmed: boolean) {
    if (confirmed) this.leavingTransition?.retry();
    this.leavingTransition = null;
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
