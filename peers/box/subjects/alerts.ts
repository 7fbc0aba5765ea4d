/*
 * Gives a room an `emergency` value that starts as null.
 */
import type { Subject } from '../subject.ts';

declare module '../room.ts' {
  interface State {
    emergency: object | null;
  }
}

export default {
  state: () => ({ emergency: null }),
} satisfies Subject;
