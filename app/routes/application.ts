import { action } from '@ember/object';
import type Owner from '@ember/owner';
import Route from '@ember/routing/route';
import type RouterService from '@ember/routing/router-service';
import type Transition from '@ember/routing/transition';
import { schedule } from '@ember/runloop';
import { service } from '@ember/service';
import { ProfilingModes } from '../lib/enums/index.ts';
import Logger from '../lib/logger/index.ts';
import { FileGone } from '../lib/util/bringPart.ts';
import { awaitFirstScreen, firstScreen, firstScreenRendered } from '../lib/util/firstScreen.ts';
import { atMost } from '../lib/util/inTime.ts';
import { sleep } from '../lib/util/sleep.ts';
import { whenIdle } from '../lib/util/whenIdle.ts';
import { loadScreen, partsAhead } from '../screens.ts';
import type AnalyticsService from '../services/analytics/index.ts';
import type CacheService from '../services/cache/index.ts';
import type CloudService from '../services/cloud/index.ts';
import type CurrentUserService from '../services/current-user/index.ts';
import type DeviceAlertsService from '../services/device-alerts/index.ts';
import type ExtensionService from '../services/extension/index.ts';
import type IntlService from '../services/intl/index.ts';
import type MediaDevicesService from '../services/media-devices/index.ts';
import type PlatformService from '../services/platform/index.ts';
import type ServiceWorkerService from '../services/service-worker/index.ts';
import type SessionService from '../services/session/index.ts';
import type StorageService from '../services/storage/index.ts';
import type TabLockService from '../services/tab-lock/index.ts';
import type VersionRedirectService from '../services/version-redirect/index.ts';

/** The start waits no longer than this for a slow backend. */
const TIMEOUT_MS = 1000;

/** Starts the client before any screen is shown, and reacts when somebody signs in or out. */
export default class Application extends Route {
  @service declare analytics: AnalyticsService;
  @service declare cache: CacheService;
  @service declare cloud: CloudService;
  @service declare currentUser: CurrentUserService;
  @service declare deviceAlerts: DeviceAlertsService;
  @service declare extension: ExtensionService;
  @service declare intl: IntlService;
  @service declare mediaDevices: MediaDevicesService;
  @service declare platform: PlatformService;
  @service declare router: RouterService;
  @service declare serviceWorker: ServiceWorkerService;
  @service declare session: SessionService;
  @service declare storage: StorageService;
  @service declare tabLock: TabLockService;
  @service declare versionRedirect: VersionRedirectService;

  logger = Logger.create(this);
  /**
   * True while the client starts: then a splash covers the page until the first screen is ready. Later, the open screen
   * stays until the next one is ready.
   */
  showLoading = true;

  #start?: Promise<void>;

  #owner: Owner;

  constructor(owner: Owner) {
    super(owner);
    this.#owner = owner;
    this.router.on('routeDidChange', this.logRouteChange);
  }

  /**
   * The router calls this for each move during the start, and at each refresh. Only a start that has failed is
   * repeated.
   */
  async beforeModel() {
    this.#start ??= this.start();
    try {
      await this.#start;
    } catch (error) {
      this.#start = undefined;
      throw error;
    }
  }

  async start() {
    awaitFirstScreen();
    this.session.onAuthenticated = this.sessionAuthenticated;
    this.session.onInvalidated = this.sessionInvalidated;
    this.session.onLeft = () => this.currentUser.forgetPerson({ hasSignedOut: true });
    this.deviceAlerts.listen();
    await Promise.all([this.session.setup(), this.storage.restore()]);
    this.platform.refreshLocale();
    if (!(await this.tabLock.acquire())) await this.waitForTab();
    this.deviceAlerts.resume();
    this.loadRoomsScreen();
    this.versionRedirect.listen();
    void this.setupMixpanel();
    const organisation = atMost(this.currentUser.reloadOrganisation(), TIMEOUT_MS);
    // Thousands of rooms take a moment. Read them while the backend answers.
    this.cache.restoreFromStorage();
    await organisation;
    if (!this.session.read('config')?.profiling_mode && this.platform.hasProfiling) {
      this.platform.setConfig('profiling_mode', ProfilingModes.PM_DISABLED);
    }
    this.platform
      .setDebugLogging()
      .catch((error: unknown) => this.logger.warn('debug logging could not be switched', { error }));
    if (this.platform.isDesktopShell) {
      this.extension
        .open()
        .catch((error: unknown) => this.logger.warn('the browser’s extension can’t connect', { error }));
    }
    if (this.platform.hasServiceWorker) this.serviceWorker.listenForEvents();
    this.mediaDevices.registerDeviceListener();
    await this.intl.ready;
  }

