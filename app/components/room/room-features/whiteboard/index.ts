import type { RoomAction } from '../actions.ts';
import type { Place } from '../index.ts';
import { startApplet } from '../start-applet.ts';

/**
 * Opens the room's whiteboard, which is an applet, if this client can use it. Otherwise opens the client's own
 * whiteboard.
 */
export default class Whiteboard implements RoomAction {
  constructor(private place: Place) {}

  start = () => {
    const { applet, router } = this.place;
    if (applet.canUseWhiteboard) return startApplet(this.place, () => applet.activateWhiteboard());
    const back = router.currentRouteName ?? 'home.rooms.room.index';
    return void router.transitionTo('home.rooms.room.whiteboard', back, 'whiteboard');
  };
}
