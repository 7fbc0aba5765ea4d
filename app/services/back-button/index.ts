import type Owner from '@ember/owner';
import type RouterService from '@ember/routing/router-service';
import type Transition from '@ember/routing/transition';
import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';

type Callback = () => unknown;

/**
 * Handles the back buttons of phones and browsers. A phone's back button calls only the callback that was added last. A
 * browser's back button closes the newest dialog; without a dialog, it leads to the last address as usual.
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
    // The browser's back button changes the address at once. If a screen then stops the transition, to ask the user a
    // question or to keep an alert visible, put back the address of this screen.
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

  /**
   * Puts the current screen's address back. The browser's back button changes it before the client can stop this, and
   * the next press would leave the screen without a question.
   */
  private restoreAddress() {
    const { currentURL, location } = this.router;
    if (currentURL && typeof location !== 'string') location.setURL(currentURL);
  }
}
