import type Owner from '@ember/owner';
import type RouterService from '@ember/routing/router-service';
import type Transition from '@ember/routing/transition';
import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';

type Callback = () => unknown;

/**
 * The back button of a phone, and the browser's. A press on a phone's calls only the callback that was added last. The
 * browser's closes the newest dialog; without one it leads to the last address, as everywhere.
 */
export default class BackButtonService extends DuruService {
  @service declare router: RouterService;

  callbacks: Callback[] = [];
  #dialogs = new Set<Callback>();

  constructor(owner: Owner) {
    super(owner);
    // Only the phone shell raises this event.
    document.addEventListener('backButton', this.handleBackButton);
    // The router listens later, and would leave the page beneath the dialog.
    window.addEventListener('popstate', this.handleBrowserBack);
    // A screen may have stopped the move, to ask its user or to keep an alert in view.
    this.router.on('routeDidChange', ({ isAborted }: Transition) => {
      if (isAborted) this.restoreAddress();
    });
  }

  willDestroy() {
    super.willDestroy();
    document.removeEventListener('backButton', this.handleBackButton);
    window.removeEventListener('popstate', this.handleBrowserBack);
  }

  addCallback(callback: Callback) {
    this.callbacks = [...this.callbacks, callback];
  }

  /** For a dialog that lies over the page. One that is a page of its own has an address that the browser leaves. */
  addDialog(close: Callback) {
    this.addCallback(close);
    this.#dialogs.add(close);
  }

  removeCallback(callback: Callback) {
    this.callbacks = this.callbacks.filter((other) => other !== callback);
    this.#dialogs.delete(callback);
  }

  handleBackButton = () => {
    this.logger.info('native back button pressed');
    this.callbacks.at(-1)?.();
  };

  handleBrowserBack = (event: PopStateEvent) => {
    const close = [...this.#dialogs].at(-1);
    if (!close) return;
    event.stopImmediatePropagation();
    this.restoreAddress();
    close();
  };

  /** The browser's Back changes the address before anybody can stop it. Its next press would leave without a question. */
  private restoreAddress() {
    const { currentURL, location } = this.router;
    if (currentURL && typeof location !== 'string') location.setURL(currentURL);
  }
}
