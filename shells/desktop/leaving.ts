/**
 * Decides whether the browser may leave the client's page. It may when the application ends, when the client itself loads
 * another page, and when the user presses Control-Shift-R. When the user closes the window, the page stays and the window
 * is only hidden, because alerts must still reach the user.
 */
import type { Bridge } from './bridge.ts';
import type { SteeredBrowser } from './browser.ts';
import type { createEnding } from './ending.ts';
import type { Presence } from './presence.ts';
import { info } from './system.ts';

interface Options {
  bridge: Bridge;
  browser: SteeredBrowser;
  ending: ReturnType<typeof createEnding>;
  /** Hides the window until its user opens it again. */
  hideWindow: () => Promise<void>;
  presence: Presence;
}

export function watchLeaving({ bridge, browser, ending, hideWindow, presence }: Options) {
  const { pipe, session, target } = browser;
  /** Whether the client has asked for another page, which the browser hasn't begun to load yet. */
  let isRequested = false;
  /**
   * Whether another page that the browser is about to load may take the place of the client's. The browser's own reload
   * may not. It only begins where the host's scripts don't see its key, such as in a PDF.
   */
  let departure: 'allowed' | 'refused' | undefined;
  /** Whether the window is still being hidden. A window that fills the screen needs a second for that. */
  let isHiding = false;

  /** Is called for each question of the browser whether it may leave the page. The first case that fits decides. */
  function decide() {
    const answer = (accept: boolean) => pipe.tell('Page.handleJavaScriptDialog', { accept }, session);
    // A frame, such as a message's form, doesn't keep the client from loading another page.
    if (ending.isEnding() || departure === 'allowed') return answer(true);
    if (departure === 'refused') {
      departure = undefined; // a refusal ends the load
      return answer(false);
    }
    // In all other cases, the window is being closed. A hidden one has no close button: a Mac asks because it shuts
    // down, and a refusal would hold that up. Until the window is hidden, its user can press the button twice.
    if (info.system === 'mac' && presence.isHidden && !isHiding) return answer(true);
    answer(false);
    isHiding = true;
    hideWindow()
      .catch((error: Error) => console.warn(error.message))
      .finally(() => (isHiding = false));
    void bridge.raise('window.closed', null);
  }

  pipe.listen(({ method, params, sessionId }) => {
    if (method === 'Target.targetDestroyed' && params.targetId === target) ending.lose();
    if (sessionId !== session) return;
    if (method === 'Page.javascriptDialogOpening' && params.type === 'beforeunload') decide();
    if ((params.frameId ?? params.frame?.id) !== target) return;
    if (method === 'Page.frameRequestedNavigation') isRequested = true;
    if (method === 'Page.frameStartedNavigating') {
      departure = isRequested || params.navigationType !== 'reload' ? 'allowed' : 'refused';
      isRequested = false;
    }
    // The browser requests the other page only after it has asked whether it may leave this one. If it asks once more,
    // the user closes the window.
    if (method === 'Fetch.requestPaused') departure = undefined;
    if (method === 'Page.frameNavigated' || method === 'Page.frameStoppedLoading') {
      departure = undefined;
      isRequested = false;
    }
  });
}
