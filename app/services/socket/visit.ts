import type Transition from '@ember/routing/transition';
import { action } from '@ember/object';
import { tracked } from '@glimmer/tracking';
import { notesOf } from '../../lib/util/notesOf.ts';
import type Room from '../../models/room.ts';
import type { RoomCodeAnswer } from './link.ts';

/** The user's stay in one room, and the questions that the user is asked during it. */
export default class Visit {
  /** Is true while the client waits for the user to type the room's code. */
  @tracked needRoomCode = false;
  @tracked hasRoomCodeTokenSupport = false;
  /**
   * The transition with which the user leaves the room. Is set while the client asks the user whether to leave, because
   * what the user shows on the displays then ends.
   */
  @tracked leavingTransition: Transition | null = null;
  /**
   * What that question is about. Is kept from its beginning: the displays may end and the link may drop while it is open.
   */
  @tracked losesOnlyClocks = false;
  /**
   * Is true after the user has typed the room's code, until the box has accepted or refused it. If the box refuses it,
   * the client tells the user that the code was wrong.
   */
  isRoomCodeTyped = false;
  roomCodeDeferred: RoomCodeAnswer | null = null;
  /** Is true from the moment when the box sends the user out of the room, until the user has left or stays. */
  isKicked = false;
  /** Is true when the client has shown the user that their session has expired. */
  knowsExpiry = false;
  /**
   * Is true while the user is connected to the room's box. By this value, the client notices that a connection has just
   * dropped.
   */
  isInside = false;

  constructor(readonly room: Room) {}

  @action
  handleConfirmLeave(confirmed: boolean) {
    const transition = this.leavingTransition;
    this.leavingTransition = null;
    if (!confirmed || !transition) return;
    // Each retry of a transition gets its data. So the answer also holds after the whiteboard has asked about a drawing.
    notesOf(transition).mayEndVisit = true;
    transition.retry();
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
