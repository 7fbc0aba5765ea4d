import { registerDestructor } from '@ember/destroyable';
import { service } from '@ember/service';
import { cached } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import { oneAtATime } from '../../lib/util/oneAtATime.ts';
import { setIntervalInRunLoop } from '../../lib/util/setIntervalInRunLoop.ts';
import type AppletService from '../applet/index.ts';
import type CacheService from '../cache/index.ts';
import type CloudService from '../cloud/index.ts';
import type { RaisedEmergency } from '../cloud/operations/alerts.ts';
import type CurrentUserService from '../current-user/index.ts';
import type DeviceAlertsService from '../device-alerts/index.ts';
import type IntlService from '../intl/index.ts';
import type NetworkService from '../network/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type PlatformService from '../platform/index.ts';
import type SessionService from '../session/index.ts';
import type SocketService from '../socket/index.ts';
import type StorageService from '../storage/index.ts';
import type StreamService from '../stream/index.ts';
import type SyncService from '../sync/index.ts';
import Deliveries from './deliveries.ts';
import { end, raise } from './orders.ts';
import { concernsRoom } from './places.ts';
import { readEmergencies, readEmergency, readTypes } from './records.ts';
import type { Emergency, EmergencyLocation, EmergencyType } from './records.ts';

const WATCH_EVERY_MS = 30_000;

/** The organisation's emergencies. Lists those that go on, and raises and ends them. */
export default class EmergencyService extends DuruService {
  @service declare applet: AppletService;
  @service declare cache: CacheService;
  @service declare cloud: CloudService;
  @service declare currentUser: CurrentUserService;
  @service declare deviceAlerts: DeviceAlertsService;
  @service declare intl: IntlService;
  @service declare network: NetworkService;
  @service declare notifications: NotificationsService;
  @service declare platform: PlatformService;
  @service declare session: SessionService;
  @service declare socket: SocketService;
  @service declare storage: StorageService;
  @service declare stream: StreamService;
  @service declare sync: SyncService;

  deliveries = new Deliveries(this);
  /** The requests for the list are counted. This is the number of the last one. */
  #lastRequest = 0;
  /** The number of the request whose list the client has taken last. */
  #lastTaken = 0;

  protected created() {
    const refresh = oneAtATime(() => this.refreshEmergencies());
    this.platform.on('window_focus', refresh);
    this.platform.on('local_network_allowed', this.deliveries.repeat);
    this.socket.on('emergency', refresh);
    this.sync.on('sync_active_emergencies', refresh);
    this.sync.on(
      'sync_emergency_types',
      oneAtATime(() => this.refreshEmergencyTypes()),
    );
    const watching = setIntervalInRunLoop(this.watchForEnd, WATCH_EVERY_MS);
    registerDestructor(this, () => window.clearInterval(watching));
  }

  // Emergencies and their types

  /** The backend's list. It may still have emergencies that have ended: see `activeEmergencies`. */
  @cached
  get emergencies(): Emergency[] {
    const { emergencies } = this.session.read('cache') ?? {};
    return readEmergencies(emergencies, this.emergencyTypes, this.storage.deviceAlertsSeen);
  }

  @cached
  get emergencyTypes(): EmergencyType[] {
    return readTypes(this.session.read('cache')?.emergencyTypes);
  }

  /** Is false until the types of emergencies are loaded. Until then, `emergencyTypes` is empty. */
  get knowsTypes() {
    return this.session.read('cache')?.emergencyTypes !== undefined;
  }

  get activeEmergencies() {
    return this.emergencies.filter(({ is_cancelled }) => !is_cancelled);
  }

  private get activeIds() {
    return new Set(this.activeEmergencies.map(({ id }) => id));
  }

  get activeDeviceAlerts() {
    return this.activeEmergencies.filter(({ is_device_alert }) => is_device_alert);
  }

  /** The newest running alert in the backend's list. Is null if the organisation doesn't show alerts on devices. */
  get activeDeviceAlertBackend(): Emergency | null {
    if (!this.currentUser.enableDeviceAlerts) return null;
    const newestFirst = this.activeDeviceAlerts.sort((a, b) => Date.parse(b.created_at) - Date.parse(a.created_at));
    return newestFirst[0] ?? null;
  }

  /** Is true when an emergency concerns the whole organisation. */
  get wholeOrgEmergency() {
    return this.emergencies.some((emergency) => !emergency.room_group_id);
  }

  get wholeOrgAlertAndInRoom() {
    return this.wholeOrgEmergency && this.socket.isConnected;
  }

  /** The emergency that the room's displays show. */
  get boxEmergency(): Emergency | null {
    return this.socket.emergency && readEmergency(this.socket.emergency);
  }

  /** Whether this user has raised the emergency. Only then may they end it. */
  isMine = ({ user_id }: Pick<Emergency, 'user_id'>) =>
    user_id !== null && user_id === String(this.currentUser.user?.id);

  /** Tells whether the user may send texts to the displays of an emergency. */
  get mayWriteMessages() {
    return this.currentUser.isEmergencyAuthorised && this.currentUser.enableEmergencyTextAnnouncements;
  }

  // The alert on this device

  get activeDeviceAlertId() {
    return this.storage.read('active_device_alert_id') ?? null;
  }

  get activeDeviceAlert() {
    return this.storage.getDeviceAlert(this.activeDeviceAlertId ?? '') ?? null;
  }

