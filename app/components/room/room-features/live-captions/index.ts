import type { RoomAction } from '../actions.ts';
import type { Place } from '../index.ts';
import { startApplet } from '../start-applet.ts';

/** Starts the live captions. They are an applet, but have a button of their own. */
export default class LiveCaptions implements RoomAction {
  constructor(private place: Place) {}

  start = () => startApplet(this.place, () => this.place.applet.activateLiveCaptions());
}
