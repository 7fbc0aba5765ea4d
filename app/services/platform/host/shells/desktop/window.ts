import type { DesktopApi, Display } from '../../../../../../shells/desktop/api.ts';
import { ToolbarPosition } from '../../../../../lib/enums/index.ts';
import { sleep } from '../../../../../lib/util/sleep.ts';
import type PlatformService from '../../../index.ts';
import { pageWindow } from '../../browser/window.ts';
import type { NativeModules } from '../../../modules.ts';
import type { ToolbarShape, WindowOperations } from '../../index.ts';
import { dragWindow } from './drag.ts';
import { cornerDisplay, displayOf } from './places.ts';

const NORMAL = { width: 960, height: 600 };
const SHRUNK = { width: 480, height: 270 };
/**
 * During a live announcement, the client's window can shrink into a corner of its display. This is the distance that it
 * keeps from the edges of the display.
 */
const MARGIN = 50;
/** The system gets this time to end full screen, and again to move the window to another display. */
const MOVING_MS = 1000;

const FULLSCREEN = matchMedia('(display-mode: fullscreen)');

/** Shows the browser's menu only in text fields, for cut, copy and paste. Elsewhere it has items such as "Back". */
function keepMenuForTexts(event: Event) {
  const isText = event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]');
  if (!isText) event.preventDefault();
}

