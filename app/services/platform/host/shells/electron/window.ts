import type { Bounds, DesktopFace, Display } from '../../../../../../shells/desktop/face.ts';
import type PlatformService from '../../../index.ts';
import { pageWindow } from '../../browser/window.ts';
import type { ToolbarShape, WindowOperations } from '../../index.ts';

const NORMAL = { width: 960, height: 600 };
const SHRUNK = { width: 480, height: 270 };
/** Between the shrunk window and the edges of its display. */
const MARGIN = 50;

const FULLSCREEN = matchMedia('(display-mode: fullscreen)');

/** The display that shows most of the window. */
export function displayOf(window: Bounds, displays: Display[]): Display | undefined {
  const overlap = (from: number, length: number, otherFrom: number, otherLength: number) =>
    Math.max(0, Math.min(from + length, otherFrom + otherLength) - Math.max(from, otherFrom));
  const share = ({ left, top, width, height }: Display) =>
    overlap(window.left, window.width, left, width) * overlap(window.top, window.height, top, height);
  return displays.toSorted((one, other) => share(other) - share(one))[0];
}

/** How far a point is from a display, for windows that stick out. */
function distance(x: number, y: number, { left, top, width, height }: Display) {
  return Math.hypot(Math.max(left - x, 0, x - left - width), Math.max(top - y, 0, y - top - height));
}

export function createWindow(shell: DesktopFace, platform: PlatformService): WindowOperations {
  const { window: host } = shell;
  /** The size that the window gets back after it was small. */
  let normal = NORMAL;
  let displays: Display[] = [];
  /** A change has several steps, and the next one must not begin among them. */
  let last: Promise<unknown> = Promise.resolve();

  function change(steps: () => Promise<unknown>) {
    last = last.then(steps).catch((error: unknown) => platform.logger.warn('the window did not change', { error }));
    return last;
  }

  async function listDisplays() {
    displays = await shell.displays.list();
    return displays;
  }
  void change(listDisplays);

  async function restore() {
    await host.restore();
    const bounds = await host.state();
    return { bounds, display: displayOf(bounds, await listDisplays()) };
  }

  /** Back to its size, in the middle of the display that it is on. */
  async function returnToNormal() {
    const { display } = await restore();
    if (!display) return;
    const { x, y } = platform.getToolbarCoords(
      'center_center',
      normal.width,
      normal.height,
      display.width,
      display.height,
      display.left,
      display.top,
    );
    await host.place({ ...normal, left: x, top: y });
  }

  async function toolbar({ width, height, resizeOnly, position }: ToolbarShape) {
    const { bounds, display } = await restore();
    if (!resizeOnly) normal = { width: bounds.width, height: bounds.height };
    await host.frameless(true);
    const size = { width: Math.floor(width), height: Math.floor(height) };
    if (resizeOnly || !position || !display) await host.place(size);
    else {
      const { x, y } = platform.getToolbarCoords(
        position,
        width,
        height,
        display.width,
        display.height,
        display.left,
        display.top,
      );
      await host.place({ ...size, left: x, top: y });
    }
    await host.keepOnTop(true);
  }

  /** The page gets the pointer's moves until the button is released, also outside the window. */
  function drag() {
    let start: { pointerX: number; pointerY: number; left: number; top: number } | undefined;
    let wanted: { left: number; top: number } | undefined;
    const move = ({ screenX, screenY, buttons }: PointerEvent) => {
      if (buttons === 0) return stop();
      start ??= { pointerX: screenX, pointerY: screenY, left: window.screenX, top: window.screenY };
      const isWaiting = wanted !== undefined;
      wanted = { left: start.left + screenX - start.pointerX, top: start.top + screenY - start.pointerY };
      if (isWaiting) return;
      void change(async () => {
        const place = wanted;
        wanted = undefined;
        if (place) await host.move(place);
      });
    };
    const stop = () => {
      document.removeEventListener('pointermove', move, true);
      document.removeEventListener('pointerup', stop, true);
    };
    document.addEventListener('pointermove', move, true);
    document.addEventListener('pointerup', stop, true);
  }

  FULLSCREEN.addEventListener('change', platform.fullscreenChanged, { signal: platform.signal });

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
    drag,
    shrink: () =>
      void change(async () => {
        const { bounds, display } = await restore();
        normal = { width: bounds.width, height: bounds.height };
        const { left = 0, top = 0, width = 0 } = display ?? {};
        await host.place({ ...SHRUNK, left: left + width - SHRUNK.width - MARGIN, top: top + MARGIN });
      }),
    unshrink: () => void change(returnToNormal),
    resizeToolbar: (shape) => void change(() => toolbar(shape)),
    unToolbar: () =>
      void change(async () => {
        await host.keepOnTop(false);
        await host.frameless(false);
        await returnToNormal();
      }),
    isFullscreen: () => FULLSCREEN.matches,
    setFullscreen: async (on) => void (await change(() => host.fullscreen(on))),
    getDisplayId: () => {
      const { screenX: x, screenY: y } = window;
      const nearest = displays.toSorted((one, other) => distance(x, y, one) - distance(x, y, other))[0];
      return nearest ? Number(nearest.id) : null;
    },
  };
}
