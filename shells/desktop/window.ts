/**
 * Controls the client's window: through the DevTools protocol, and on an X server also through commands such as
 * `wmctrl`.
 */
import { execFile, spawnSync } from 'node:child_process';
import { promisify } from 'node:util';
import { displayOf, keepOn } from '../../app/services/platform/host/shells/desktop/places.ts';
import type { Bounds, Display, HostApi, WindowState } from './api.ts';
import type { Pipe } from './pipe.ts';
import { runProgram } from './programs.ts';
import { scriptedDisplays, system } from './system.ts';

const run = promisify(execFile);

/** The smallest window in which the client's normal screens fit. */
const SMALLEST = { width: 960, height: 600 };

const NO_BORDER = { left: 0, right: 0, top: 0, bottom: 0 };

export function windowOf(
  pipe: Pipe,
  { target, session, pid }: { target: string; session: string; pid: number | undefined },
) {
  const info = async (): Promise<{ windowId: number; bounds: Bounds & { windowState: WindowState['state'] } }> =>
    pipe.send('Browser.getWindowForTarget', { targetId: target });
  const set = async (bounds: object) =>
    pipe.send('Browser.setWindowBounds', { windowId: (await info()).windowId, bounds });

  /**
   * Brings the window into its normal state, because only then can it be moved or fill the screen. This can take
   * several steps, for example from minimised to maximised to normal.
   */
  async function restore() {
    for (let step = 0; step < 3 && (await info()).bounds.windowState !== 'normal'; step++) {
      await set({ windowState: 'normal' });
      await settled();
    }
  }

  // The X server's id of the client's window. It is looked up when the page first loads, because the browser then has
  // no other window.
  let handle: string | undefined;
  pipe.listen(({ method, sessionId }) => {
    if (method === 'Page.loadEventFired' && sessionId === session) handle ??= findHandle();
  });
  function findHandle() {
    if (process.platform !== 'linux' || !process.env.DISPLAY) return undefined;
    const found = spawnSync('xdotool', ['search', '--onlyvisible', '--all', '--pid', String(pid), '--name', '.'], {
      encoding: 'utf8',
    });
    return found.stdout?.split('\n')[0] || undefined; // without xdotool, the window can't be hidden or kept on top
  }

  /**
   * Whether the client's window is kept above all others, and whether it has no frame. Window managers forget both
   * while a window is hidden, so `show` sets them again.
   */
  const shape = { onTop: false, frameless: false };

  let border: ReturnType<typeof readBorder> | undefined;
  /**
   * The border that an X server's window manager adds to the window. On other systems, the window's bounds include it.
   */
  async function readBorder() {
    const text = await run('xprop', ['-id', handle ?? '', '_NET_FRAME_EXTENTS']).catch(() => null);
    const [left = 0, right = 0, top = 0, bottom = 0] = text?.stdout.match(/\d+/g)?.map(Number) ?? [];
    return { left, right, top, bottom };
  }
  /**
   * The width of the window's border. It is read only once: when the client has been a toolbar without a border, window
   * managers take a moment to draw the border again.
   */
  const borderNow = () => (handle && !shape.frameless ? (border ??= readBorder()) : NO_BORDER);

  /**
   * Whether the window could be smaller than `SMALLEST`. At the start it could, because the client may have been a
   * toolbar when it last ended.
   */
  let isSmall = true;

  /** Moves and resizes the window, but keeps it within the free area of its screen. */
  async function place(bounds: Partial<Bounds>) {
    await restore();
    const now = (await info()).bounds;
    const wanted = { ...now, ...bounds };
    isSmall = wanted.width < SMALLEST.width || wanted.height < SMALLEST.height;
    const { left, right, top, bottom } = await borderNow();
    const { screenInfos } = await pipe.send('Emulation.getScreenInfos', {}, session);
    const rooms = screenInfos.map(({ availLeft, availTop, availWidth, availHeight }: any): Bounds => ({
      left: availLeft + left,
      top: availTop + top,
      width: availWidth - left - right,
      height: availHeight - top - bottom,
    }));
    // A window that only changes its size stays on its display, even at the edge to the next display.
    const room = displayOf(bounds.left === undefined ? now : wanted, rooms);
    if (!room) return set(bounds);
    const size = { width: Math.min(wanted.width, room.width), height: Math.min(wanted.height, room.height) };
    await set({ ...size, ...keepOn(room, { ...wanted, ...size }) });
  }

  let windowsHandle = 0;
  /**
   * Where the window was when it was hidden as a toolbar without a frame. Some window managers then move it, to make
   * room for a title bar, so `show` moves it back.
   */
  let corner: Pick<Bounds, 'left' | 'top'> | undefined;

  async function keepOnTop(on: boolean) {
    if (!handle) return false;
    return run('wmctrl', ['-i', '-r', handle, '-b', `${on ? 'add' : 'remove'},above`]).then(
      () => true,
      () => false,
    );
  }
  async function frameless(on: boolean) {
    if (!handle) return false;
    // The third number of the property `_MOTIF_WM_HINTS` tells the window manager whether to draw a title bar and a
    // border.
    const hints = `2, 0, ${on ? 0 : 1}, 0, 0`;
    return run('xprop', ['-id', handle, '-f', '_MOTIF_WM_HINTS', '32c', '-set', '_MOTIF_WM_HINTS', hints]).then(
      () => true,
      () => false,
    );
  }

  const window: HostApi['window'] = {
    async show() {
      if (handle) await run('xdotool', ['windowmap', '--sync', handle]);
      if (shape.frameless) await frameless(true);
      if (shape.onTop) await keepOnTop(true);
      if (corner) await set(corner);
      corner = undefined;
      if ((await info()).bounds.windowState === 'minimized') await set({ windowState: 'normal' });
      await pipe.send('Page.bringToFront', {}, session);
    },
    async hide() {
      if (handle && shape.frameless) {
        const { left, top } = await window.state();
        corner = { left, top };
      }
      if (handle) await run('xdotool', ['windowunmap', '--sync', handle]);
      else await window.minimise();
    },
    minimise: () => set({ windowState: 'minimized' }),
    async fullscreen(on) {
      await restore();
      if (on) await set({ windowState: 'fullscreen' });
    },
    async state() {
      const { windowState: state, ...bounds } = (await info()).bounds;
      return { ...bounds, state };
    },
    restore,
    place,
    move: set,
    keepOnTop(on) {
      shape.onTop = on;
      return keepOnTop(on);
    },
    frameless(on) {
      shape.frameless = on;
      return frameless(on);
    },
    async handle() {
      if (system !== 'windows') return Number(handle ?? 0) || null;
      const order = `(Get-Process -Id ${pid}).MainWindowHandle`;
      windowsHandle ||= Number(await runProgram('powershell', ['-NoProfile', '-Command', order]));
      return windowsHandle || null;
    },
  };
  /**
   * Makes a normal window of a toolbar when the client's page is loaded anew: the window gets its frame back, and
   * becomes large enough. The new page can't know that the page before it had made the window a toolbar.
   */
  async function regain({ width, height } = SMALLEST) {
    if (shape.onTop) await window.keepOnTop(false);
    if (shape.frameless) await window.frameless(false);
    corner = undefined;
    if (!isSmall) return;
    handle ??= findHandle();
    const { state, ...bounds } = await window.state();
    if (state === 'maximized' || state === 'fullscreen') return;
    const isLarge = bounds.width >= width && bounds.height >= height;
    const display = displayOf(bounds, await displaysOf(pipe, session).list());
    const middle = display && {
      left: Math.round(display.left + (display.width - width) / 2),
      top: Math.round(display.top + (display.height - height) / 2),
    };
    await place(isLarge ? {} : { width, height, ...middle });
    if (state === 'minimized') await window.minimise();
  }

  return { window, regain, handle: () => handle };
}

export function displaysOf(pipe: Pipe, session: string): HostApi['displays'] {
  return {
    async list() {
      const scripted = scriptedDisplays();
      if (scripted) return scripted;
      const { screenInfos } = await pipe.send('Emulation.getScreenInfos', {}, session);
      return screenInfos.map(({ id, left, top, width, height, isPrimary, devicePixelRatio }: any): Display => ({
        id,
        left,
        top,
        width,
        height,
        primary: isPrimary,
        scale: devicePixelRatio,
      }));
    },
  };
}

const settled = () => new Promise((resolve) => setTimeout(resolve, 100));