export function createWindow(shell: DesktopApi, platform: PlatformService, modules: NativeModules): WindowOperations {
  const { window: host } = shell;
  /** The window's normal size, which it gets back after it was a small toolbar or a small view in the corner. */
  let normal = NORMAL;
  /** The size of what the browser draws around the page, such as a title bar. Is null until it is measured. */
  let frame: { width: number; height: number } | null = null;
  /**
   * Resolves when the latest change of the window has ended. A change can have several steps, so the next change waits
   * for this.
   */
  let last: Promise<unknown> = Promise.resolve();

  function change(steps: () => Promise<unknown>) {
    last = last.then(steps).catch((error: unknown) => platform.logger.warn('the window did not change', { error }));
    return last;
  }

  async function restore() {
    await host.restore();
    const bounds = await host.state();
    return { bounds, display: displayOf(bounds, await shell.displays.list()) };
  }

  /**
   * Measures what the browser draws around the page. Call this before a change of the window's size: after a change,
   * the page still has its old size for a moment.
   */
  async function measureFrame() {
    const { state, ...bounds } = await host.state();
    if (frame || state === 'fullscreen' || state === 'minimized') return;
    const { scale = devicePixelRatio } = displayOf(bounds, await shell.displays.list()) ?? {};
    // The zoom that the user has set. `devicePixelRatio` is this zoom times the scale of the display.
    const zoom = devicePixelRatio / scale;
    frame = { width: Math.round(outerWidth - innerWidth * zoom), height: Math.round(outerHeight - innerHeight * zoom) };
  }

  /** Returns the size that the window needs for a page of this size. */
  const around = ({ width, height }: { width: number; height: number }) => ({
    width: Math.floor(width) + (frame?.width ?? 0),
    height: Math.floor(height) + (frame?.height ?? 0),
  });

  /**
   * Returns where the top left corner of a window of this size must be, to put the window at this position of the
   * display.
   */
  function cornerOn(display: Display, position: ToolbarPosition, size: { width: number; height: number }) {
    const { x, y } = platform.getToolbarCoords(
      position,
      size.width,
      size.height,
      display.width,
      display.height,
      display.left,
      display.top,
    );
    return { left: x, top: y };
  }

  /** Gives the window its normal size again, in the middle of its display. */
  async function returnToNormal() {
    const { display } = await restore();
    if (display) await host.place({ ...normal, ...cornerOn(display, ToolbarPosition.CENTER_CENTER, normal) });
  }

  async function toolbar({ width, height, resizeOnly, position }: ToolbarShape) {
    if (!resizeOnly) await measureFrame();
    const { state } = await host.state();
    const { bounds, display } = await restore();
    // Don't take the size of a window that has just left full screen: it may still be as large as the screen.
    if (!resizeOnly && state !== 'fullscreen') normal = { width: bounds.width, height: bounds.height };
    await host.frameless(true);
    const size = around({ width, height });
    const corner = !resizeOnly && position && display && cornerOn(display, position, size);
    await host.place({ ...size, ...corner });
    await host.keepOnTop(true);
  }

  /**
   * Moves the client's window to another display if it is on the second display, which only the room sees. Otherwise,
   * a frozen picture of that display would show the window.
   */
  async function leaveSharedDisplay() {
    if (!(await platform.stream.appIsOnVirtualDisplay())) return false;
    await change(async () => {
      const bounds = await host.state();
      if (bounds.state === 'fullscreen') {
        await host.fullscreen(false);
        await sleep(MOVING_MS);
      }
      const displays = await shell.displays.list();
      const here = cornerDisplay(displays);
      const target = displays.findLast(({ id }) => id !== here?.id) ?? displays.find(({ primary }) => primary);
      if (!target) return;
      const { left, top, width, height } = target;
      const isToolbar = platform.router.currentRouteName === 'home.rooms.room.stream-toolbar';
      if (isToolbar) await host.place(cornerOn(target, ToolbarPosition.TOP_CENTER, bounds));
      else await host.place(platform.platform === 'windows' ? { left, top, width, height } : { left, top });
      await sleep(MOVING_MS);
    });
    return true;
  }

  /** Brings the window to the front with a native module. Only Windows needs this. */
  async function comeForward() {
    const util = await modules.use('util').catch(() => null);
    const handle = util && (await host.handle());
    if (handle) await util.forceFocus(handle);
  }
  const stopFollowing = shell.on('window.shown', () => {
    if (shell.info.system !== 'windows') return;
    comeForward().catch((error: unknown) => platform.logger.warn('the window may be behind others', { error }));
  });

  const { signal } = platform;
  signal.addEventListener('abort', stopFollowing);
  FULLSCREEN.addEventListener('change', platform.fullscreenChanged, { signal });
  document.addEventListener('contextmenu', keepMenuForTexts, { signal });

  return {
    ...pageWindow,
    show: () => void change(host.show),
    hide: () => void change(host.hide),
    minimize: () => {
      platform.logger.info('minimising electron window');
      void change(host.minimise);
    },
    unminimize: () => {
      platform.logger.info('unminimising electron window');
      void change(host.show);
    },
    setAlwaysOnTop: (on) => void change(() => host.keepOnTop(on)),
    drag: () => dragWindow((place) => change(() => host.move(place))),
    shrink: () =>
      void change(async () => {
        await measureFrame();
        const { bounds, display } = await restore();
        normal = { width: bounds.width, height: bounds.height };
        const { left = 0, top = 0, width = 0 } = display ?? {};
        const size = around(SHRUNK);
        await host.place({ ...size, left: left + width - size.width - MARGIN, top: top + MARGIN });
      }),
    unshrink: () => void change(returnToNormal),
    resizeToolbar: (shape) => void change(() => toolbar(shape)),
    unToolbar: () =>
      void change(async () => {
        await host.keepOnTop(false);
        await host.frameless(false);
        const { state } = await host.state();
        await returnToNormal();
        // The whiteboard may have entered full screen while the window was still a toolbar. `returnToNormal` has just
        // ended that, so enter full screen again.
        if (state === 'fullscreen') await host.fullscreen(true);
      }),
    isFullscreen: () => FULLSCREEN.matches,
    setFullscreen: async (on) => void (await change(() => host.fullscreen(on))),
    getHandle: host.handle,
    getDisplayId: async () => {
      const display = cornerDisplay(await shell.displays.list().catch(() => []));
      return display ? Number(display.id) : null;
    },
    leaveSharedDisplay,
  };
}
