import { service } from '@ember/service';
import type RouterService from '@ember/routing/router-service';
import DuruRoute from '../lib/bases/duru-route.ts';
import { BoxSetupWizardSteps } from '../lib/enums/index.ts';
import type BoxReportsService from '../services/box-reports/index.ts';
import type CurrentUserService from '../services/current-user/index.ts';
import type SessionService from '../services/session/index.ts';

interface Model {
  disableSwitchOrganisation: boolean;
}

/**
 * The start screen, for people who haven't signed in. Signed-in users are sent on to another screen, such as the list
 * of rooms.
 */
export default class Index extends DuruRoute<Model> {
  @service declare boxReports: BoxReportsService;
  @service declare currentUser: CurrentUserService;
  @service declare router: RouterService;
  @service declare session: SessionService;

  queryParams = { disable_switch_organisation: { refreshModel: true } };

  model({ disable_switch_organisation }: { disable_switch_organisation?: string }) {
    return { disableSwitchOrganisation: disable_switch_organisation === 'true' };
  }

  redirect() {
    if (!this.session.isAuthenticated) return;
    const { isBoxSetupUser, needsEula, roomToEnter } = this.currentUser;
    if (this.boxReports.waiting.length > 0) {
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
