import type RouterService from '@ember/routing/router-service';
import type Transition from '@ember/routing/transition';
import { service } from '@ember/service';
import { AuthenticatedRoute } from '../../../lib/bases/duru-route.ts';
import type HomeModel from '../../../services/cache/home-model.ts';
import type CurrentUserService from '../../../services/current-user/index.ts';

export default class Rooms extends AuthenticatedRoute<HomeModel> {
  @service declare currentUser: CurrentUserService;
  @service declare router: RouterService;

  model() {
    return this.modelFor('home') as HomeModel;
  }

  afterModel(model: HomeModel, transition: Transition) {
    const { defaultRoom, roomToEnter } = this.currentUser;
    if (transition.from?.name.startsWith('home.rooms.')) {
      void model.refreshRooms();
      void model.refreshRoomGroups();
    } else if (defaultRoom && roomToEnter && this.shouldTransitionToDefaultRoom(transition)) {
      this.router.transitionTo('home.rooms.room', defaultRoom.id);
    }
  }

  shouldTransitionToDefaultRoom({ from }: Transition) {
    return from?.name === 'login';
  }
}
