/** Follows how the client's page is loaded. The user can stop a load, or close the window meanwhile. */
import type { Pipe } from './pipe.ts';

interface Page {
  session: string;
  target: string;
  /** Whether another page is about to take the place of the page. */
  isLeaving: () => boolean;
}

export function watchLoads(pipe: Pipe, { session, target, isLeaving }: Page) {
  /** Whether the page has all of its scripts. Its pictures may still follow. */
  let isLoaded = false;
  /** Whether there is a page that could answer whether it may be closed. */
  let hasPage = false;
  /** Whether the page has taken the place of such a page. */
  let isReload = false;
  let isFreeing = false;

  pipe.listen(({ method, params, sessionId }) => {
    if (sessionId !== session) return;
    if (method === 'Page.frameNavigated' && params.frame.id === target) {
      isLoaded = false;
      isReload = hasPage;
      hasPage = true;
    }
    if (method === 'Page.domContentEventFired') isLoaded = true;
    if (method === 'Inspector.targetCrashed') hasPage = false;
    // Escape or the window's close button has stopped the load, and half a page is no client. If the user is closing the
    // window, the page runs this script only after that.
    if (method === 'Page.frameStoppedLoading' && params.frameId === target && !isLoaded)
      pipe.tell('Runtime.evaluate', { expression: 'location.reload()' }, session);
  });

  return {
    /**
     * If the user has closed the window during a reload, the browser still waits for the answer of the page before, and
     * ignores the close button for good. When the new page refuses to be closed, the browser stops waiting.
     */
    freeCloseButton() {
      if (!isReload || isLeaving()) return; // a page that another one replaces would be closed
      isFreeing = true;
      pipe.tell('Page.close', {}, session);
    },
    /** Whether the host itself has asked the page to close, and not the user. Is true only once for each time. */
    hasAsked() {
      const hasAsked = isFreeing;
      isFreeing = false;
      return hasAsked;
    },
  };
}
