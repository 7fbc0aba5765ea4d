import type { RoomAction } from '../actions.ts';
import type { Place } from '../index.ts';
import { startApplet } from '../start-applet.ts';

/** Opens the live captions, an applet that has a button of its own. */
export default class LiveCaptions implements RoomAction {
  constructor(private place: Place) {}

  start = () => startApplet(this.place, () => this.place.applet.activateLiveCaptions());
}
