import { service } from '@ember/service';
import DuruRoute from '../lib/bases/duru-route.ts';
import type NotificationsService from '../services/notifications/index.ts';

/** This route opens when the screen that the user wanted can't. It shows a notice and a way back. */
export default class Error extends DuruRoute {
  @service declare notifications: NotificationsService;

  setupController() {
    this.notifications.showWarning(this.intl.t('routes_error.error_notification'));
  }
}
