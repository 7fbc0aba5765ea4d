/*
 * Declares the applet part of a room's state, starting with no applets and the feature off.
 */
import type { Subject } from '../subject.ts';

declare module '../room.ts' {
  interface State {
    activeApplet: object | null;
    applets: object[];
    enable_applets: boolean;
  }
}

export default {
  state: () => ({ activeApplet: null, applets: [], enable_applets: false }),
} satisfies Subject;
