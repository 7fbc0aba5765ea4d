import Controller from '@ember/controller';

/**
 * Reads the parameter in the address of the start screen. With "true", the screen has no button to change the
 * organisation.
 */
export default class IndexController extends Controller {
  queryParams = ['disable_switch_organisation'];
  disable_switch_organisation = '';
}
