import { next } from '@ember/runloop';
import type Owner from '@ember/owner';
import { service } from '@ember/service';
import { cached } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import { oneAtATime } from '../../lib/util/oneAtATime.ts';
import type AppletService from '../applet/index.ts';
import type CacheService from '../cache/index.ts';
import type CloudService from '../cloud/index.ts';
import { isRequestFailure } from '../cloud/index.ts';
import type { RaisedEmergency } from '../cloud/operations/alerts.ts';
import type CurrentUserService from '../current-user/index.ts';
import type DeviceAlertsService from '../device-alerts/index.ts';
import type IntlService from '../intl/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type PlatformService from '../platform/index.ts';
import type SessionService from '../session/index.ts';
import type SocketService from '../socket/index.ts';
import type StorageService from '../storage/index.ts';
import type StreamService from '../stream/index.ts';
import type SyncService from '../sync/index.ts';
import { concernsRoom } from './places.ts';
import { readEmergencies, readEmergency, readTypes } from './records.ts';
import type { Emergency, EmergencyLocation, EmergencyType } from './records.ts';
import { refusalOf } from './refusal.ts';

/** The organisation's emergencies: what goes on, and how one is raised and ended. */
export default class EmergencyService extends DuruService {
  @service declare applet: AppletService;
  @service declare cache: CacheService;
  @service declare cloud: CloudService;
  @service declare currentUser: CurrentUserService;
  @service declare deviceAlerts: DeviceAlertsService;
  @service declare intl: IntlService;
  @service declare notifications: NotificationsService;
  @service declare platform: PlatformService;
  @service declare session: SessionService;
  @service declare socket: SocketService;
  @service declare storage: StorageService;
  @service declare stream: StreamService;
  @service declare sync: SyncService;

  /** The lists that were asked for, and the one of them that counts. */
  #questions = 0;
  #answered = 0;

  constructor(owner: Owner) {
    super(owner);
    // The services on the other side may be asking for this one at this moment.
    next(this, this.subscribe);
  }

  private subscribe() {
    if (this.isDestroying) return;
    const refresh = oneAtATime(() => this.refreshEmergencies());
    this.platform.on('window_focus', refresh);
    this.socket.on('emergency', refresh);
    this.sync.on('sync_active_emergencies', refresh);
    this.sync.on(
      'sync_emergency_types',
      oneAtATime(() => this.refreshEmergencyTypes()),
    );
  }

  // What goes on

  @cached
  get emergencies(): Emergency[] {
    const { emergencies } = this.session.read('cache') ?? {};
    return readEmergencies(emergencies, this.emergencyTypes, this.storage.deviceAlertsSeen);
  }

  @cached
  get emergencyTypes(): EmergencyType[] {
    return readTypes(this.session.read('cache')?.emergencyTypes);
  }

  get activeEmergencies() {
    return this.emergencies.filter(({ is_cancelled }) => !is_cancelled);
  }

  get activeDeviceAlerts() {
    return this.activeEmergencies.filter(({ is_device_alert }) => is_device_alert);
  }

  /** The newest alert of the list. */
  get activeDeviceAlertBackend(): Emergency | null {
    if (!this.currentUser.enableDeviceAlerts) return null;
    const newestFirst = this.activeDeviceAlerts.sort((a, b) => Date.parse(b.created_at) - Date.parse(a.created_at));
    return newestFirst[0] ?? null;
  }

  /** One of them is meant for everybody. */
  get wholeOrgEmergency() {
    return this.emergencies.some((emergency) => !emergency.room_group_id);
  }

  get wholeOrgAlertAndInRoom() {
    return this.wholeOrgEmergency && this.socket.isConnected;
  }

  /** What the room's displays show. */
  get boxEmergency(): Emergency | null {
    return this.socket.emergency && readEmergency(this.socket.emergency);
  }

  /** People end only what they raised. */
  isMine = ({ user_id }: Pick<Emergency, 'user_id'>) =>
    user_id !== null && user_id === String(this.currentUser.user?.id);

  /** The user may send texts to the displays of an emergency. */
  get mayWriteMessages() {
    return this.currentUser.isEmergencyAuthorised && this.currentUser.enableEmergencyTextAnnouncements;
  }

  // What this device was told of

  get activeDeviceAlertId() {
    return this.storage.get('active_device_alert_id') ?? null;
  }

  get activeDeviceAlert() {
    return this.storage.getDeviceAlert(this.activeDeviceAlertId ?? '') ?? null;
  }

  get activeUnacknowledgedDeviceAlert() {
    return this.activeDeviceAlert?.acknowledged_at ? null : this.activeDeviceAlert;
  }

  /** Whether an emergency concerns the room that the client is in. */
  get activeDeviceAlertAtCurrentLocation() {
    const { isConnected, room } = this.socket;
    const { activeDeviceAlert: activeAlert, emergencies } = this;
    const situation = { activeAlert, emergencies, seen: this.storage.deviceAlertsSeen };
    return isConnected && concernsRoom(room?.room_group_id, situation);
  }

