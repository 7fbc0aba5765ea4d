import { service } from '@ember/service';
import DuruRoute from '../lib/bases/duru-route.ts';
import type NotificationsService from '../services/notifications/index.ts';

/** Shown when a route could not be entered: a notice and a way back. */
export default class Error extends DuruRoute {
  @service declare notifications: NotificationsService;

  setupController() {
    this.notifications.showWarning(this.intl.t('routes_error.error_notification'));
  }
}
