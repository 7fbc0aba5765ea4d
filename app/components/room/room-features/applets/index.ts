import type RouteRoom from '../../route-room/index.ts';
import type { RoomAction } from '../actions.ts';
import type { Place } from '../index.ts';

/**
 * Opens the screen of applets, which are small web applications for the class. From the room's own screen, this also
 * opens the running applet, if there is one.
 */
export default class Applets implements RoomAction {
  constructor(
    private place: Place,
    private screen?: RouteRoom,
  ) {}

  start = () => {
    const { applet, router } = this.place;
    if (this.screen && applet.currentRunning) applet.userActivatedApplet = true;
    return void router.transitionTo('home.rooms.room.applets');
  };
}
