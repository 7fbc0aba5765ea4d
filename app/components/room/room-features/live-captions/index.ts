import type { RoomAction } from '../actions.ts';
import type { Place } from '../index.ts';
import { startApplet } from '../start-applet.ts';

/** Starts the applet for live captions, which has its own button. */
export default class LiveCaptions implements RoomAction {
  constructor(private place: Place) {}

  start = () => startApplet(this.place, () => this.place.applet.activateLiveCaptions());
}
