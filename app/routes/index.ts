import { service } from '@ember/service';
import type RouterService from '@ember/routing/router-service';
import DuruRoute from '../lib/bases/duru-route.ts';
import { BoxSetupWizardSteps } from '../lib/enums/index.ts';
import type CurrentUserService from '../services/current-user/index.ts';
import { maySetUp } from '../services/current-user/may-set-up.ts';
import type SessionService from '../services/session/index.ts';
import type StorageService from '../services/storage/index.ts';

interface Model {
  disableSwitchOrganisation: boolean;
}

/**
 * The start screen, for people who haven't signed in. Signed-in users are sent on to another screen, such as the list
 * of rooms.
 */
export default class Index extends DuruRoute<Model> {
  @service declare currentUser: CurrentUserService;
  @service declare router: RouterService;
  @service declare session: SessionService;
  @service declare storage: StorageService;

  queryParams = { disable_switch_organisation: { refreshModel: true } };

  model({ disable_switch_organisation }: { disable_switch_organisation?: string }) {
    return { disableSwitchOrganisation: disable_switch_organisation === 'true' };
  }

  redirect() {
    if (!this.session.isAuthenticated) return;
    const { isBoxSetupUser, needsEula, roomToEnter } = this.currentUser;
    if (this.storage.read('cached_box_setup') && maySetUp(this.currentUser)) {
      this.router.transitionTo('box-setup', BoxSetupWizardSteps.BOX_SETUP_APPLY);
    } else if (isBoxSetupUser) {
      this.router.transitionTo('box-setup', BoxSetupWizardSteps.PROFILE);
    } else if (needsEula) {
      this.router.transitionTo('eula');
    } else if (roomToEnter) {
      this.router.transitionTo('home.rooms.room', roomToEnter);
    } else {
      this.router.transitionTo('home.rooms');
    }
  }
}
