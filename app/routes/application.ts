import { action } from '@ember/object';
import Route from '@ember/routing/route';
import type RouterService from '@ember/routing/router-service';
import type Transition from '@ember/routing/transition';
import { schedule } from '@ember/runloop';
import { service } from '@ember/service';
import Logger from '../lib/logger/index.ts';
import type IntlService from '../services/intl/index.ts';
import type PlatformService from '../services/platform/index.ts';
import type ServiceWorkerService from '../services/service-worker/index.ts';
import type SessionService from '../services/session/index.ts';
import type StorageService from '../services/storage/index.ts';

/** Brings the client up, in a fixed order, before any screen is shown. */
export default class Application extends Route {
  @service declare intl: IntlService;
  @service declare platform: PlatformService;
  @service declare router: RouterService;
  @service declare serviceWorker: ServiceWorkerService;
  @service declare session: SessionService;
  @service declare storage: StorageService;

  logger = Logger.create(this);
  /** Only the start shows a splash; later a slow screen leaves the old one in its place. */
  showLoading = true;

  #start?: Promise<void>;

  /** The router asks again for a move that begins meanwhile, and at each refresh. */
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
    this.router.on('routeDidChange', this.logRouteChange);
    await this.session.setup();
    await this.storage.restore();
    this.platform.refreshLocale();
    await this.intl.ready;
    if (this.platform.wrapper === 'browser') this.serviceWorker.listenForEvents();
  }

  /** The router's question whether a splash may stand for a slow screen. */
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
    // A change of language mustn't wait for the network.
    void this.intl.loadAll();
  }

  /** The framework's production build leaves this line out. */
  logRouteChange = ({ to, isAborted }: Transition) => {
    if (!isAborted) this.logger.info(`moved to ${to?.name}`);
  };
}
