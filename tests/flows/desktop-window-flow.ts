/*
 * Checks the application's window from two sides: the page reports its address and size, while
 * `wmctrl` and `xprop` report titles, frame and state from outside. The tests share one small
 * display size, on which a window that is too large or misplaced is noticed. Several of them close
 * the window while the application runs on, and start the application again to bring the window
 * back. That second process must exit with 0, since it only hands over to the first.
 */
import type { Page } from '@playwright/test';
import { AMIRA, enterRoom, expect, logIn, openRoom, reload, shareButton, test, type Desktop } from './desktop.ts';
import { raiseEmergency } from './emergencies.ts';

/** The size that is left on many laptops when everything is enlarged to 150 %. */
const DISPLAY = { width: 911, height: 512 };
// The size is an option of the worker, so these tests run in a worker with an X server of their
// own.
test.use({ displaySize: `${DISPLAY.width}x${DISPLAY.height}` });

/**
 * Lists one open window per line, with its id first and its title last. A closed window is missing
 * from the list, which is how the tests notice that it has gone.
 */
const titles = (desktop: Desktop) => desktop.command('wmctrl', '-l');

/** Expects that the title bar and the page fill the display, and nothing of them is outside. */
async function fillsDisplay(desktop: Desktop, page: Page) {
  const look = async () => {
    // Takes the first window in the list, so no other window should be open during this check.
    const id = (await titles(desktop)).split(' ')[0] ?? '';
    const border = await desktop.command('xprop', '-id', id, '_NET_FRAME_EXTENTS');
    // The property holds the widths of the frame in the order left, right, top, bottom. If it
    // isn't set, there are no digits to match and all four count as 0.
    const [left = 0, right = 0, top = 0, bottom = 0] = border.match(/\d+/g)?.map(Number) ?? [];
    const { height, width, x, y } = await page.evaluate(() => ({
      height: innerHeight,
      width: innerWidth,
      x: screenX,
      y: screenY,
    }));
    // Adds the frame to the page's area. With a frame of 1, 1, 20 and 1, a page of 909 by 491 at
    // (1, 20) gives 911 by 512 at (0, 0).
    return { left: x - left, top: y - top, width: left + width + right, height: top + height + bottom };
  };
  // Polls, because the window manager moves and resizes windows with a delay.
  await expect.poll(look).toEqual({ left: 0, top: 0, ...DISPLAY });
}

test('on a small display, the window fits at each start, after a reload and after a share', async ({ desktop }) => {
  // The three starts share one profile. Only the first logs in and shares, and the others must fit
  // with what it left behind.
  for (const start of ['first', 'second', 'third']) {
    const { exited, stop } = desktop.launch({ env: { DURU_BROWSER_FLAGS: '--remote-debugging-port=0' } });
    const page = await desktop.connect();
    if (start === 'first') {
      await enterRoom(page);
      await fillsDisplay(desktop, page);
      await shareButton(page).click();
      await page.getByRole('button', { name: 'Stop', exact: true }).click();
    }
    await expect(page.getByRole('button', { name: 'Emergency' })).toBeInViewport({ ratio: 1 });
    await fillsDisplay(desktop, page);
    await Promise.all([page.waitForEvent('load'), reload(page)]);
    await expect(page.getByRole('button', { name: 'Emergency' })).toBeInViewport({ ratio: 1 });
    await fillsDisplay(desktop, page);
    stop();
    // The next start must wait for this exit, or it would hand over to the running application and
    // end.
    await exited;
  }
});

