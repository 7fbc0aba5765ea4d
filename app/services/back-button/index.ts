import type Owner from '@ember/owner';
import type RouterService from '@ember/routing/router-service';
import type Transition from '@ember/routing/transition';
import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';

type Callback = () => unknown;

/**
 * In the phone application, the back button calls the callback that was added last. In a browser, it closes the newest
 * dialog that was added with `addDialog`, or leads back as usual if there is none.
 */
export default class BackButtonService extends DuruService {
  @service declare router: RouterService;

  callbacks: Callback[] = [];
  #dialogs = new Set<Callback>();

  constructor(owner: Owner) {
    super(owner);
    // Only the phone application sends this event.
    document.addEventListener('backButton', this.handleBackButton);
    // Listen before the router does: at a press of the browser's back button, the router would leave the screen beneath
    // an open dialog instead of closing the dialog.
    window.addEventListener('popstate', this.handleBrowserBack);
    // The browser's back button changes the address at once. If the transition is then aborted, put back the address of
    // the current screen.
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

  /**
   * Adds a dialog that covers a screen. Don't use this for a dialog with an address of its own: the browser leaves that
   * address by itself.
   */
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

  /** Puts back the current screen's address, after the browser's back button has changed it. */
  private restoreAddress() {
    const { currentURL, location } = this.router;
    if (currentURL && typeof location !== 'string') location.setURL(currentURL);
  }
}
