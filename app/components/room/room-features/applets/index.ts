import type RouteRoom from '../../route-room/index.ts';
import type { RoomAction } from '../actions.ts';
import type { Place } from '../index.ts';

/** Opens the list of applets. The button on the room's own screen also opens the running applet. */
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