  // News

  async refreshEmergencies() {
    if (!this.session.isAuthenticated) return;
    const question = (this.#questions += 1);
    const { partyKey } = this.currentUser;
    const { seen } = this.deviceAlerts;
    try {
      const { emergencies } = await this.cloud.getEmergencies();
      // Two lists can come in the wrong order.
      if (question < this.#answered || partyKey !== this.currentUser.partyKey) return;
      this.#answered = question;
      this.cache.setCache('emergencies', emergencies);
      this.deviceAlerts.handleList(new Set(this.activeEmergencies.map(({ id }) => id)), seen);
      if (this.activeDeviceAlertAtCurrentLocation) this.clearRoom();
    } catch (error) {
      this.logger.warn('failed to reload emergencies', { error });
    }
  }

  async refreshEmergencyTypes() {
    const { partyKey, user } = this.currentUser;
    if (!user) return;
    try {
      const { emergency_types } = await this.cloud.getEmergencyTypes();
      if (partyKey === this.currentUser.partyKey) this.cache.setCache('emergencyTypes', emergency_types);
    } catch (error) {
      this.logger.warn('failed to reload emergency types', { error });
    }
  }

  /** An emergency needs the whole room: nothing else is shown, and nobody keeps control. */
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

  /** Ends what stands in the way first. Nothing comes back when the backend has refused; the user knows by then. */
  async trigger(type: EmergencyType, location: EmergencyLocation, conflicts: Pick<Emergency, 'id'>[]) {
    await Promise.all(conflicts.map((conflict) => this.cancel(conflict, false)));
    const room_group_id = location.type === 'location' ? location.id : undefined;
    const room_id = location.type === 'room' ? location.id : undefined;
    this.logger.info('an emergency has been triggered', {
      place: location.type,
      room_group_id,
      room_id,
      type: type.name,
    });
    try {
      const { emergency } = await this.cloud.createEmergency(type.id, room_group_id, room_id);
      if (type.deliver_to_displays) void this.floodEmergency(emergency, false);
      await this.refreshEmergencies();
      return emergency;
    } catch (error) {
      this.logger.error('could not trigger an emergency', { error });
      this.notifications.showWarning(this.explain(error, type));
      // What stood in the way has ended all the same. The new one may have begun, and only the answer was lost.
      void this.refreshEmergencies();
      return null;
    }
  }

  /** False when it goes on; the user knows by then. */
  async cancel({ id }: Pick<Emergency, 'id'>, refresh = true) {
    try {
      const { emergency } = await this.cloud.cancelEmergency(id);
      if (refresh) void this.refreshEmergencies();
      void this.floodEmergency(emergency, true);
      return true;
    } catch (error) {
      this.logger.error('could not cancel an emergency', { error, id });
      const isOffline = isRequestFailure(error) && error.error === 'timeout';
      this.notifications.showWarning(
        isOffline
          ? this.intl.t('service_emergency.offline_emergency_not_canceled_error_notification')
          : this.intl.t('service_emergency.error_emergency_not_canceled_error_notification'),
      );
      return false;
    }
  }

  /** Takes the texts back that were sent to the displays of an emergency. */
  async cancelNotifications({ id }: Pick<Emergency, 'id'>) {
    try {
      await this.cloud.cancelEmergencyNotifications(id);
    } catch (error) {
      this.logger.error('could not cancel the messages of an emergency', { error, id });
      this.notifications.showWarning(this.intl.t('service_emergency.error_emergency_notifications_not_canceled_error'));
    }
    await this.refreshEmergencies();
  }

  /** Brings the alert, or its end, to displays that no client is connected to. */
  async floodEmergency(emergency: RaisedEmergency, isCancelled: boolean) {
    try {
      if (!emergency.is_display_alert) return;
      const { authentication_token, box_list, id } = emergency;
      await this.socket.floodEmergency(id, authentication_token, box_list, isCancelled);
    } catch (error) {
      this.logger.error('could not flood emergencies', { emergency: emergency.id, error, isCancelled });
      this.notifications.showWarning(
        this.intl.t('service_emergency.not_canceled_error_notification_icu', { isCancelled }),
      );
    }
  }

  private explain(error: unknown, type: EmergencyType) {
    const { isOffline, place: room, reason: base } = refusalOf(error);
    if (room) return this.intl.t('service_emergency.location_error_notification_icu', { room });
    if (base) return this.intl.t('service_emergency.place_error_notification_icu', { base });
    if (!isOffline) return this.intl.t('service_emergency.generic_error_notification');
    return this.intl.t('service_emergency.offline_no_emergency_error_notification_icu', { emergencyType: type.name });
  }
}
