import { registerDestructor } from '@ember/destroyable';
import type RouterService from '@ember/routing/router-service';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import type AppletService from '../applet/index.ts';
import type CloudService from '../cloud/index.ts';
import type CurrentUserService from '../current-user/index.ts';
import type IntlService from '../intl/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type PermissionService from '../permission/index.ts';
import type SessionService from '../session/index.ts';
import type SocketService from '../socket/index.ts';
import type StorageService from '../storage/index.ts';
import type StreamService from '../stream/index.ts';
import type { Host, Wrapper } from './host/index.ts';

export interface PlatformEvents {
  suspend: [];
  resume: [];
  window_focus: [];
  window_close: [];
  window_show: [];
  fullscreen_change: [];
  orientation_change: [];
  set_config: [];
  getWebRTCScreenshot: [(dataUrl: string | null) => void];
}

function endWith(owner: object) {
  const ending = new AbortController();
  registerDestructor(owner, () => ending.abort());
  return ending.signal;
}

/** What the client knows about the device, the system and the shell that it runs in. */
export default class PlatformState extends createTypedEvented<PlatformEvents>() {
  @service declare applet: AppletService;
  @service declare cloud: CloudService;
  @service declare currentUser: CurrentUserService;
  @service declare intl: IntlService;
  @service declare notifications: NotificationsService;
  @service declare permission: PermissionService;
  @service declare router: RouterService;
  @service declare session: SessionService;
  @service declare socket: SocketService;
  @service declare storage: StorageService;
  @service declare stream: StreamService;

  /** What the shell around the page does for it. */
  declare host: Host;

  @tracked wrapper: Wrapper = 'browser';
  @tracked platform: 'ios' | 'android' | 'windows' | 'mac' | 'linux' | 'chrome' | 'browser' = 'browser';
  @tracked subPlatform?: 'ipad' | 'iphone' | 'phone' | 'tablet';
  @tracked iosType: 'ipad' | 'iphone' | '' = '';
  @tracked iosModel = '';
  /** The desktop shell runs without having been installed. */
  @tracked isPortable = false;
  @tracked isHttpsContext = false;
  @tracked isPwa = false;
  @tracked isSafari = false;
  @tracked isChrome = false;
  @tracked userAgent = '';
  @tracked pwaVisitorIsMobile = false;
  @tracked osVersion = [0, 0, 0, 0];
  @tracked osVersionFriendly = Promise.resolve('Unknown');
  @tracked hardwareId = Promise.resolve('');
  /** Another build of the client suits this device better. */
  @tracked chromeGetNative = false;
  @tracked chromeNativePlatform: 'chrome' | 'mac' | 'windows' | 'linux' = 'chrome';
  /** The system below a plain browser page. */
  @tracked browserNativePlatform: 'android' | 'chrome' | 'ios' | 'mac' | 'windows' | 'unknown' = 'unknown';
  @tracked chromebookArch = '';
  @tracked deviceLocales: string[] = [];
  /** The window has the width of a phone, whatever the device. */
  @tracked isNarrow = false;
  @tracked isFullscreen = false;
  @tracked currentOrientation = 'landscape-primary';

  /** Ends every listener of this service with it. */
  signal = endWith(this);
  systemInfo: Promise<Record<string, unknown>> = Promise.resolve({});
  /** The desktop window hides in the tray. */
  closed = false;
}
