/**
 * Decides about the client's window. The client's page only tells what it is; where the window then is, how large, with
 * which border, and what comes back afterwards, is decided here.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { HostApi, Size, WindowRole } from './api.ts';
import { browserWindow, type PageIds } from './browser-window.ts';
import { listDisplays } from './displays.ts';
import type { Pipe } from './pipe.ts';
import { cornerDisplay, cornerOn, displayOf } from './places.ts';
import { runProgram } from './programs.ts';
import { system } from './system.ts';

/** The smallest window in which the client's normal screens fit. */
const SMALLEST = { width: 960, height: 600 };
const SMALL_VIEW = { width: 480, height: 270 };
/** The system gets this time to end full screen, and again to move the window to another display. */
const MOVING_MS = 1000;

/** The page has this time to tell its size. Only a page that hangs needs longer. */
const PATIENCE_MS = 2000;

const CLIENT: WindowRole = { is: 'client' };

export function clientWindow(pipe: Pipe, ids: PageIds) {
  const { session, pid } = ids;
  const own = browserWindow(pipe, ids);
  /** Is undefined until the first page is loaded. The window may then still be as small as at the end of the last run. */
  let role: WindowRole | undefined;
  /** The size of the client's window, which it gets back after it was a toolbar or a small view. */
  let normal: Size = SMALLEST;
  /** Whether the client's page wants to fill the screen. The user can also do that without the page, with F11. */
  let fillsScreen = false;

  /** A change can have several steps, so the next change waits for the end of this one. */
  let last: Promise<unknown> = Promise.resolve();
  function change<Result>(steps: () => Promise<Result>): Promise<Result> {
    const result = last.then(steps);
    last = result.catch(() => {}); // whoever asked for the change hears of its failure
    return result;
  }

  const displays = () => listDisplays(pipe, session);

  /** How far the user has enlarged the page. The browser keeps this for the next start. */
  let zoom = 1;
  /** The size of what the browser draws around the page, such as a title bar. Is undefined until it is measured. */
  let frame: Size | undefined;
  /** Asks the page for `zoom` and `frame`. If the page hangs, they stay as they are: the window must still change. */
  async function measure() {
    const expression = '({ outerWidth, outerHeight, innerWidth, innerHeight, devicePixelRatio })';
    const asked = pipe.send('Runtime.evaluate', { expression, returnByValue: true }, session);
    const answer = await Promise.race([asked, wait(PATIENCE_MS, null, { ref: false })]);
    if (!answer) return;
    const { outerWidth, outerHeight, innerWidth, innerHeight, devicePixelRatio } = answer.result.value;
    const { state, ...bounds } = await own.state();
    const { scale = devicePixelRatio } = displayOf(bounds, await displays()) ?? {};
    zoom = devicePixelRatio / scale;
    // Only the client's window keeps its size long enough. After a change, the page has its old size for a moment.
    if (role?.is !== 'client' || state === 'fullscreen') return;
    frame ??= {
      width: Math.round(outerWidth - innerWidth * zoom),
      height: Math.round(outerHeight - innerHeight * zoom),
    };
  }

  /** Returns the size of the window that has room for a page of this size. */
  const around = ({ width, height }: Size) => ({
    width: Math.ceil(width * zoom) + (frame?.width ?? 0),
    height: Math.ceil(height * zoom) + (frame?.height ?? 0),
  });

  async function placeOn(next: WindowRole, size: Size) {
    const display = displayOf(await own.state(), await displays());
    await own.place({ ...size, ...(display && cornerOn(display, next, size)) });
  }

  async function becomeClient() {
    if (role?.is === 'client') return;
    await own.keepOnTop(false);
    await own.frameless(false);
    await placeOn(CLIENT, normal);
    role = CLIENT;
    // The whiteboard may have asked for this while the window was still a toolbar.
    if (fillsScreen) await own.fullscreen(true);
  }

  async function becomeSmall(next: Exclude<WindowRole, { is: 'client' }>) {
    await measure();
    const { state } = await own.state();
    await own.restore();
    // Don't take the size of a window that has just left full screen: it may still be as large as the screen.
    if (role?.is === 'client' && state !== 'fullscreen') {
      const { width, height } = await own.state();
      normal = { width, height };
    }
    // A toolbar that only gets another size stays at its position.
    role = next.is === 'toolbar' && role?.is === 'toolbar' ? { ...role, ...next } : next;
    fillsScreen = false;
    await own.frameless(next.is === 'toolbar');
    if (next.is === 'small view') await placeOn(next, around(SMALL_VIEW));
    else if (next.position) await placeOn(next, around(next));
    else await own.place(around(next));
    await own.keepOnTop(true);
  }

  /** Makes sure that the whole window is on a display, with its border. */
  const fit = async () => {
    if (role && (await own.state()).state === 'normal') await own.place({});
  };
  own.onBorder(() => void change(fit).catch((error: Error) => console.warn(error.message)));

  /**
   * Is called when the client's page is loaded anew. The new page is the client, and can't know what the page before it
   * was.
   */
  async function begin() {
    own.findHandle();
    const { state, width, height } = await own.state();
    const isLarge = state === 'maximized' || (width >= SMALLEST.width && height >= SMALLEST.height);
    if (isLarge) role ??= CLIENT;
    // The page before may have filled the screen. The new one couldn't tell that from a window that the user has
    // enlarged, and would leave it so.
    if (fillsScreen) await own.fullscreen(false);
    fillsScreen = false;
    await becomeClient();
    await fit();
    if (state === 'minimized') await own.minimise();
  }

  let windowsHandle = 0;
  const window: Omit<HostApi['window'], 'isClosed'> = {
    show: () =>
      change(async () => {
        const isPlaced = await own.show();
        if (!isPlaced) await fit(); // the display on which the window was may have been unplugged
        // A window that was minimised no longer fills the screen.
        if (fillsScreen && role?.is === 'client') await own.fullscreen(true);
      }),
    hide: () => change(own.hide),
    minimise: () => change(own.minimise),
    state: () => change(own.state), // a change can bring a minimised window back for a moment
    ready: () => change(async () => {}),
    become: (next) =>
      change(async () => {
        const { state } = await own.state();
        await (next.is === 'client' ? becomeClient() : becomeSmall(next));
        if (state === 'minimized') await own.minimise();
      }),
    fullscreen: (on) =>
      change(async () => {
        fillsScreen = on;
        if (role?.is !== 'client') return;
        const { state } = await own.state();
        if (on === (state === 'fullscreen')) return;
        await measure();
        await own.fullscreen(on);
        if (!on) await fit();
      }),
    move: (place) => change(() => own.move(place)),
    leaveDisplay: () =>
      change(async () => {
        if ((await own.state()).state === 'fullscreen') {
          await own.fullscreen(false);
          await wait(MOVING_MS);
        }
        const { state: _, ...bounds } = await own.state();
        const all = await displays();
        const here = cornerDisplay(bounds, all);
        const target = all.findLast(({ id }) => id !== here?.id) ?? all.find(({ primary }) => primary);
        if (!target) return;
        const { left, top, width, height } = target;
        if (role?.is === 'toolbar') await own.place(cornerOn(target, role, bounds));
        else await own.place(system === 'windows' ? { left, top, width, height } : { left, top });
        await wait(MOVING_MS);
      }),
    display: async () => cornerDisplay(await own.state(), await displays())?.id ?? null,
    async handle() {
      if (system !== 'windows') return Number(own.handle() ?? 0) || null;
      const order = `(Get-Process -Id ${pid}).MainWindowHandle`;
      windowsHandle ||= Number(await runProgram('powershell', ['-NoProfile', '-Command', order]));
      return windowsHandle || null;
    },
  };

  return { window, begin: () => change(begin), handle: own.handle };
}
