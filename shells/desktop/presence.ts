/**
 * Follows whether the user has closed the client's window. A closed window is only hidden, because alerts must still
 * reach the user.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { HostApi } from './api.ts';
import { attempt } from './attempt.ts';
import type { clientWindow } from './window.ts';

/** Where the window can't be hidden, it is minimised. This is how often to check whether the user has restored it. */
const LOOK_EVERY_MS = 500;

/** What outlives the browser, because the application can start another one. */
export interface Presence {
  /** Whether the window is hidden, because the user has closed it or because the application was opened at login. */
  isHidden: boolean;
}

interface Options extends Pick<ReturnType<typeof clientWindow>, 'window' | 'handle'> {
  presence: Presence;
  /** Tells the page that its window is shown. */
  shown: () => Promise<unknown>;
}

export function closableWindow({ handle, presence, shown, window: own }: Options) {
  const window: HostApi['window'] = {
    ...own,
    async show() {
      presence.isHidden = false;
      await own.show();
      await shown();
    },
    isClosed: async () => presence.isHidden,
  };

  async function close() {
    presence.isHidden = true;
    await own.hide();
    // Only on an X server can the window be hidden. Elsewhere it is minimised, and the user can restore it without the
    // host, so check regularly whether that has happened.
    if (!handle()) noticeReturn().catch((error: Error) => console.warn(error.message));
  }

  async function noticeReturn() {
    do await wait(LOOK_EVERY_MS, undefined, { ref: false });
    while ((await own.state()).state === 'minimized');
    if (presence.isHidden) await window.show();
  }

  /** Is false for a window that is hidden. Only where no window can be hidden, it is minimised. */
  const isMinimised = () =>
    own.state().then(
      ({ state }) => state === 'minimized',
      () => false,
    );

  /**
   * Hides the window if the application starts without one. Call this before the window shows anything. When the page can
   * be loaded, call the function that this resolves with: the user may have opened the window in the meantime.
   */
  async function hideAtStart() {
    const startsHidden = presence.isHidden;
    if (startsHidden) await attempt('a hidden window', own.hide);
    const startsMinimised = startsHidden && (await isMinimised());
    return async () => {
      if (startsMinimised && !(await isMinimised())) presence.isHidden = false;
      if (presence.isHidden) await attempt('a hidden window', close);
      else if (startsHidden) await own.show(); // the user has started the application again
    };
  }

  return { window, close, hideAtStart };
}
