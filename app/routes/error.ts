import { service } from '@ember/service';
import DuruRoute from '../lib/bases/duru-route.ts';
import type NotificationsService from '../services/notifications/index.ts';

/** Where a move ends that failed: a word about it, and a way back. */
export default class Error extends DuruRoute {
  @service declare notifications: NotificationsService;

  setupController() {
    this.notifications.showWarning(this.intl.t('routes_error.error_notification'));
  }
}
