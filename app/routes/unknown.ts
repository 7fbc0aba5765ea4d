import type RouterService from '@ember/routing/router-service';
import { service } from '@ember/service';
import DuruRoute from '../lib/bases/duru-route.ts';

/** An old bookmark, or a slip of the pen. The start knows where to go on. */
export default class Unknown extends DuruRoute {
  @service declare router: RouterService;

  beforeModel() {
    this.router.replaceWith('index');
  }
}
