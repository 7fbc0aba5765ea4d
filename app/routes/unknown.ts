import type RouterService from '@ember/routing/router-service';
import { service } from '@ember/service';
import DuruRoute from '../lib/bases/duru-route.ts';

/** An address that no route has, from an old bookmark or a typing mistake, leads to the start. */
export default class Unknown extends DuruRoute {
  @service declare router: RouterService;

  beforeModel() {
    this.router.replaceWith('index');
  }
}
