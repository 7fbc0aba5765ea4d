import DuruRoute from '../lib/bases/duru-route.ts';
import { service } from '@ember/service';
import { sleep } from '../lib/util/sleep.ts';
import type NotificationsService from '../services/notifications/index.ts';
import type PlatformService from '../services/platform/index.ts';

declare global {
  /** Starts the client again as soon as the server has its files. The page's boot script defines this function. */
  function startAgain(): void;
}

/** The pause in ms before the client tries to start again. It is long enough to read the notice. */
const PAUSE_MS = 4000;

/** Shows that the client couldn't start, and tries again by itself. */
export default class ApplicationError extends DuruRoute {
  @service declare notifications: NotificationsService;
  @service declare platform: PlatformService;

  setupController() {
    this.notifications.showWarning(this.intl.t('routes_error.error_notification'), [], { duration: null });
    this.platform.hidePhoneSplash();
    document.body.classList.remove('loading');
    void sleep(PAUSE_MS).then(() => startAgain());
  }
}