  /** The alert that this device shows. */
  get activeUnacknowledgedDeviceAlert() {
    const alert = this.activeDeviceAlert;
    return !alert || alert.acknowledged_at || this.deviceAlerts.mayBeOver(alert) ? null : alert;
  }

  /** Whether the client is connected to a room whose lesson must stop because of an emergency. */
  get activeDeviceAlertAtCurrentLocation() {
    const { isConnected, room } = this.socket;
    const { activeDeviceAlert: activeAlert, emergencies } = this;
    const situation = { activeAlert, emergencies, seen: this.storage.deviceAlertsSeen };
    return isConnected && concernsRoom(room?.room_group_id, situation);
  }

  // Loading the lists

  /**
   * Loads the list of emergencies. Resolves with true when it has come. After a failure, the client asks again. With
   * `isWatching`, the client only looks whether an emergency has ended.
   */
  refreshEmergencies = async ({ isWatching = false } = {}) => {
    if (!this.session.isAuthenticated) return false;
    const request = (this.#lastRequest += 1);
    const isSameParty = this.currentUser.watchParty();
    const { seen } = this.deviceAlerts;
    const { retries } = this.network;
    let hasCome = false;
    try {
      const { emergencies } = await this.cloud.getEmergencies();
      if (!isSameParty()) return false;
      hasCome = true;
      // Two lists can come in the wrong order. Ignore the older one.
      if (request > this.#lastTaken) {
        this.#lastTaken = request;
        const wasHere = this.activeDeviceAlertAtCurrentLocation;
        const before = this.activeIds;
        this.cache.setCache('emergencies', emergencies);
        this.deliveries.handleList(before, this.activeIds);
        this.deviceAlerts.handleList(this.activeIds, seen);
        // A client that watches must not end new shares in the room each time.
        if (this.activeDeviceAlertAtCurrentLocation && !(isWatching && wasHere)) this.clearRoom();
      }
    } catch (error) {
      this.logger.warn('failed to reload emergencies', { error });
    }
    retries.report(this.refreshEmergencies, hasCome);
    return hasCome;
  };

  refreshEmergencyTypes = async () => {
    if (!this.currentUser.user) return;
    const isSameParty = this.currentUser.watchParty();
    let hasCome = false;
    try {
      const { emergency_types } = await this.cloud.getEmergencyTypes();
      hasCome = true;
      if (isSameParty()) this.cache.setCache('emergencyTypes', emergency_types);
    } catch (error) {
      this.logger.warn('failed to reload emergency types', { error });
    }
    if (this.isDestroying) return;
    this.network.retries.report(this.refreshEmergencyTypes, hasCome || !this.session.isAuthenticated);
  };

  /** Guests and phones have no link over which the backend would tell them that the alert on their screen has ended. */
  private watchForEnd = () => {
    const coversRoom = this.currentUser.enableDeviceAlerts && this.activeDeviceAlertAtCurrentLocation;
    if (this.sync.connected || !(coversRoom || this.activeUnacknowledgedDeviceAlert)) return;
    void this.refreshEmergencies({ isWatching: true });
  };

  /**
   * Ends this device's share, and asks the box to clear the room's screens and to take the control of them away from
   * students.
   */
  stopRoomStreams() {
    this.stream.stopSharing();
    const { displayList, isConnected } = this.socket;
    const screens = (displayList ?? []).flatMap((display) => display.screens);
    if (!isConnected || screens.length === 0) return;
    const requests = [this.socket.revokeControl(screens), this.socket.displayNoneWithoutRevoking(screens)];
    Promise.all(requests).catch((error: unknown) => {
      this.logger.warn('failed to stop room streams on emergency', { error });
    });
  }

  clearRoom() {
    if (this.applet.currentRunning) {
      this.socket.stopApplet().catch((error: unknown) => this.logger.warn('failed to stop the applet', { error }));
    }
    this.stopRoomStreams();
  }

  // Raising and ending

  /**
   * Tries to end the emergencies in `conflicts`, and then to raise a new one. Resolves with null when the new one
   * wasn't raised, or when nobody can tell.
   */
  trigger(type: EmergencyType, location: EmergencyLocation, conflicts: Pick<Emergency, 'id'>[]) {
    return raise(this, type, location, conflicts);
  }

  /** Ends an emergency. Resolves with false when it goes on, or when nobody can tell. */
  async cancel({ id }: Pick<Emergency, 'id'>, refresh = true) {
    const hasEnded = await end(this, id);
    if (refresh) void this.refreshEmergencies();
    return hasEnded;
  }

  /**
   * Is true while the client still tells boxes about an emergency or its end. If the page closed now, some boxes might
   * not hear of it.
   */
  get isDelivering() {
    return this.deliveries.isRunning;
  }

  /** Takes the texts of an emergency off the displays. The emergency itself goes on. */
  async cancelNotifications({ id }: Pick<Emergency, 'id'>) {
    try {
      await this.cloud.cancelEmergencyNotifications(id);
    } catch (error) {
      this.logger.error('could not cancel the messages of an emergency', { error, id });
      this.notifications.showWarning(this.intl.t('service_emergency.error_emergency_notifications_not_canceled_error'));
    }
    await this.refreshEmergencies();
  }

  /**
   * Tells the boxes of an emergency about its start or end, if it is shown on displays. The client needn't be in their
   * rooms.
   */
  async floodEmergency(emergency: RaisedEmergency, isCancelled: boolean) {
    if (emergency.is_display_alert) await this.deliveries.deliver(emergency, isCancelled);
  }
}
