import type HomeModel from '../../../../services/cache/home-model.ts';
import Announcements from '../../announcements.ts';

/** The screen for announcements, opened from inside a room. */
export default class RoomAnnouncements extends Announcements {
  model() {
    return this.modelFor('home') as HomeModel;
  }
}