  /** Waits until the tab that shows the client is closed, and takes over its settings and its sign-in. */
  private async waitForTab() {
    const isSameParty = this.currentUser.watchParty();
    // The notice in this tab needs the texts.
    await this.intl.ready;
    await this.tabLock.wait(() => Promise.all([this.session.reload(), this.storage.reload()]));
    this.tabLock.hasOtherParty = !isSameParty();
    this.platform.refreshLocale();
  }

  /** Loads the screen with the list of rooms while the client still starts, so that a signed-in user sees it sooner. */
  private loadRoomsScreen() {
    if (!this.session.isAuthenticated) return;
    const loading = loadScreen(this.#owner, 'home.rooms.index');
    loading?.catch((error: unknown) =>
      this.logger.warn('the screen with the list of rooms could not be loaded', { error }),
    );
  }

  redirect() {
    if (this.platform.chromeGetNative) this.router.transitionTo('get-native');
    else if (!this.session.read('organisation')) this.router.transitionTo('select-org');
  }

  /** The router calls this when a screen loads slowly. The result says whether to show the splash. */
  @action
  loading() {
    return this.showLoading;
  }

  activate() {
    this.showLoading = false;
    schedule('afterRender', this, this.handleAfterRender);
  }

  handleAfterRender() {
    this.platform.hidePhoneSplash();
    document.body.classList.remove('loading');
    firstScreenRendered();
    this.loadAhead().catch((error: unknown) => this.logger.warn('not all parts could be loaded ahead', { error }));
  }

  /** Loads the other screens and languages, and the parts that a lesson needs, before the user needs them. */
  async loadAhead() {
    await firstScreen;
    // Before anything else is loaded, give the browser a moment to ask for the first screen's pictures.
    await sleep(100);
    for await (const load of partsAhead(this.#owner, this.intl)) {
      // Load one part at a time, and only when the browser is idle.
      await new Promise((resolve) => whenIdle(resolve));
      try {
        await load();
      } catch (error) {
        this.logger.warn('a part could not be loaded ahead', { error });
        // The other files of this build are gone, too, and the user would be told of each.
        if (error instanceof FileGone) return;
      }
    }
  }

  async setupMixpanel() {
    const { backend } = this.platform;
    try {
      const response = await this.cloud.getMixpanelToken();
      if (response?.client_token) this.analytics.start(response.client_token, backend);
      else this.logger.warn('failed to fetch mixpanel token', { response });
    } catch (error) {
      this.logger.error('error fetching mixpanel token', { error });
    }
  }

  sessionAuthenticated = () => {
    void this.cloud.sendEvent('login');
    this.session.write('authType', this.session.read('organisation')?.auth_type ?? undefined);
    this.versionRedirect.redirectIfNeeded();
    // The screen "index" leads signed-in users to another screen, but only when it is entered. The library doesn't enter
    // it again if it is open.
    if (this.router.currentRouteName === 'index') this.router.refresh('index');
  };

  sessionInvalidated = () => {
    const { currentUser, router, session } = this;
    const destination = session.read('needsConfirmation') ? 'confirm' : 'index';
    const forgotten = currentUser.forgetPerson({ hasSignedOut: session.read('isLeaving') === true });
    router.transitionTo(session.read('organisation') ? destination : 'select-org');
    return forgotten;
  };

  logRouteChange = ({ to, isAborted }: Transition) => {
    if (!isAborted) this.logger.info(`moved to ${to?.name}`);
  };
}
