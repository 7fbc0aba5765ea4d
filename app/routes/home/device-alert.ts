import { action } from '@ember/object';
import type Transition from '@ember/routing/transition';
import { service } from '@ember/service';
import { AuthenticatedRoute } from '../../lib/bases/duru-route.ts';
import type EmergencyService from '../../services/emergency/index.ts';

/**
 * The address of a page that an alert has taken, so that no screen goes on beneath it. It has no screen of its own:
 * the frame of the page shows the alert, and `DeviceAlertsService` moves here and away.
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
