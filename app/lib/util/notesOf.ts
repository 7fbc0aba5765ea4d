import type Transition from '@ember/routing/transition';

/** The code that begins a transition writes these notes. The routes and services that follow it read them. */
interface Notes {
  /**
   * The client leaves the screen by itself. If a question opens then, the user must not confirm it by accident, with a
   * press that was meant for the screen.
   */
  isUninvited?: boolean;
  /** The link to the room is lost. An open question to the class goes on, and its answers open again with the link. */
  isLinkLost?: boolean;
  /** The client pauses the share as if the teacher had pressed Pause. So the pause stays after the question. */
  isPaused?: boolean;
}

/** Returns the notes on a transition, to be read or written. Each retry of the transition has them, too. */
export const notesOf = ({ data }: Pick<Transition, 'data'>): Notes => data;
