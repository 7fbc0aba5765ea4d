import type RouterService from '@ember/routing/router-service';
import type Transition from '@ember/routing/transition';
import { next } from '@ember/runloop';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import type CloudService from '../cloud/index.ts';
import type EmergencyService from '../emergency/index.ts';
import type NetworkService from '../network/index.ts';
import type PlatformService from '../platform/index.ts';
import type SessionService from '../session/index.ts';
import type StorageService from '../storage/index.ts';
import type { EmergencySyncPayload } from '../sync/messages.ts';
import type SyncService from '../sync/index.ts';
import { activeAlert, afterAcknowledgement, afterList, afterPush, comesTooLate, type SeenAlerts } from './seen.ts';
import SystemNotice from './system-notice.ts';

const ALERT_SCREEN = 'home.device-alert';
const ROOM_LIST = 'home.rooms.index';
/** A whole school hears of an alert in the same moment. Over so many seconds it spreads its questions for the list. */
const SPREAD = 5;

const now = () => new Date().toISOString();

/**
 * Emergencies that the backend tells this device of. The newest one has the screen until its user acknowledges it.
 * What pushes and lists mean, in whatever order they come, stands in `seen.ts`.
 */
export default class DeviceAlertsService extends DuruService {
  @service declare cloud: CloudService;
  @service declare emergency: EmergencyService;
  @service declare network: NetworkService;
  @service declare platform: PlatformService;
  @service declare router: RouterService;
  @service declare session: SessionService;
  @service declare storage: StorageService;
  @service declare sync: SyncService;

  /** False from a new alert on, until its user has closed the list of emergencies that opens with it. */
  @tracked userViewedAcknowledge = true;

  #reports = new Set<string>();
  #refreshes = false;
  #notice = new SystemNotice(this.logger, () => this.emergency.activeUnacknowledgedDeviceAlert?.message);

  /** Called at the start, before the sync link can open: the first alert must find somebody. */
  listen() {
    this.sync.on('sync_emergency', this.handlePush);
    this.storage.on('active_device_alert_id', this.showAlert);
    this.platform.alertWindow?.onAcknowledged(this.handleEmergencyAck);
    // What has ended while the link was down isn't told again.
    this.network.on('network_change', (change) => {
      if (change !== 'offline') void this.refreshSoon();
    });
    this.router.on('routeDidChange', ({ isAborted }: Transition) => {
      if (!isAborted) this.followAlert();
    });
  }

  willDestroy() {
    super.willDestroy();
    this.dismissBrowserNotification();
  }

  get seen(): SeenAlerts {
    return this.storage.deviceAlertsSeen;
  }

  /** The tray's icon tells of an alert for as long as it goes on. */
  get activeTrayAlertId() {
    return this.emergency.activeDeviceAlertId;
  }

  /** The page shows the alert above everything else, whatever its screens and dialogs are doing. */
  get takesPage() {
    const { alertWindow, supportsDeviceAlerts } = this.platform;
    const isUnacknowledged = this.emergency.activeUnacknowledgedDeviceAlert !== null;
    return !alertWindow && supportsDeviceAlerts && this.session.isAuthenticated && isUnacknowledged;
  }

  /** An alert that has ended counts as a new one here: the diagnostics simulate the same one again and again. */
  handleDeviceAlertSync = (payload: EmergencySyncPayload) => {
    const { id, is_cancelled } = payload;
    const isKnown = this.seen.has(id) && !comesTooLate(this.seen, payload);
    // Before all else: whatever fails below, the alert is on the screen.
    this.keep(afterPush(this.seen, payload, now()));
    void this.refreshSoon();
    if (is_cancelled) return;
    void this.report(id, 'push');
    if (isKnown || this.emergency.activeDeviceAlertId !== id) return;
    this.userViewedAcknowledge = false;
    this.emergency.stopRoomStreams();
    if (this.platform.alertWindow) next(() => this.router.transitionTo(ROOM_LIST));
  };

  /** After each list of the running emergencies; `whenAsked` is what was known when it was asked for. */
  handleList(running: Set<string>, whenAsked: SeenAlerts) {
    this.keep(afterList(this.seen, running, whenAsked));
  }

  /** The user has confirmed the alert. */
  handleEmergencyAck = () => {
    const id = this.emergency.activeDeviceAlertId;
    if (!id) return;
    this.logger.info('acknowledging emergency', { id });
    this.keep(afterAcknowledgement(this.seen, id, now()));
    void this.report(id, 'user');
  };

  showBrowserNotification() {
    return this.#notice.show();
  }

  dismissBrowserNotification() {
    this.#notice.dismiss();
  }

  private handlePush = (payload: EmergencySyncPayload) => {
    // The list tells whether it goes on after all.
    if (comesTooLate(this.seen, payload)) void this.refreshSoon();
    else this.handleDeviceAlertSync(payload);
  };

  private keep(seen: SeenAlerts) {
    const before = this.emergency.activeDeviceAlertId;
    const active = activeAlert(seen, before)?.message.id ?? null;
    void this.storage.setMap('device_alerts', new Map(seen));
    if (active === before) return this.showAlert();
    this.userViewedAcknowledge = true;
    // Its event shows the alert.
    void this.storage.write('active_device_alert_id', active ?? undefined);
  }

  private showAlert = () => {
    const { alertWindow } = this.platform;
    const alert = this.emergency.activeUnacknowledgedDeviceAlert;
    // Showing the alert leaves the room and ends its link. Wait, so that the box is first asked to clear its displays.
    if (!alertWindow) next(this, this.followAlert);
    else if (alert) alertWindow.show(alert.message);
    else alertWindow.hide();
  };

  /**
   * No screen goes on beneath an alert, and none is left at the alert's address without one. The alert itself doesn't
   * wait for this move, which questions on the old screen may stop.
   */
  private followAlert() {
    if (this.isDestroying) return;
    const isThere = this.router.currentRouteName === ALERT_SCREEN;
    if (this.takesPage && !isThere) this.router.transitionTo(ALERT_SCREEN);
    if (!this.takesPage && isThere) this.router.transitionTo(ROOM_LIST);
  }

  /**
   * Tells the backend how far the alert has come here. It pushes an alert again when it has missed that, maybe a
   * thousand times. What the user's own press has begun may pause for minutes by then, so it counts apart.
   */
  private async report(id: string, cause: 'push' | 'user') {
    const alert = this.seen.get(id);
    const key = `${cause} ${id}`;
    if (!alert || this.#reports.has(key)) return;
    this.#reports.add(key);
    try {
      if (alert.acknowledged_at) await this.cloud.acknowledgeEmergency(id, alert.acknowledged_at);
      else await this.cloud.receivedEmergency(id, alert.received_at);
    } catch (error) {
      this.logger.warn('the backend does not know how far an alert has come', { error, id });
    }
    this.#reports.delete(key);
  }

  private async refreshSoon() {
    if (this.#refreshes) return;
    this.#refreshes = true;
    await this.cloud.jitter(SPREAD, () => {
      this.#refreshes = false;
      return this.emergency.refreshEmergencies();
    });
  }
}
