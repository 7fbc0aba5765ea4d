/**
 * Decides whether the browser may leave the client's page. It may when the application ends, or when the client itself
 * loads another page. When the user presses a key for a reload, the client decides. When the user closes the window, the
 * page stays and the window is only hidden, because alerts must still reach the user.
 */
import type { Bridge } from './bridge.ts';
import type { SteeredBrowser } from './browser.ts';
import type { createEnding } from './ending.ts';
import type { Presence } from './presence.ts';
import { info } from './system.ts';

/**
 * The browser's names for its two kinds of reload, and the key with which users ask for each of them. The browser
 * begins a reload only where the host's scripts don't see this key, such as in a PDF. Elsewhere they block the key, and
 * the page reloads itself: a second press could crash the browser while it asks a frame whether it may be left.
 */
const RELOADS = new Map<string, KeyboardEventInit>([
  ['reload', { key: 'F5' }],
  ['reloadBypassingCache', { key: 'R', ctrlKey: true, shiftKey: true }],
]);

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
   * Why the browser loads another page in place of the client's: the client wants it, or the user has pressed this key
   * for a reload. Is `agreed` as soon as the page and its frames have agreed to be left.
   */
  let departure: 'wanted' | 'agreed' | KeyboardEventInit | undefined;
  /** The key about which the client decides now. */
  let pressed: KeyboardEventInit | undefined;
  /** Whether the host itself closes the page, only to hear its refusal. */
  let isFreeing = false;
  /** Whether the window is still being hidden. A window that fills the screen needs a second for that. */
  let isHiding = false;

  /** Whether another page is about to take the place of the client's. */
  const isLeaving = () => isRequested || departure !== undefined;

  /** Lets the client decide about a key for a reload. If it agrees, it loads its page anew by itself. */
  async function pass(key: KeyboardEventInit) {
    pressed = key;
    await bridge.press(key);
    if (pressed === key) pressed = undefined;
  }

  /** Is called for each question of the browser whether it may leave the page. The first case that fits decides. */
  function decide() {
    const answer = (accept: boolean) => pipe.tell('Page.handleJavaScriptDialog', { accept }, session);
    const isByHost = isFreeing;
    isFreeing = false;
    if (typeof departure === 'object') void pass(departure);
    if (departure !== 'wanted') departure = undefined; // a refusal ends the load

    if (ending.isEnding()) return answer(true);
    // The host needs only the refusal (see `freeCloseButton`).
    if (isByHost) return answer(false);
    // A frame, such as a message's form, doesn't keep the client from loading another page.
    if (departure === 'wanted') return answer(true);
    // The client decides about the key. The browser asks once for each frame that wants to be asked, and the frames
    // answer at different times.
    if (pressed) return answer(false);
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
    if (method === 'Target.targetDestroyed' && params.targetId === target) ending.lose({ isByUser: !isFreeing });
    if (sessionId !== session) return;
    if (method === 'Page.javascriptDialogOpening' && params.type === 'beforeunload') decide();
    if ((params.frameId ?? params.frame?.id) !== target) return;
    if (method === 'Page.frameRequestedNavigation') isRequested = true;
    if (method === 'Page.frameStartedNavigating') {
      departure = isRequested ? 'wanted' : (RELOADS.get(params.navigationType) ?? 'wanted');
      isRequested = false;
    }
    // The browser requests the other page only after it has asked whether it may leave this one. If it asks once more,
    // the user closes the window.
    if (method === 'Fetch.requestPaused') departure &&= 'agreed';
    if (method === 'Page.frameNavigated' || method === 'Page.frameStoppedLoading') {
      departure = undefined;
      isRequested = false;
    }
    if (method === 'Page.frameNavigated') pressed = undefined;
  });

  return {
    isLeaving,

    /**
     * Call this after a reload. If the user has closed the window meanwhile, the browser still waits for the answer of
     * the page before, and ignores the close button for good. When the new page refuses to be closed, the browser stops
     * waiting.
     */
    async freeCloseButton() {
      // A page that is just being replaced, such as after a second F5, doesn't refuse. It would really be closed.
      if (!(await bridge.holdReloads()) || isLeaving()) return;
      isFreeing = true;
      pipe.tell('Page.close', {}, session);
    },
  };
}
