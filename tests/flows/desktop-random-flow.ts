import type { Page } from '@playwright/test';
import type { Box } from '../../peers/box/index.ts';
import { enterRoom, expect, ROOM, test, type Desktop } from './desktop.ts';

const { DURU_DISPLAY = '911x512', DURU_SEED = 1, DURU_STEPS = 0 } = process.env;
const [width = 0, height = 0] = DURU_DISPLAY.split('x').map(Number);
test.use({ displaySize: DURU_DISPLAY });

/** Returns a function that gives random numbers from 0 to 1. They are the same for each seed. */
function randomFrom(seed: number) {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

/** What the window manager knows of the client's window. Is null while the window is closed. */
async function frameOf(desktop: Desktop) {
  const id = /^\S+(?=.* Duru$)/m.exec(await desktop.command('wmctrl', '-l'))?.[0];
  if (!id) return null;
  const text = await desktop.command('xprop', '-id', id, '_NET_FRAME_EXTENTS', '_NET_WM_STATE');
  const [left = 0, , top = 0] = /EXTENTS.*/.exec(text)?.[0].match(/\d+/g)?.map(Number) ?? [];
  return { left, top, states: ['ABOVE', 'FULLSCREEN', 'MAXIMIZED'].filter((state) => text.includes(state)) };
}

/** What the user has done to the window. Which screen it shows, the page itself tells. */
interface Model {
  page: Page;
  isClosed: boolean;
  isMinimised: boolean;
  isMaximised: boolean;
  zoom: number;
}

const screenOf = (page: Page) => /stream-toolbar|whiteboard/.exec(page.url())?.[0] ?? 'client';

/** Presses the first of these buttons that is there. Does so by script, because the window can be closed. */
async function click(page: Page, ...names: string[]) {
  for (const name of names) {
    const button = page.getByRole('button', { name, exact: true }).and(page.locator(':enabled:visible')).last();
    if (!(await button.isVisible())) continue;
    // The button may go just now, for example when the share has ended.
    return button.dispatchEvent('click', undefined, { timeout: 1000 }).then(
      () => true,
      () => false,
    );
  }
  return false;
}

const pressKey = async (desktop: Desktop, keys: string) => {
  await desktop.command('wmctrl', '-a', 'Duru');
  await desktop.command('xdotool', 'key', keys);
};

/** Finds the client's new page. It begins with the list of rooms, and its user goes back into the room. */
async function returnToRoom(model: Model, desktop: Desktop) {
  model.page = await desktop.connect();
  await model.page.getByText('Rooms').first().waitFor();
  await model.page.evaluate((id) => location.assign(`/home/rooms/room/${id}`), ROOM.id);
}

type Step = (model: Model, desktop: Desktop, box: Box) => Promise<unknown>;

/** These steps are possible with any window. A step that isn't possible now resolves with false. */
const ANYWHERE: Record<string, Step> = {
  share: ({ page }) => click(page, 'Share Screen', 'Toolbar'),
  home: ({ page }) => click(page, 'Home'),
  stop: ({ page }) => click(page, 'Stop'),
  stopByOthers: (_, __, { room }) => {
    if (room.displays.length === 0) return Promise.resolve(false);
    room.pushDisplays(room.clear(room.displays.flatMap(({ screens }) => screens)));
    return Promise.resolve();
  },
  back: async ({ page }) => screenOf(page) === 'whiteboard' && click(page, 'Back'),
  open: async (model, desktop) => {
    expect(await desktop.launch().exited).toBe(0);
    Object.assign(model, { isClosed: false, isMinimised: false });
  },
  crash: async (model, desktop) => {
    const session = await model.page.context().newCDPSession(model.page);
    const crashed = model.page.waitForEvent('crash');
    void session.send('Page.crash').catch(() => {}); // the crashed page can't answer
    await crashed;
    await returnToRoom(model, desktop);
  },
};
/** These steps need a window in sight. */
const IN_SIGHT: Record<string, Step> = {
  draw: ({ page }) => click(page, 'Annotate', 'Whiteboard'),
  hide: async (model) => (model.isMinimised = await click(model.page, 'Hide')),
  close: async (model, desktop) => {
    // The browser can lose a press while it loads a page.
    await expect(async () => {
      await desktop.command('wmctrl', '-c', 'Duru');
      await expect.poll(() => frameOf(desktop), { timeout: 2000 }).toBeNull();
    }).toPass();
    model.isClosed = true;
    if (!model.page.isClosed()) return;
    // The application starts anew, with a window of the usual size.
    model.isMaximised = false;
    await returnToRoom(model, desktop);
  },
  maximise: async (model, desktop) => {
    if (screenOf(model.page) !== 'client') return false;
    model.isMaximised = !model.isMaximised;
    const change = `${model.isMaximised ? 'add' : 'remove'},maximized_vert,maximized_horz`;
    await desktop.command('wmctrl', '-r', 'Duru', '-b', change);
  },
  enlarge: async (model, desktop) => {
    model.zoom = (model.zoom + 1) % 4;
    await pressKey(desktop, model.zoom ? 'ctrl+plus' : 'ctrl+0');
  },
  reload: (_, desktop) => pressKey(desktop, 'ctrl+shift+r'),
};

/** Expects the window to be as the user needs it for the screen that the page shows. */
async function expectWhole({ page, isClosed, isMinimised, isMaximised }: Model, desktop: Desktop) {
  const frame = await frameOf(desktop);
  expect(frame === null, 'closed').toBe(isClosed);
  if (!frame || isMinimised) return;
  const window = await page.evaluate(() => ({ x: screenX, y: screenY, width: outerWidth, height: outerHeight }));
  const screen = screenOf(page);
  if (screen === 'whiteboard') return expect(frame.states).toContain('FULLSCREEN');
  expect(window.x + window.width).toBeLessThanOrEqual(width);
  expect(window.y + window.height).toBeLessThanOrEqual(height);
  if (screen === 'client') {
    expect(frame.states).toEqual(isMaximised ? ['MAXIMIZED'] : []);
    expect(Math.min(window.x - frame.left, window.y - frame.top), 'title bar').toBeGreaterThanOrEqual(0);
    if (isMaximised) return;
    expect(window.width).toBe(Math.min(960, width - 2));
    expect(window.height).toBeGreaterThanOrEqual(Math.min(600, height - 25));
  } else {
    expect(frame.states).toEqual(['ABOVE']);
    expect(Math.min(window.x, window.y)).toBeGreaterThanOrEqual(0);
    expect(window.height).toBeLessThan(300);
    for (const name of ['Stop', 'Hide', 'Expand']) {
      const button = page.getByRole('button', { name, exact: true });
      await expect(button).toBeInViewport({ ratio: 0.99, timeout: 1000 });
    }
  }
}

test('the window is whole after any steps', async ({ box, desktop }) => {
  test.skip(!Number(DURU_STEPS), 'Hundreds of steps take minutes, on a computer that does nothing else.');
  test.setTimeout(60_000 + Number(DURU_STEPS) * 30_000);
  const random = randomFrom(Number(DURU_SEED));
  const done: string[] = [];
  const model: Model = {
    page: await desktop.start(),
    isClosed: false,
    isMinimised: false,
    isMaximised: false,
    zoom: 0,
  };
  await enterRoom(model.page);
  while (done.length < Number(DURU_STEPS)) {
    if (screenOf(model.page) === 'stream-toolbar') model.isMaximised = false;
    const isAway = model.isClosed || model.isMinimised;
    const steps = Object.entries(isAway ? ANYWHERE : { ...ANYWHERE, ...IN_SIGHT });
    const [name = '', step] = steps[Math.floor(random() * steps.length)] ?? [];
    if ((await step?.(model, desktop, box)) === false) continue;
    done.push(name);
    const told = `seed ${DURU_SEED} on ${DURU_DISPLAY}, step ${done.length}: ${done.slice(-10).join(', ')}`;
    const problem = () =>
      expectWhole(model, desktop).then(
        () => '',
        (error: Error) => error.message,
      );
    await expect.poll(problem, told).toBe('');
    await model.page.waitForTimeout(random() * 1000);
  }
});
