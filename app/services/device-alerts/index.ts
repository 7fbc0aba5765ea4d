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
import {
  activeAlert,
  afterAcknowledgement,
  afterList,
  afterPush,
  comesTooLate,
  type SeenAlerts,
  type SeenDeviceAlert,
} from './seen.ts';
import SystemNotice from './system-notice.ts';

const ALERT_SCREEN = 'home.device-alert';
const ROOM_LIST = 'home.rooms.index';
/** An alert reaches many devices at the same moment, so the clients spread their requests over this time. */
const SPREAD_S = 5;
/** An alert that this device has received within this time probably still goes on. */
const RECENT_MS = 3_600_000;

const now = () => new Date().toISOString();

/**
 * Shows the newest emergency that the backend has reported to this device, until it ends or the user acknowledges it.
 * `seen.ts` decides which emergencies still go on.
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

  /**
   * Is false after a new alert. The dialog with the emergencies then opens by itself as soon as the user is on the
   * screen with the list of rooms.
   */
  @tracked userViewedAcknowledge = true;

  /** The time at which the stored alerts were read. */
  @tracked private resumedAt = Date.now();
  /** The ids of the emergencies that the backend has reported since the start, in a message or in its list. */
  @tracked private confirmed: ReadonlySet<string> = new Set();

  /**
   * The last message about each alert that this device knows or has known. It outlasts a sign-out, because the backend
   * doesn't repeat an alert to a device whose last user has acknowledged it.
   */
  #messages = new Map<string, EmergencySyncPayload>();
  #reports = new Set<string>();
  #refreshes = false;
  #started = Promise.withResolvers<void>();
  #notice = new SystemNotice(this.logger, () => this.emergency.activeUnacknowledgedDeviceAlert?.message);

  /** Begins to listen for alerts. Is called at the start, before the backend can report one. */
  listen() {
    this.sync.on('sync_emergency', this.handlePush);
    this.storage.on('active_device_alert_id', this.showAlert);
    this.platform.host.alertWindow?.onAcknowledged((id) => {
      // Before the stored alerts are read, none could be marked as acknowledged.
      void this.#started.promise.then(() => this.handleEmergencyAck(id));
    });
    // The backend doesn't repeat which alerts have ended while the link was down. Ask for the list.
    this.network.on('network_change', (change) => {
      if (change !== 'offline') void this.refreshSoon();
    });
    this.router.on('routeDidChange', ({ isAborted }: Transition) => {
      if (!isAborted) this.followAlert();
    });
  }

  /**
   * Called when the stored alerts have been read. If the user hasn't acknowledged the last one, shows it and asks the
   * backend whether it still goes on.
   */
  resume() {
    this.resumedAt = Date.now();
    this.remember(this.seen);
    this.#started.resolve();
    const { activeDeviceAlert, activeUnacknowledgedDeviceAlert: shown } = this.emergency;
    if (!activeDeviceAlert || activeDeviceAlert.acknowledged_at || !this.session.isAuthenticated) return;
    if (shown) this.platform.host.alertWindow?.show(shown.message);
    void this.emergency.refreshEmergencies();
  }

  /**
   * After a crash in the middle of an emergency, the alert is back at once. One that was old at the start, perhaps
   * yesterday's, waits until the backend reports it again, because it fills the screen.
   */
  mayBeOver({ message, received_at }: SeenDeviceAlert) {
    return this.resumedAt - Date.parse(received_at) > RECENT_MS && !this.confirmed.has(message.id);
  }

  willDestroy() {
    super.willDestroy();
    this.dismissBrowserNotification();
  }

  get seen(): SeenAlerts {
    return this.storage.deviceAlertsSeen;
  }

  /**
   * The id of the alert that goes on, even if the user has acknowledged it. While there is one, the tray's icon shows
   * an emergency.
   */
  get activeTrayAlertId() {
    return this.emergency.activeDeviceAlertId;
  }

  /** The alert that the page shows above all its screens and dialogs. */
  get alertOnPage() {
    const { host, supportsDeviceAlerts } = this.platform;
    const isShownHere = !host.alertWindow && supportsDeviceAlerts && this.session.isAuthenticated;
    return isShownHere ? this.emergency.activeUnacknowledgedDeviceAlert?.message : undefined;
  }

  get takesPage() {
    return this.alertOnPage !== undefined;
  }

  /**
   * Shows an alert, or notes its end. An alert that has ended before counts as a new one, because the test buttons in
   * the hidden panel simulate the same alert each time.
   */
  handleDeviceAlertSync = (payload: EmergencySyncPayload) => {
    const { id, is_cancelled } = payload;
    const isKnown = this.seen.has(id) && !comesTooLate(this.seen, payload);
    this.confirm([id]);
    // Show the alert first, so that it is on the screen even if one of the next steps fails.
    this.keep(afterPush(this.seen, payload, now()));
    void this.refreshSoon();
    if (is_cancelled) return;
    void this.report(id, 'push');
    if (isKnown || this.emergency.activeDeviceAlertId !== id) return;
    this.userViewedAcknowledge = false;
    this.emergency.stopRoomStreams();
    if (this.platform.host.alertWindow) next(() => this.router.transitionTo(ROOM_LIST));
  };

  /**
   * Called when the backend's list of running emergencies has come. `whenAsked` has the alerts that this device knew
   * when it asked for the list.
   */
  handleList(running: Set<string>, whenAsked: SeenAlerts) {
    this.confirm(running);
    this.keep(afterList(this.seen, running, whenAsked));
    this.showToNextUser(running);
  }

  /** Shows the alerts that go on, and that only the last user of this device has seen. */
  private showToNextUser(running: Set<string>) {
    if (!this.emergency.currentUser.canUseDeviceAlerts) return;
    for (const id of running) {
      const message = this.#messages.get(id);
      if (message && !message.is_cancelled && !this.seen.has(id)) this.handleDeviceAlertSync(message);
    }
  }

  /**
   * Notes that the user has acknowledged the alert with this id, and tells the backend. A newer alert may have taken the
   * screen since the press, and stays there.
   */
  handleEmergencyAck = (id: string) => {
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
    // This message says that an alert goes on, but this device has already heard of the alert's end. Ask for the list
    // of emergencies, which tells whether the alert really goes on.
    if (comesTooLate(this.seen, payload)) void this.refreshSoon();
    else this.handleDeviceAlertSync(payload);
  };

  private confirm(ids: Iterable<string>) {
    this.confirmed = new Set([...this.confirmed, ...ids]);
  }

  private remember(seen: SeenAlerts) {
    for (const [id, { message }] of seen) this.#messages.set(id, message);
  }

  private keep(seen: SeenAlerts) {
    this.remember(seen);
    const before = this.emergency.activeDeviceAlertId;
    const active = activeAlert(seen, before)?.message.id ?? null;
    void this.storage.setMap('device_alerts', new Map(seen));
    if (active === before) return this.showAlert();
    this.userViewedAcknowledge = true;
    // This write raises an event, and `showAlert` runs at that event.
    void this.storage.write('active_device_alert_id', active ?? undefined);
  }

  private showAlert = () => {
    const { alertWindow } = this.platform.host;
    const alert = this.emergency.activeUnacknowledgedDeviceAlert;
    // The alert's route lies outside the room, so opening it closes the connection to the room's box. Wait a moment, so
    // that the box is asked to clear its displays before that.
    if (!alertWindow) next(this, this.followAlert);
    else if (alert) alertWindow.show(alert.message);
    else alertWindow.hide();
  };

  /**
   * Opens the alert's route while the page shows an alert, and leaves it afterwards. The alert itself doesn't wait for
   * this: a question on the old screen may stop the change of route.
   */
  private followAlert() {
    if (this.isDestroying) return;
    const isThere = this.router.currentRouteName === ALERT_SCREEN;
    if (this.takesPage && !isThere) this.router.transitionTo(ALERT_SCREEN);
    if (!this.takesPage && isThere) this.router.transitionTo(ROOM_LIST);
  }

  /**
   * Tells the backend that this device has received an alert, or that the user has acknowledged it. Does nothing while
   * the same report is on its way.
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
    await this.cloud.jitter(SPREAD_S, () => {
      this.#refreshes = false;
      return this.emergency.refreshEmergencies();
    });
  }
}
