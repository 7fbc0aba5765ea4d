/** Ends the application, and decides whether it starts again afterwards. */
import { setTimeout as wait } from 'node:timers/promises';
import type { HostApi } from './api.ts';
import type { Bridge } from './bridge.ts';
import type { SteeredBrowser } from './browser.ts';
import type { Presence } from './presence.ts';
import { info } from './system.ts';

/** What is to follow when the browser has ended: nothing, the next start at once, or one after a pause. */
export type Outcome = 'over' | 'restart' | 'crash';

/** When the application quits, the client first has this time for its last work. */
const CLEAN_UP_MS = 10_000;
/** Then the browser writes to the disk what the page has stored in its last seconds. A busy computer needs long. */
const LAST_WRITES_MS = 10_000;

interface Options {
  bridge: Bridge;
  browser: SteeredBrowser;
  /** Writes into the host's log. */
  note: (message: string, ...data: unknown[]) => void;
  presence: Presence;
  window: HostApi['window'];
}

export function createEnding({ bridge, browser, note, presence, window }: Options) {
  const { end: closeBrowser, exited } = browser;
  let ending: Promise<void> | undefined;
  /** Stays `crash` if nobody wanted the browser to end. */
  let outcome: Outcome = 'crash';
  let cleanedUp = () => {};

  async function end(shutdown: boolean) {
    outcome = 'over';
    const done = new Promise<void>((resolve) => (cleanedUp = resolve));
    note('quitting', { shutdown });
    // Hide the window at once, because the client and the browser can need some seconds to end.
    window.hide().catch((error: Error) => console.warn(error.message));
    void bridge.raise('quitting', { shutdown });
    await Promise.race([done, exited, wait(CLEAN_UP_MS, undefined, { ref: false })]);
    await closeBrowser(LAST_WRITES_MS);
  }

  /** Quits the application. The client can end its share first, but has only some seconds for that. */
  const quit = (shutdown = false) => (ending ??= end(shutdown));

  return {
    quit,
    isEnding: () => Boolean(ending),
    restart() {
      void quit();
      outcome = 'restart';
    },
    /** Is called when the client has done its last work. */
    cleanedUp: () => cleanedUp(),

    /**
     * Is called when the user starts the application although it runs already. Shows the window. If the application is
     * just quitting, it starts again afterwards.
     */
    startAgain() {
      if (ending) return void (outcome = 'restart');
      window.show().catch((error: Error) => console.warn(error.message));
      void bridge.raise('launched', null);
    },

    /**
     * Is called when the browser has closed the client's page. If the user closes the window while the page is being
     * loaded, the page can't keep it open. Alerts must still reach the user, so the application starts again, hidden.
     */
    lose() {
      if (ending) return;
      note('the page was closed');
      presence.isHidden = true;
      ending = closeBrowser(LAST_WRITES_MS);
    },

    /** Call this when the browser has ended, with its exit code. */
    outcome(code: number | null): Outcome {
      // At the end of a Windows session, the browser ends by itself without closing the page first.
      return !ending && info.system === 'windows' && code === 0 ? 'over' : outcome;
    },
  };
}
