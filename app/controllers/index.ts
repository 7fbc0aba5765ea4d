import Controller from '@ember/controller';

/** Holds the address's parameters of the start screen. */
export default class IndexController extends Controller {
  queryParams = ['disable_switch_organisation'];
  disable_switch_organisation = '';
}
