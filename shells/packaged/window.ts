/** Controls the application's window, which has no title bar. The page can set a smallest and a largest size. */
import { browserWindow } from '../desktop/browser-window.ts';
import { listDisplays } from '../desktop/displays.ts';
import { cornerOn, displayOf } from '../desktop/places.ts';
import type { Device } from '../scripted/host.ts';
import type { Limits, PackagedAppEvents, PackagedAppWishes } from './api.ts';

export const SIZE = { width: 960, height: 645 };

export function createWindow({ pipe, pid, raise, session, target }: Device<PackagedAppEvents>) {
  const own = browserWindow(pipe, { target, session, pid });
  const limits: Limits = { smallest: SIZE, largest: null };
  let shown = 'normal';

  const within = (side: 'width' | 'height', size: number) =>
    Math.max(Math.min(size, limits.largest?.[side] ?? Infinity), limits.smallest?.[side] ?? 0);

  /**
   * Tells the page if the window's state has changed. The browser itself tells only that the page's size has changed.
   */
  async function report() {
    const { state } = await own.state();
    if (state === shown) return;
    shown = state;
    await raise('window.changed', state);
  }

  /**
   * Gives the window its normal limits and at least its normal size when the client's page is loaded anew, because the
   * page before it may have shrunk the window to a toolbar.
   */
  async function begin() {
    Object.assign(limits, { smallest: SIZE, largest: null });
    own.findHandle();
    await own.keepOnTop(false);
    const { state, ...bounds } = await own.state();
    if (state !== 'normal' || (bounds.width >= SIZE.width && bounds.height >= SIZE.height)) return;
    const display = displayOf(bounds, await listDisplays(pipe, session));
    await own.place({ ...SIZE, ...(display && cornerOn(display, { is: 'client' }, SIZE)) });
  }

  pipe.listen(({ method, params, sessionId }) => {
    if (sessionId !== session) return;
    if (method === 'Page.frameNavigated' && params.frame.id === target) begin().catch(() => {}); // the window is gone
    if (method === 'Page.loadEventFired') void own.frameless(true);
    if (method === 'Page.frameResized') report().catch(() => {}); // the window is gone
  });

  const window: PackagedAppWishes['window'] = {
    show: async () => void (await own.show()),
    hide: own.hide,
    minimise: own.minimise,
    restore: own.restore,
    fullscreen: own.fullscreen,
    state: own.state,
    place({ width, height, ...corner }) {
      return own.place({
        ...corner,
        ...(width !== undefined && { width: within('width', width) }),
        ...(height !== undefined && { height: within('height', height) }),
      });
    },
    maximise: own.maximise,
    async limit(changes) {
      Object.assign(limits, changes);
      const { width, height, state } = await own.state();
      if (state === 'normal') await window.place({ width, height });
    },
    async keepOnTop(on) {
      await own.keepOnTop(on);
    },
    // Answer the page before the browser has closed, because the page is gone then.
    close: () => Promise.resolve(pipe.tell('Browser.close')),
  };
  return window;
}
