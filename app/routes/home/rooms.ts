import DuruRoute from '../../lib/bases/duru-route.ts';
import type HomeModel from '../../services/cache/home-model.ts';

/** Without a model: the screens below read the lists of the `home` route. */
export default class HomeRooms extends DuruRoute<HomeModel> {
  model() {
    return this.modelFor('home') as HomeModel;
  }
}
