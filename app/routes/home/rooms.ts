import DuruRoute from '../../lib/bases/duru-route.ts';
import type HomeModel from '../../services/cache/home-model.ts';

/** Passes on the model of the `home` route, because the screen with the list of rooms reads it. */
export default class HomeRooms extends DuruRoute<HomeModel> {
  model() {
    return this.modelFor('home') as HomeModel;
  }
}
