import { service } from '@ember/service';
import DuruRoute from '../lib/bases/duru-route.ts';
import type NotificationsService from '../services/notifications/index.ts';

/** The screen with a notice and a way back that opens when another screen can't. */
export default class Error extends DuruRoute {
  @service declare notifications: NotificationsService;

  setupController() {
    this.notifications.showWarning(this.intl.t('routes_error.error_notification'));
  }
}
