import Controller from '@ember/controller';

/** Reads the parameters in the address of the start screen. */
export default class IndexController extends Controller {
  queryParams = ['disable_switch_organisation'];
  disable_switch_organisation = '';
}
