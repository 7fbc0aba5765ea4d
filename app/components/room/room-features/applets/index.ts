import type RouteRoom from '../../route-room/index.ts';
import type { RoomAction } from '../actions.ts';
import type { Place } from '../index.ts';

/**
 * Opens the list of applets, the small web applications that a class can use in the room. While an applet runs, a press
 * on the room's own screen opens this applet instead of the list.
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
