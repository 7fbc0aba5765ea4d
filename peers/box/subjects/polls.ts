/*
 * Gives the room's state its two poll entries, both null at first.
 */
import type { Subject } from '../subject.ts';

declare module '../room.ts' {
  interface State {
    instant_poll: object | null;
    question: object | null;
  }
}

export default {
  state: () => ({ instant_poll: null, question: null }),
} satisfies Subject;
