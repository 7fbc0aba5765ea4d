import { next } from '@ember/runloop';
import type Owner from '@ember/owner';
import { service } from '@ember/service';
import { cached } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import { oneAtATime } from '../../lib/util/oneAtATime.ts';
import type AppletService from '../applet/index.ts';
import type CacheService from '../cache/index.ts';
import type CloudService from '../cloud/index.ts';
import type { RaisedEmergency } from '../cloud/operations/alerts.ts';
import type CurrentUserService from '../current-user/index.ts';
import type DeviceAlertsService from '../device-alerts/index.ts';
import type IntlService from '../intl/index.ts';
import type NetworkService from '../network/index.ts';
import Retries from '../network/retries.ts';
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

/** In ms: how long a list may take before another one is asked for. */
const SILENCE = 3000;
/** In ms. With the silence of a backend that hangs, a list is asked for every ten seconds at least. */
const LONGEST_PAUSE = 6000;
/** In s. The link breaks for a whole school in the same moment. */
const SPREAD = 3;

/** The organisation's emergencies: what goes on, and how one is raised and ended. */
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

  /** The lists that were asked for, and the one of them that counts. */
  #questions = 0;
  #answered = 0;

  #deliveries = new Deliveries(this);
  #retries?: Retries;
  /** Devices without a link: they ask less and less often, because nobody may end an emergency for days. */
  #questionsInRoom?: Retries;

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
    this.sync.on('sync_lost', () => this.missesEnd && void this.cloud.jitter(SPREAD, this.reloadList));
    // The list may be as old as the user's last look at the rooms.
    this.socket.on('status_changed', this.followRoom);
  }

  willDestroy() {
    super.willDestroy();
    this.#retries?.destroy();
    this.#questionsInRoom?.destroy();
  }

  private get retries() {
    return (this.#retries ??= new Retries(this.network, LONGEST_PAUSE));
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

  /** Until then, an empty list doesn't mean that there is nothing to raise. */
  get knowsTypes() {
    return this.session.read('cache')?.emergencyTypes !== undefined;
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
    return this.storage.read('active_device_alert_id') ?? null;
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

  /** Resolves to whether the list has come. One that fails or hangs is asked for again. */
  async refreshEmergencies({ isRepeated = false } = {}) {
    if (!this.session.isAuthenticated) return false;
    const question = (this.#questions += 1);
    const { partyKey } = this.currentUser;
    const { seen } = this.deviceAlerts;
    const { raised } = this.#deliveries;
    // Its answer still counts when it comes.
    const silence = window.setTimeout(() => this.followList(false), SILENCE);
    try {
      const { emergencies } = await this.cloud.getEmergencies();
      if (partyKey !== this.currentUser.partyKey) return false;
      // Two lists can come in the wrong order.
      if (question < this.#answered) return true;
      this.#answered = question;
      const wasHere = this.activeDeviceAlertAtCurrentLocation;
      this.cache.setCache('emergencies', emergencies);
      const active = new Set(this.activeEmergencies.map(({ id }) => id));
      for (const id of raised) if (!active.has(id)) this.#deliveries.forget(id);
      this.deviceAlerts.handleList(active, seen);
      // Some alerts leave the room in use for others. Every few seconds, a repeated question would end their shares.
      if (this.activeDeviceAlertAtCurrentLocation && !(isRepeated && wasHere)) this.clearRoom();
      return true;
    } catch (error) {
      this.logger.warn('failed to reload emergencies', { error });
      return question < this.#answered;
    } finally {
      window.clearTimeout(silence);
      this.followList(question <= this.#answered);
    }
  }

  async refreshEmergencyTypes() {
    const { partyKey, user } = this.currentUser;
    if (!user) return;
    let hasCome = false;
    const silence = window.setTimeout(() => this.askAgain(this.reloadTypes, false), SILENCE);
    try {
      const { emergency_types } = await this.cloud.getEmergencyTypes();
      hasCome = true;
      if (partyKey === this.currentUser.partyKey) this.cache.setCache('emergencyTypes', emergency_types);
    } catch (error) {
      this.logger.warn('failed to reload emergency types', { error });
    }
    window.clearTimeout(silence);
    this.askAgain(this.reloadTypes, hasCome);
  }

  private reloadList = () => this.refreshEmergencies({ isRepeated: true });
  private reloadTypes = () => this.refreshEmergencyTypes();

  private followList(hasCome: boolean) {
    this.askAgain(this.reloadList, hasCome && !this.missesEnd);
    this.followRoom();
  }

  private followRoom = () => {
    if (this.isDestroying) return;
    this.#questionsInRoom ??= new Retries(this.network);
    this.#questionsInRoom.report(this.reloadList, !this.session.isAuthenticated || !this.isKeptOut);
  };

  private askAgain(load: () => Promise<unknown>, isDone: boolean) {
    if (!this.isDestroying) this.retries.report(load, isDone || !this.session.isAuthenticated);
  }

  /** Something goes on, and the link is down over which this device would hear of its end. */
  private get missesEnd() {
    const goesOn = this.activeDeviceAlertId !== null || this.emergencies.length > 0;
    return goesOn && this.currentUser.canUseDeviceAlerts && !this.sync.connected;
  }

  /** An alert covers the room or the page, and no link tells of its end: phones, guests and some users never have one. */
  private get isKeptOut() {
    const { canUseDeviceAlerts, enableDeviceAlerts } = this.currentUser;
    const isCovered = enableDeviceAlerts && this.activeDeviceAlertAtCurrentLocation;
    return !canUseDeviceAlerts && (isCovered || this.deviceAlerts.takesPage);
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

  /**
   * Ends what stands in the way first. Resolves as soon as it is known whether the emergency was raised, before the list
   * has it. Nothing comes back when it wasn't, or when nobody can tell; the user knows by then.
   */
  async trigger(type: EmergencyType, location: EmergencyLocation, conflicts: Pick<Emergency, 'id'>[]) {
    await Promise.all(conflicts.map((conflict) => this.cancel(conflict, false)));
    const emergency = await raise(this, type, location);
    if (emergency && type.deliver_to_displays) void this.floodEmergency(emergency, false);
    return emergency;
  }

  /** False when it goes on, or when nobody can tell; the user knows by then. */
  async cancel({ id }: Pick<Emergency, 'id'>, refresh = true) {
    const emergency = await end(this, id);
    if (refresh) void this.refreshEmergencies();
    if (emergency) void this.floodEmergency(emergency, true);
    return emergency !== false;
  }

  /** Displays are still being told. Some would never hear of it if the page went now. */
  get isDelivering() {
    return this.#deliveries.isRunning;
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
    if (emergency.is_display_alert) await this.#deliveries.deliver(emergency, isCancelled);
  }
}
