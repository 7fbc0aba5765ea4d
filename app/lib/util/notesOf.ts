import type Transition from '@ember/routing/transition';

/** What whoever begins a change of the screen tells those who hear of it later. */
interface Notes {
  /** The client leaves the screen by itself. The user may be about to press something, and must not confirm a question. */
  isUninvited?: boolean;
  /** The link to the room is lost. An open question to the class goes on, and its answers open again with the link. */
  isLinkLost?: boolean;
  /** The share is paused by hand for a question to the class. This pause stays after the question. */
  isPaused?: boolean;
  /** The user has agreed to end what they show in the room. */
  mayEndVisit?: boolean;
  /** The room to which the box sends the user. The client enters it from the list of rooms. */
  nextRoomId?: string;
}

/** Returns the notes on a transition, to be read or written. Each retry of the transition has them, too. */
export const notesOf = ({ data }: Pick<Transition, 'data'>): Notes => data;
