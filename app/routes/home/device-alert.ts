import { action } from '@ember/object';
import type Transition from '@ember/routing/transition';
import { service } from '@ember/service';
import { AuthenticatedRoute } from '../../lib/bases/duru-route.ts';
import type EmergencyService from '../../services/emergency/index.ts';

/**
 * This route is open while an alert covers the page, so that no other screen goes on beneath the alert. It has no
 * screen of its own: the page's frame shows the alert, and `DeviceAlertsService` opens and leaves this route.
 */
export default class DeviceAlert extends AuthenticatedRoute {
  @service declare emergency: EmergencyService;

  @action
  willTransition(transition: Transition) {
    const alert = this.emergency.activeUnacknowledgedDeviceAlert;
    if (!alert) return;
    this.logger.info('blocking navigation away from device alert route while alert is active', {
      alertId: alert.message.id,
      targetRoute: transition.to?.name,
    });
    transition.abort();
  }
}
