import type Transition from '@ember/routing/transition';

/** The code that begins a transition writes these notes. The routes and services that follow it read them. */
interface Notes {
  /**
   * The client leaves the screen by itself. If a question opens then, the user must not confirm it by accident, with a
   * press that was meant for the screen.
   */
  isUninvited?: boolean;
}

/** Returns the notes on a transition, to be read or written. Each retry of the transition has them, too. */
export const notesOf = ({ data }: Pick<Transition, 'data'>): Notes => data;
