import Component from '@glimmer/component';
import { action } from '@ember/object';
import { service } from '@ember/service';
import type RouterService from '@ember/routing/router-service';
import type AnnouncementsService from '../../services/announcements/index.ts';
import type AppletService from '../../services/applet/index.ts';
import type BackButtonService from '../../services/back-button/index.ts';
import type BluetoothService from '../../services/bluetooth/index.ts';
import type BusyService from '../../services/busy/index.ts';
import type CacheService from '../../services/cache/index.ts';
import type ClickService from '../../services/click/index.ts';
import type CloudService from '../../services/cloud/index.ts';
import type ConnectedDevicesService from '../../services/connected-devices/index.ts';
import type CryptoService from '../../services/crypto/index.ts';
import type CurrentUserService from '../../services/current-user/index.ts';
import type DeviceAlertsService from '../../services/device-alerts/index.ts';
import type DialogService from '../../services/dialog/index.ts';
import type EmergencyService from '../../services/emergency/index.ts';
import type EndingsService from '../../services/endings/index.ts';
import type ExtensionService from '../../services/extension/index.ts';
import type FeaturesService from '../../services/features/index.ts';
import type HeaderService from '../../services/header/index.ts';
import type InfinityService from '../../services/infinity/index.ts';
import type IntlService from '../../services/intl/index.ts';
import type KeyboardService from '../../services/keyboard/index.ts';
import type LogBackupService from '../../services/log-backup/index.ts';
import type MediaDevicesService from '../../services/media-devices/index.ts';
import type MessagesService from '../../services/messages/index.ts';
import type NetworkService from '../../services/network/index.ts';
import type NotificationsService from '../../services/notifications/index.ts';
import type PermissionService from '../../services/permission/index.ts';
import type PlatformService from '../../services/platform/index.ts';
import type PlayContentService from '../../services/play-content/index.ts';
import type PreviewsService from '../../services/previews/index.ts';
import type ServiceWorkerService from '../../services/service-worker/index.ts';
import type SessionService from '../../services/session/index.ts';
import type ShellService from '../../services/shell/index.ts';
import type SocketService from '../../services/socket/index.ts';
import type StorageService from '../../services/storage/index.ts';
import type StoreService from '../../services/store/index.ts';
import type StreamService from '../../services/stream/index.ts';
import type SyncService from '../../services/sync/index.ts';
import type TabLockService from '../../services/tab-lock/index.ts';
import type TimerService from '../../services/timer/index.ts';
import type UpdateService from '../../services/update/index.ts';
import type UsbService from '../../services/usb/index.ts';
import type VersionCheckService from '../../services/version-check/index.ts';
import Logger from '../logger/index.ts';
import didInsert from './did-insert.ts';
import { styleMapOf } from './style-maps.ts';

/** The base of all component classes. Its fields give access to the services. */
export default class DuruComponent<Signature = unknown> extends Component<Signature> {
  @service declare announcements: AnnouncementsService;
  @service declare applet: AppletService;
  @service declare backButton: BackButtonService;
  @service declare bluetooth: BluetoothService;
  @service declare busy: BusyService;
  @service declare cache: CacheService;
  @service declare click: ClickService;
  @service declare cloud: CloudService;
  @service declare connectedDevices: ConnectedDevicesService;
  @service declare crypto: CryptoService;
  @service declare currentUser: CurrentUserService;
  @service declare deviceAlerts: DeviceAlertsService;
  @service declare dialog: DialogService;
  @service declare emergency: EmergencyService;
  @service declare endings: EndingsService;
  @service declare extension: ExtensionService;
  @service declare features: FeaturesService;
  @service declare header: HeaderService;
  @service declare infinity: InfinityService;
  @service declare intl: IntlService;
  @service declare keyboard: KeyboardService;
  @service declare logBackup: LogBackupService;
  @service declare mediaDevices: MediaDevicesService;
  @service declare messages: MessagesService;
  @service declare network: NetworkService;
  @service declare notifications: NotificationsService;
  @service declare permission: PermissionService;
  @service declare platform: PlatformService;
  @service declare playContent: PlayContentService;
  @service declare previews: PreviewsService;
  @service declare router: RouterService;
  @service declare serviceWorker: ServiceWorkerService;
  @service declare session: SessionService;
  @service declare shell: ShellService;
  @service declare socket: SocketService;
  @service declare storage: StorageService;
  @service declare store: StoreService;
  @service declare stream: StreamService;
  @service declare sync: SyncService;
  @service declare tabLock: TabLockService;
  @service declare timer: TimerService;
  @service declare update: UpdateService;
  @service declare usb: UsbService;
  @service declare versionCheck: VersionCheckService;

  parentComponent = this.constructor;
  didInsert = didInsert;
  logger = Logger.create(this);

  /** Returns the text for a key, in the user's language. */
  t: IntlService['t'] = ((key: never, options: never) => this.intl.t(key, options)) as IntlService['t'];

  /**
   * Turns names from this component's `styles.module.css` into the class names of the page. Names without a style are
   * left out.
   */
  @action
  localClass(...names: (string | null | undefined | false)[]) {
    const map = styleMapOf(this.parentComponent.name);
    return names
      .flatMap((name) => (name ? name.split(' ') : []))
      .flatMap((name) => (Object.hasOwn(map, name) ? map[name] : []))
      .join(' ');
  }

  get rootLocalClass() {
    return this.localClass(this.parentComponent.name.replaceAll('_', '-'));
  }

  /** Keeps an element in a field: `<video {{this.didInsert (fn this.createRef "video")}}>`. */
  @action
  createRef(field: string, element: Element) {
    (this as Record<string, unknown>)[field] = element;
  }
}
