import { registerDestructor } from '@ember/destroyable';
import type RouterService from '@ember/routing/router-service';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import type AppletService from '../applet/index.ts';
import type BusyService from '../busy/index.ts';
import type CacheService from '../cache/index.ts';
import type CloudService from '../cloud/index.ts';
import type CurrentUserService from '../current-user/index.ts';
import type FeaturesService from '../features/index.ts';
import type IntlService from '../intl/index.ts';
import type LogBackupService from '../log-backup/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type PermissionService from '../permission/index.ts';
import type SessionService from '../session/index.ts';
import type SocketService from '../socket/index.ts';
import type StorageService from '../storage/index.ts';
import type StoreService from '../store/index.ts';
import type StreamService from '../stream/index.ts';
import type TabLockService from '../tab-lock/index.ts';
import type { Host, Wrapper } from './host/index.ts';

interface PlatformEvents {
  suspend: [];
  resume: [];
  window_focus: [];
  window_close: [];
  window_show: [];
  fullscreen_change: [];
  orientation_change: [];
  set_config: [];
  /** The user has allowed the browser to connect this page to devices in the local network. */
  local_network_allowed: [];
  /** Tells the content screen to add the videos at these addresses to its queue, and to play them. */
  play_links: [links: string[]];
  /** A link has brought the answer to a sign-in that the user has done in a browser outside the client. */
  sso_login: [payload: object];
  organisation_update: [];
  getWebRTCScreenshot: [(dataUrl: string | null) => void];
}

function endWith(owner: object) {
  const ending = new AbortController();
  registerDestructor(owner, () => ending.abort());
  return ending.signal;
}

/** What the client knows about its device, system and shell. */
export default class PlatformState extends createTypedEvented<PlatformEvents>() {
  @service declare applet: AppletService;
  @service declare busy: BusyService;
  @service declare cache: CacheService;
  @service declare cloud: CloudService;
  @service declare currentUser: CurrentUserService;
  @service declare features: FeaturesService;
  @service declare intl: IntlService;
  @service declare logBackup: LogBackupService;
  @service declare notifications: NotificationsService;
  @service declare permission: PermissionService;
  @service declare router: RouterService;
  @service declare session: SessionService;
  @service declare socket: SocketService;
  @service declare storage: StorageService;
  @service declare store: StoreService;
  @service declare stream: StreamService;
  @service declare tabLock: TabLockService;

  /** The operations that depend on the program around the client's page. */
  declare host: Host;

  @tracked wrapper: Wrapper = 'browser';
  @tracked platform: 'ios' | 'android' | 'windows' | 'mac' | 'linux' | 'chrome' | 'browser' = 'browser';
  @tracked subPlatform?: 'ipad' | 'iphone' | 'phone' | 'tablet';
  @tracked iosType: 'ipad' | 'iphone' | '' = '';
  @tracked iosModel = '';
  /** The desktop application runs without being installed. */
  @tracked isPortable = false;
  @tracked isHttpsContext = false;
  @tracked isPwa = false;
  /**
   * Whether the browser lets this page reach the boxes. The user or the school can refuse. With `prompt`, the browser may
   * just be asking the user.
   */
  @tracked localNetworkAccess: PermissionState = 'granted';
  @tracked isSafari = false;
  @tracked isChrome = false;
  @tracked userAgent = '';
  @tracked osVersion = [0, 0, 0, 0];
  @tracked osVersionFriendly = Promise.resolve('Unknown');
  @tracked hardwareId = Promise.resolve('');
  /** This application isn't made for this device. The user should install another one. */
  @tracked chromeGetNative = false;
  @tracked chromeNativePlatform: 'chrome' | 'mac' | 'windows' | 'linux' = 'chrome';
  /** The system on which a plain browser runs. Is "unknown" in the other shells. */
  @tracked browserNativePlatform: 'android' | 'chrome' | 'ios' | 'mac' | 'windows' | 'unknown' = 'unknown';
  @tracked chromebookArch = '';
  @tracked deviceLocales: string[] = [];
  /** Is true while `authenticateUser` signs a user in. */
  @tracked authenticatingUser = false;
  /** Is true while the window is narrow, on any device. */
  @tracked isNarrow = false;
  @tracked isFullscreen = false;
  @tracked currentOrientation = 'landscape-primary';

  /** This signal is aborted when the service is destroyed. Pass it to `addEventListener`. */
  signal = endWith(this);
  systemInfo: Promise<Record<string, unknown>> = Promise.resolve({});
  /** The desktop application runs, but its window is closed. */
  closed = false;
  /** The command-line arguments of the desktop application. */
  launchArguments: string[] = [];
}
