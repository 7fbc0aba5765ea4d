/** Follows how the client's page is loaded. The user can stop a load, or close the window meanwhile. */
import { setTimeout as wait } from 'node:timers/promises';
import type { Pipe } from './pipe.ts';

/** If the window shows a page other than the client's, the host loads the client again after this time. */
const FOREIGN_MS = 500;

interface Page {
  session: string;
  target: string;
  origin: string;
  /** Makes the browser believe that the user has just clicked in the page. */
  countAsClick: () => Promise<unknown>;
  /** Writes into the host's log. */
  note: (message: string) => void;
}

export function watchLoads(pipe: Pipe, { session, target, origin, countAsClick, note }: Page) {
  /** Whether the page has all of its scripts. Its pictures may still follow. */
  let isLoaded = false;

  const openClient = () => pipe.tell('Page.navigate', { url: `${origin}/` }, session);

  /**
   * Runs after each page load. If the page isn't the client's, loads the client again: the browser's error page, for
   * example, would get no alerts and no links.
   */
  async function welcome() {
    const expression = 'document.querySelector("meta[name^=duru]") !== null';
    const { result } = await pipe.send('Runtime.evaluate', { expression }, session);
    if (result.value) {
      // When the user closes the window, the client's `beforeunload` must be able to keep the page open. Browsers allow
      // that only after the user has pressed something in the page, so the host pretends a press.
      await countAsClick();
      return;
    }
    note('the window shows another page');
    await wait(FOREIGN_MS, undefined, { ref: false });
    openClient();
  }

  pipe.listen(({ method, params, sessionId }) => {
    if (sessionId !== session) return;
    if (method === 'Page.frameNavigated' && params.frame.id === target) isLoaded = false;
    if (method === 'Page.domContentEventFired') isLoaded = true;
    if (method === 'Page.loadEventFired') welcome().catch((error: Error) => console.warn(error.message));
    if (method === 'Inspector.targetCrashed') {
      note('the page has crashed');
      openClient();
    }
    // Escape or the window's close button has stopped the load, and half a page is no client. If the user is closing the
    // window, the page runs this script only after that.
    if (method === 'Page.frameStoppedLoading' && params.frameId === target && !isLoaded)
      pipe.tell('Runtime.evaluate', { expression: 'location.reload()' }, session);
  });
}
