/**
 * Moves a browser's window: through the DevTools protocol, and on an X server also through commands such as `wmctrl`.
 * What the window is for, and where it belongs, is decided in `window.ts`.
 */
import { execFile, spawn, spawnSync } from 'node:child_process';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import type { Bounds, Place, WindowState } from './api.ts';
import { displayOf, fitInto } from './places.ts';
import type { Pipe } from './pipe.ts';

const run = promisify(execFile);
/** A command that hangs must not keep the window from its next change. */
const TIMEOUT_MS = 5000;
/** A window manager that hasn't changed the window by then won't do it any more. */
const SETTLING_MS = 1000;

export interface PageIds {
  target: string;
  session: string;
  /** The browser's process. */
  pid: number | undefined;
}

export function browserWindow(pipe: Pipe, { target, session, pid }: PageIds) {
  const info = async (): Promise<{ windowId: number; bounds: Bounds & { windowState: WindowState['state'] } }> =>
    pipe.send('Browser.getWindowForTarget', { targetId: target });
  const set = async (bounds: Partial<Bounds> | { windowState: WindowState['state'] }) =>
    pipe.send('Browser.setWindowBounds', { windowId: (await info()).windowId, bounds });

  // The X server's id of the window. It is looked up when the page first loads, because the browser then has no other
  // window.
  let handle: string | undefined;
  pipe.listen(({ method, sessionId }) => {
    if (method === 'Page.loadEventFired' && sessionId === session) findHandle();
  });
  function findHandle() {
    if (handle || process.platform !== 'linux' || !process.env.DISPLAY) return;
    const found = spawnSync('xdotool', ['search', '--onlyvisible', '--all', '--pid', String(pid), '--name', '.'], {
      encoding: 'utf8',
    });
    handle = found.stdout?.split('\n')[0] || undefined; // without xdotool, the window can't be hidden or kept on top
    if (handle) followBorder(handle);
  }

  /** Runs a command that changes the window on an X server. Resolves with false if that isn't possible. */
  const command = async (program: string, ...args: string[]) =>
    run(program, args, { timeout: TIMEOUT_MS }).then(
      () => true,
      () => false,
    );

  /**
   * The border that an X server's window manager adds to the window. On other systems, the window's bounds include it.
   * Window managers draw it some time after the window, and take it away while the window is hidden or fills the
   * screen, so the widest border counts.
   */
  const border = { left: 0, right: 0, top: 0, bottom: 0 };
  let borderFound = () => {};
  function followBorder(id: string) {
    // The command ends with the window.
    const { stdout } = spawn('xprop', ['-spy', '-id', id, '_NET_FRAME_EXTENTS'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    }).on('error', () => {});
    createInterface(stdout).on('line', (line) => {
      const [left = 0, right = 0, top = 0, bottom = 0] = line.match(/\d+/g)?.map(Number) ?? [];
      if (left <= border.left && right <= border.right && top <= border.top && bottom <= border.bottom) return;
      Object.assign(border, { left, right, top, bottom });
      borderFound();
    });
  }

  /** Window managers forget this while a window is hidden, so `show` sets it again. */
  const look = { onTop: false, frameless: false };
  const setOnTop = () =>
    handle ? command('wmctrl', '-i', '-r', handle, '-b', `${look.onTop ? 'add' : 'remove'},above`) : false;
  /** Removes the title bar and the border, or shows them again. */
  function setFrame() {
    if (!handle) return false;
    // The third number of the property `_MOTIF_WM_HINTS` tells the window manager whether to draw a title bar and a
    // border.
    const hints = `2, 0, ${look.frameless ? 0 : 1}, 0, 0`;
    return command('xprop', '-id', handle, '-f', '_MOTIF_WM_HINTS', '32c', '-set', '_MOTIF_WM_HINTS', hints);
  }

  /**
   * What a hidden window gets when it is shown again. Window managers forget its state, and move a toolbar to make room
   * for a title bar.
   */
  let hidden: (Bounds & { fillsScreen: boolean; isMaximised: boolean }) | undefined;

  /** Changes the window's state, and waits until the window manager has done it. */
  async function enter(state: WindowState['state']) {
    const before = (await info()).bounds;
    await set({ windowState: state });
    for (const end = Date.now() + SETTLING_MS; Date.now() < end; await wait(20)) {
      const { width, height, windowState } = (await info()).bounds;
      // The size can follow later than the state. A minimised window keeps its size.
      const isResized = width !== before.width || height !== before.height;
      const keepsSize = [before.windowState, windowState].includes('minimized');
      if (windowState !== before.windowState && (isResized || keepsSize)) return;
    }
  }

  /** Brings the window into its normal state, because only then can it be moved. */
  async function restore() {
    if (hidden) Object.assign(hidden, { fillsScreen: false, isMaximised: false });
    // This can take several steps, for example from minimised to maximised to normal.
    for (let step = 0; step < 3 && (await info()).bounds.windowState !== 'normal'; step++) await enter('normal');
  }

  const window = {
    /** Is called when the window manager has drawn a wider border than before. The window may then be too large. */
    onBorder: (handler: () => void) => void (borderFound = handler),
    async state(): Promise<WindowState> {
      if (hidden) {
        const { fillsScreen, isMaximised, ...bounds } = hidden;
        return { ...bounds, state: fillsScreen ? 'fullscreen' : isMaximised ? 'maximized' : 'normal' };
      }
      const { windowState: state, ...bounds } = (await info()).bounds;
      return { ...bounds, state };
    },
    /** Resolves with whether the window has also got its place again. */
    async show() {
      const before = hidden;
      hidden = undefined;
      const { windowState, ...place } = (await info()).bounds;
      const isMinimised = windowState === 'minimized';
      if (handle) await command('xdotool', 'windowmap', '--sync', handle);
      if (look.frameless) await setFrame();
      if (look.onTop) await setOnTop();
      if (before) {
        const { fillsScreen, isMaximised, ...bounds } = before;
        await window.place(bounds);
        if (isMaximised) await enter('maximized');
        if (fillsScreen) await enter('fullscreen');
      } else if (isMinimised) {
        await set({ windowState: 'normal' });
        // Some window managers move the window step by step, so where it is now doesn't say where it belongs.
        if ((await info()).bounds.windowState === 'normal') await window.place(place);
      }
      await pipe.send('Page.bringToFront', {}, session);
      return Boolean(before) || isMinimised;
    },
    async hide() {
      findHandle();
      if (!handle) return window.minimise();
      if (hidden) return;
      const fillsScreen = (await window.state()).state === 'fullscreen';
      // A hidden window can't leave full screen, and the browser would go on believing that it fills the screen.
      if (fillsScreen) await enter('normal');
      const before = await window.state();
      await command('xdotool', 'windowunmap', '--sync', handle);
      await restore();
      const { left, top, width, height } = before.state === 'normal' ? before : (await info()).bounds;
      hidden = { left, top, width, height, fillsScreen, isMaximised: before.state === 'maximized' };
    },
    async minimise() {
      const { state } = await window.state();
      if (hidden || state === 'minimized') return;
      // Browsers refuse to minimise a window that fills the screen.
      if (state === 'fullscreen') await enter('normal');
      await enter('minimized');
    },
    async maximise() {
      await set({ windowState: 'maximized' });
    },
    /** A window that was maximised is maximised again when it no longer fills the screen. */
    async fullscreen(on: boolean) {
      const { state } = await window.state();
      if (on === (state === 'fullscreen')) return;
      if (hidden) return void (hidden.fillsScreen = on);
      if (state === 'minimized') await restore();
      await enter(on ? 'fullscreen' : 'normal');
    },
    restore,
    /** Moves and resizes the window, but keeps it within the free area of its display. */
    async place(bounds: Partial<Bounds>) {
      await restore();
      const now = (await info()).bounds;
      const wanted = { ...now, ...bounds };
      const { left, right, top, bottom } = look.frameless ? { left: 0, right: 0, top: 0, bottom: 0 } : border;
      const { screenInfos } = await pipe.send('Emulation.getScreenInfos', {}, session);
      const rooms = screenInfos.map(({ availLeft, availTop, availWidth, availHeight }: any): Bounds => ({
        left: availLeft + left,
        top: availTop + top,
        width: availWidth - left - right,
        height: availHeight - top - bottom,
      }));
      // A window that only changes its size stays on its display, even at the edge to the next display.
      const room = displayOf(bounds.left === undefined ? now : wanted, rooms);
      if (!room) return void (await set(bounds));
      const fitting = fitInto(room, wanted);
      await set(fitting);
      if (hidden) Object.assign(hidden, fitting);
    },
    move: (place: Place) => set(place),
    /** Keeps the window above all other windows, or no longer. Resolves with false if the system can't do it. */
    async keepOnTop(on: boolean) {
      look.onTop = on;
      return setOnTop();
    },
    /** Removes the title bar and the border, or shows them again. Resolves with false if the system can't do it. */
    async frameless(on: boolean) {
      look.frameless = on;
      return setFrame();
    },
    findHandle,
    handle: () => handle,
  };
  return window;
}