test('no address keeps the window from the client, nor an emergency from its user', async ({ backend, desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  const go = (address: string) => page.evaluate((to) => location.assign(to), address);
  // This address could belong to a file, but there is no such file.
  await go('/assets/timeline.png');
  await expect(page.getByLabel('Room Filter')).toBeVisible();

  const question = page.getByRole('button', { name: 'Log Out' });
  await go('/switch/select-org/St.%20Mary%20School');
  await expect(question).toBeVisible();
  await reload(page);
  await expect(question).toBeVisible();
  const session = await page.context().newCDPSession(page);
  void session.send('Page.crash').catch(() => {}); // the page crashes before it can answer this
  await raiseEmergency(backend);
  // The page has crashed by now, so the alert has to appear without its help.
  await expect.poll(() => titles(desktop)).toContain('Emergency Alert');
});

test('whoever opens the window again comes to their default room, unless they are elsewhere or follow a link', async ({
  backend,
  desktop,
}) => {
  // Set before the login, so that the client gets the default room together with the account.
  backend.state.data.accounts.find(({ user }) => user.email === AMIRA)!.user.default_room_id = '1';
  const page = await desktop.start();
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await logIn(page, AMIRA);
  const reopen = async (...args: string[]) => {
    await desktop.command('wmctrl', '-c', 'Duru');
    await expect.poll(() => titles(desktop)).not.toContain('Duru');
    expect(await desktop.launch({ args }).exited).toBe(0);
    await expect.poll(() => titles(desktop)).toContain('Duru');
  };
  // Waiting for the share button first proves that the client has entered a room by itself.
  const leaveRoom = async () => {
    await expect(shareButton(page)).toBeVisible();
    await page.getByRole('button', { name: 'Back', exact: true }).click();
    await expect(page.getByLabel('Room Filter')).toBeVisible();
  };
  await leaveRoom();
  await openRoom(page, 'Room 12');
  await expect(page.getByRole('heading', { name: /Room 12/ })).toBeVisible();
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  // The user has just left another room for the list, and reopening must still lead to the default
  // room.
  await reopen();
  await leaveRoom();
  await reopen('duru:/delete_account');
  await expect(page).toHaveURL(/delete-account/);
  await reopen();
  // If the client wanted to enter the default room, it would do so within this time.
  await page.waitForTimeout(2000);
  await expect(page).toHaveURL(/delete-account/);
});

test('a second start brings a window back whose display was unplugged', async ({ desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  const moveAway = async () => {
    // A toolbar that has just got its size is put back onto its display once more.
    await expect(async () => {
      // Moves the window to (891, 482), so that only a corner of 20 by 30 pixels is left on the
      // display. The two -1 keep its size.
      await desktop.command('wmctrl', '-r', 'Duru', '-e', `0,${DISPLAY.width - 20},${DISPLAY.height - 30},-1,-1`);
      await expect.poll(() => page.evaluate(() => screenX), { timeout: 2000 }).toBeGreaterThan(DISPLAY.width / 2);
    }).toPass();
    // This second start is what brings the window back.
    expect(await desktop.launch().exited).toBe(0);
  };
  await moveAway();
  await fillsDisplay(desktop, page);
  await shareButton(page).click();
  const stop = page.getByRole('button', { name: 'Stop', exact: true });
  // The page is 54 pixels high once it has become the toolbar. Moving the window earlier would
  // test the large one.
  await expect.poll(() => page.evaluate(() => innerHeight)).toBe(54);
  await moveAway();
  // The right edge of the toolbar must be within the display again.
  await expect.poll(() => page.evaluate(() => screenX + innerWidth)).toBeLessThanOrEqual(DISPLAY.width);
  await stop.click();
  await fillsDisplay(desktop, page);
});

test('where the browser draws the title bar, the toolbar has room for all of its buttons', async ({ desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  // On this system the window manager draws the title bar. Make the page believe that the browser has drawn one.
  await page.evaluate(() => Object.defineProperty(window, 'outerHeight', { get: () => innerHeight + 32 }));
  await shareButton(page).click();
  // The window must grow by the pretended title bar of 32 pixels, so the page becomes 86 high and
  // not 54.
  await expect.poll(() => page.evaluate(() => [innerWidth, innerHeight])).toEqual([514, 54 + 32]);
});

test('the closed window of a toolbar is the client’s again when an alert has ended the share', async ({
  backend,
  desktop,
}) => {
  const page = await desktop.start();
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => page.evaluate(() => innerHeight)).toBe(54);
  await desktop.command('wmctrl', '-c', 'Duru');
  await expect.poll(() => titles(desktop)).not.toContain('Duru');

  // Starts to wait before the alert is raised, because its window could otherwise open unnoticed.
  const opened = page.context().waitForEvent('page');
  await raiseEmergency(backend);
  await (await opened).getByRole('button', { name: 'Acknowledge' }).click();
  // The page must have left the toolbar before the window is opened again, so that the client
  // appears in it.
  await expect(page).not.toHaveURL(/toolbar/);
  expect(await desktop.launch().exited).toBe(0);
  await expect.poll(() => titles(desktop)).toContain('Duru');
  await fillsDisplay(desktop, page);
});

test('Back from a whiteboard ends full screen, also after a reload', async ({ desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  await page.getByRole('button', { name: 'Whiteboard', exact: true }).click();
  const shrink = page.getByRole('button', { name: 'Shrink Window' });
  await expect(shrink).toBeVisible();
  await reload(page);
  // The button must vanish first. Otherwise the next line could be satisfied by the page from
  // before the reload.
  await expect(shrink).toBeHidden();
  await expect(shrink).toBeVisible();
  // More than one Back button can match, and Playwright refuses to click an ambiguous locator.
  await page.getByRole('button', { name: 'Back', exact: true }).last().click();
  await fillsDisplay(desktop, page);
});

test('a whiteboard that ends while the window is closed leaves the window maximised, as it was', async ({
  desktop,
}) => {
  const page = await desktop.start();
  await enterRoom(page);
  await desktop.command('wmctrl', '-r', 'Duru', '-b', 'add,maximized_vert,maximized_horz');
  // Reads the window's state from the window manager's side, such as maximised or full screen.
  const state = async () => {
    const [id = ''] = (await titles(desktop)).split(' ');
    return desktop.command('xprop', '-id', id, '_NET_WM_STATE');
  };
  await expect.poll(state).toContain('MAXIMIZED');
  await page.getByRole('button', { name: 'Whiteboard', exact: true }).click();
  await expect.poll(state).toContain('FULLSCREEN');
  await desktop.command('wmctrl', '-c', 'Duru');
  await expect.poll(() => titles(desktop)).not.toContain('Duru');
  // The window is closed, so a real mouse click could not be relied on. The event goes straight to
  // the button.
  await page.getByRole('button', { name: 'Back', exact: true }).last().dispatchEvent('click');
  await expect(page).not.toHaveURL(/whiteboard/);
  expect(await desktop.launch().exited).toBe(0);
  // Exactly two states may be listed, both of them maximised. A full screen state that was left
  // over would break the match.
  await expect.poll(state).toMatch(/= _NET_WM_STATE_MAXIMIZED_\w+, _NET_WM_STATE_MAXIMIZED_\w+\s*$/);
});

test('a toolbar has room for its buttons when the user has enlarged the page, before or during the share', async ({
  desktop,
}) => {
  const page = await desktop.start();
  await enterRoom(page);
  const enlarge = async () => {
    const before = await page.evaluate(() => devicePixelRatio);
    // The key press goes to the window that has the focus, so the application's window is
    // activated first.
    await desktop.command('wmctrl', '-a', 'Duru');
    await desktop.command('xdotool', 'key', 'ctrl+plus');
    // Zooming in raises the pixel ratio, which shows that the key press has arrived.
    await expect.poll(() => page.evaluate(() => devicePixelRatio)).toBeGreaterThan(before);
  };
  await enlarge();
  await shareButton(page).click();
  const fits = async () => {
    // The width is in CSS pixels, which shrink in number as the page is enlarged. The bound shows
    // that the window is a toolbar, and the visible Expand button that it is wide enough.
    await expect.poll(() => page.evaluate(() => innerWidth)).toBeLessThan(520);
    await expect(page.getByRole('button', { name: 'Expand' })).toBeInViewport({ ratio: 1 });
  };
  await fits();
  await enlarge();
  await fits();
});
