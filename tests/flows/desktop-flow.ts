/*
 * Drives the desktop application through real windows, and checks the effects both in the page and
 * in the window manager. Most tests enter a room, change something from outside, such as the box,
 * the backend or a second start, and then poll until the window has followed. Size and position
 * come from the page itself, while visibility and stacking come from `wmctrl` and `xprop`, which
 * also work when the page can't answer. The last test checks which pages reach the host, and which
 * files the client can read through it.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Page } from '@playwright/test';
import type { DesktopApi } from '../../shells/desktop/api.ts';
import { dropLink } from './client.ts';
import { chooseFile, enterRoom, expect, reload, test, type Desktop } from './desktop.ts';
import { acknowledge, acknowledgements, correctAlert, raiseEmergency } from './emergencies.ts';

/** The position of the window on the displays, and its size. */
const boundsOf = (page: Page) =>
  page.evaluate(() => ({ left: screenX, top: screenY, width: innerWidth, height: innerHeight }));

/**
 * `titles` lists all windows that the user can see. `stateOf` gives what the window manager knows of the window with
 * this title.
 */
const titles = (desktop: Desktop) => desktop.command('wmctrl', '-l');
/**
 * Each line of `wmctrl -l` begins with the id of a window, which `xprop` then takes. The first
 * line that contains the title wins. Without such a window the result is an empty string, so a
 * check with `not.toContain` also passes when the window is missing.
 */
async function stateOf(desktop: Desktop, title: string) {
  const id = (await titles(desktop))
    .split('\n')
    .find((line) => line.includes(title))
    ?.split(' ')[0];
  return id ? desktop.command('xprop', '-id', id, '_NET_WM_STATE') : '';
}

test('a share turns the window into a toolbar, and its end brings the window back', async ({ box, desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  const before = await boundsOf(page);

  await page.getByRole('button', { name: 'Share Screen' }).click();
  // The toolbar is centred at the top of a screen 1600 pixels wide: (1600 - 514) / 2 = 543.
  await expect.poll(() => boundsOf(page)).toEqual({ left: 543, top: 0, width: 514, height: 54 });
  expect(box.room.displays).toHaveLength(1);
  expect(await stateOf(desktop, 'Duru')).toContain('ABOVE');
  // The host must allow the wake lock. Otherwise the browser would refuse it, and the computer would fall asleep.
  expect(await page.evaluate(async () => (await navigator.wakeLock.request('screen')).released)).toBe(false);

  await page.getByRole('button', { name: 'Home' }).click();
  await expect.poll(() => boundsOf(page)).toMatchObject({ width: before.width, height: before.height });
  expect(await stateOf(desktop, 'Duru')).not.toContain('ABOVE');
});

test('the toolbar stays over the slides without the link, and goes when the share has ended', async ({
  box,
  desktop,
}) => {
  const page = await desktop.start();
  await enterRoom(page);
  const before = await boundsOf(page);
  await page.getByRole('button', { name: 'Share Screen' }).click();
  await expect.poll(() => boundsOf(page)).toMatchObject({ height: 54 });
  // The page notes each height that a resize brings from here on. A single look at the size
  // afterwards would miss a window that had grown and shrunk again while the link was down.
  await page.evaluate(() => {
    const heights = new Set<number>();
    Object.assign(window, { heights });
    addEventListener('resize', () => heights.add(innerHeight));
  });
  await dropLink(box);
  await expect(page.getByRole('button', { name: 'Pause' })).toBeEnabled();
  expect(await page.evaluate(() => [...(window as unknown as { heights: Set<number> }).heights])).toEqual([]);

  // A box that has restarted shows nothing any more.
  await box.restart();
  await expect.poll(() => boundsOf(page)).toMatchObject({ width: before.width, height: before.height });
  await expect(page.getByRole('button', { name: 'Share Screen' })).toBeEnabled();

  // Without a link, Stop ends the share at once.
  await page.getByRole('button', { name: 'Share Screen' }).click();
  // The toolbar must be there before the box closes, or the share might not have begun when Stop
  // is pressed.
  await expect(page).toHaveURL(/stream-toolbar/);
  await box.close();
  await page.getByLabel('Stop', { exact: true }).click();
  await expect(page).not.toHaveURL(/stream-toolbar/);
  await box.start();
});

test('the toolbar survives the key for slide shows and a closed window, and its crash leaves no strip', async ({
  box,
  desktop,
}) => {
  const page = await desktop.start();
  await enterRoom(page);
  await page.getByRole('button', { name: 'Share Screen' }).click();
  const toolbar = { left: 543, top: 0, width: 514, height: 54 };
  await expect.poll(() => boundsOf(page)).toEqual(toolbar);
  // These keys go through the window system to the focused window, so the browser's own shortcuts
  // for a reload could act on them.
  await desktop.command('xdotool', 'key', 'F5', 'ctrl+r');

  await expect.poll(() => stateOf(desktop, 'Duru')).toContain('ABOVE');
  // `wmctrl -c` asks the window to close, as its title bar would. The application keeps running
  // without a visible window, and the share goes on.
  await desktop.command('wmctrl', '-c', 'Duru');
  await expect.poll(() => titles(desktop)).not.toContain('Duru');
  // The second process ends with 0, and the window of the first one appears again.
  expect(await desktop.launch().exited).toBe(0);
  await expect.poll(() => stateOf(desktop, 'Duru')).toContain('ABOVE');
  // The toolbar is at its old place. Further down, the window would have a title bar.
  await expect.poll(() => boundsOf(page)).toEqual(toolbar);
  expect(box.room.displays).toHaveLength(1);

  const session = await page.context().newCDPSession(page);
  void session.send('Page.crash').catch(() => {}); // the crashed page can't answer
  // A crashed page can't report its size, so it is read from the window manager. With `-G`, each
  // line has the width and height before the title, here 960 by 650.
  await expect.poll(() => desktop.command('wmctrl', '-lG')).toMatch(/ 960 +650 .*Duru/);
  await expect.poll(() => stateOf(desktop, 'Duru')).not.toContain('ABOVE');
});

test('the whiteboard of the toolbar fills the screen, and the window has its size again afterwards', async ({
  desktop,
}) => {
  const page = await desktop.start();
  await enterRoom(page);
  const { height, width } = await boundsOf(page);
  await page.getByRole('button', { name: 'Share Screen' }).click();
  await expect.poll(() => boundsOf(page)).toMatchObject({ width: 514, height: 54 });
  await page.getByRole('button', { name: 'Annotate' }).click();
  // The whole block is repeated until the window has filled the screen at two looks 1.5 seconds
  // apart. If something shrinks it in between, the second check fails and the block starts again,
  // for at most 20 seconds.
  await expect(async () => {
    const screen = { left: 0, top: 0, width: 1600, height: 900 };
    expect(await boundsOf(page)).toEqual(screen);
    // Once the whiteboard has opened, nothing may make the window smaller again.
    await page.waitForTimeout(1500);
    expect(await boundsOf(page)).toEqual(screen);
  }).toPass({ timeout: 20_000 });
  await expect(page.getByRole('button', { name: 'Shrink Window' })).toBeVisible();
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await expect.poll(() => boundsOf(page)).toMatchObject({ width: 514, height: 54 });
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect.poll(() => boundsOf(page)).toMatchObject({ height, width });
});

test('on two displays the toolbar is on the one that has the window, and the window comes back there', async ({
  desktop,
}) => {
  // Two displays of 800 pixels stand side by side, so the right one begins at 800.
  const left = { id: '1', left: 0, top: 0, width: 800, height: 900, primary: true, scale: 1 };
  const right = { ...left, id: '2', left: 800, primary: false };
  await desktop.plugIn(left, right);
  const page = await desktop.start();
  await enterRoom(page);
  for (const display of [right, left]) {
    // The argument of `-e` is gravity, left, top, width and height. On the right display, the
    // window goes to 840.
    await desktop.command('wmctrl', '-r', 'Duru', '-e', `0,${display.left + 40},100,700,620`);
    // The content may begin a little beside the requested place, so a range is accepted: from 840
    // up to, but not including, 900 on the right display. The size is read only after the move,
    // because the move changes it too.
    await expect.poll(async () => (await boundsOf(page)).left).toBeGreaterThanOrEqual(display.left + 40);
    await expect.poll(async () => (await boundsOf(page)).left).toBeLessThan(display.left + 100);
    const { height, width } = await boundsOf(page);
    await page.getByRole('button', { name: 'Share Screen' }).click();
    // The toolbar is centred on its own display: (800 - 514) / 2 = 143, so it begins at 143 on the
    // left one and at 943 on the right one.
    const place = { left: display.left + (800 - 514) / 2, top: 0, width: 514, height: 54 };
    await expect.poll(() => boundsOf(page)).toEqual(place);
    await page.getByRole('button', { name: 'Stop', exact: true }).click();
    await expect.poll(() => boundsOf(page)).toMatchObject({ height, width });
    const middle = (await boundsOf(page)).left + width / 2;
    // The middle of the window must be less than 10 pixels from the middle of its display, which
    // is 400 on the left and 1200 on the right.
    expect(Math.abs(middle - display.left - 400)).toBeLessThan(10);
  }
});

test('an alert covers the screen when the window is closed, and a second start opens it again', async ({
  backend,
  desktop,
}) => {
  const page = await desktop.start();
  await enterRoom(page);
  await desktop.command('wmctrl', '-c', 'Duru');
  await expect.poll(() => titles(desktop)).not.toContain('Duru');

  await raiseEmergency(backend);
  // `xprop` may list the two states in either order.
  await expect.poll(() => stateOf(desktop, 'Emergency Alert')).toMatch(/FULLSCREEN.*ABOVE|ABOVE.*FULLSCREEN/);
  const others = () =>
    page
      .context()
      .pages()
      .filter((other) => other !== page);
  await expect.poll(others).toHaveLength(1);
  // The default only satisfies the type checker, since the line before has made sure that there is
  // exactly one other page.
  const [alert = page] = others();
  await expect(alert.getByRole('heading', { name: /^Lockdown/ })).toBeVisible();
  await alert.getByRole('button', { name: 'Acknowledge' }).click();
  await expect.poll(() => titles(desktop)).not.toContain('Emergency Alert');

  // The link is handed to the running application by a second process, which then ends. The hidden
  // window has to appear again and also follow the link.
  const second = desktop.launch({ args: ['duru:/delete_account'] });
  expect(await second.exited).toBe(0);
  await expect.poll(() => titles(desktop)).toContain('Duru');
  await expect(page).toHaveURL(/delete-account/);
});

test('an alert from yesterday doesn’t fill the screen at the next start', async ({ backend, desktop }) => {
  const yesterday = await desktop.start();
  await enterRoom(yesterday);
  // The alert is raised only once the client is connected to the backend's sync, so that it can
  // hear of it.
  await expect.poll(() => backend.sync.connections()).toBe(1);
  // Only the page's clock is set back by 24 hours, so the client receives this alert as one of
  // yesterday.
  await yesterday.clock.setSystemTime(Date.now() - 24 * 3_600_000);
  await raiseEmergency(backend);
  await expect.poll(() => titles(desktop)).toContain('Emergency Alert');
  await desktop.close();
  // The alert is over by now, but the hanging request keeps the client from learning this. At the
  // second start it has to judge by what it still knows from the first one.
  backend.state.data.emergencies[0]!.is_cancelled = true;
  backend.faults.set({ path: 'GET emergencies', hang: true });
  // The log is emptied so that the request awaited below can only come from the second start.
  backend.log.clear();
  const page = await desktop.start();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  // Without this wait, the check for a missing alert could pass merely because the client had not
  // got that far.
  await expect.poll(() => backend.log.requests).toContain('GET emergencies');
  expect(await titles(desktop)).not.toContain('Emergency Alert');
});

test('the next alert takes the window over with nothing of the last one', async ({ backend, desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  await expect.poll(() => backend.sync.connections()).toBe(1);
  const findAlert = () =>
    page
      .context()
      .pages()
      .find((other) => other !== page);
  await correctAlert(backend, findAlert);
  await expect.poll(findAlert).toBeUndefined();

  // The client hears of a press that it has missed because it was being loaded again.
  const lockdown = await raiseEmergency(backend);
  await expect.poll(findAlert).toBeDefined();
  await expect(acknowledge(findAlert()!)).toBeEnabled();
  // The alert window stays open while the client in the main page loads again. The button is
  // pressed right away, when the client may not be listening yet, and still exactly one
  // acknowledgement must reach the backend.
  await reload(page);
  await acknowledge(findAlert()!).click();
  await expect.poll(() => acknowledgements(backend, lockdown)).toBe(1);
  await expect.poll(findAlert).toBeUndefined();
});

test('a link that another program opens while the page still loads is followed', async ({ desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  await page.getByRole('button', { name: 'Emergency' }).click();
  await expect(page.getByRole('dialog', { name: 'Emergency Dialog' })).toBeVisible();
  // The promise runs its function at once, so `letGo` holds the real `resolve` before anything can
  // call it. The empty function only gives the variable a first value.
  let letGo = () => {};
  const released = new Promise<void>((resolve) => (letGo = resolve));
  // The wait has to begin before the reload, or the first request for a script could pass
  // unnoticed.
  const isHeld = page.waitForRequest(/\.js$/);
  await page.route(/\.js$/, async (route) => {
    await released;
    await route.continue();
  });
  await reload(page);
  await isHeld;
  // The scripts are still held back here, so the link arrives before the new page can handle it.
  // The host has to keep it until the client is ready.
  expect(await desktop.launch({ args: ['duru:/delete_account'] }).exited).toBe(0);
  letGo();
  await expect(page).toHaveURL(/delete-account/);
});

test('quitting ends the share first, also when the box is silent, and a start meanwhile is not lost', async ({
  box,
  desktop,
}) => {
  await desktop.install('audio', { hasDuruAudioDevice: true });
  const page = await desktop.start({ system: 'windows' });
  await enterRoom(page);
  await page.getByRole('button', { name: 'Share Screen' }).click();
  await expect(page.getByRole('button', { name: 'Stop', exact: true })).toBeVisible();
  // The share must have switched the sound over first. Otherwise the check at the end would not
  // show that quitting switches it back.
  await expect.poll(() => desktop.asked('audio')).toContainEqual(['setToDuruAudio', true]);
  // From now on the box gives no answer to the request that ends the share, so the application
  // can't wait for one forever.
  box.faults = { display_none: { silent: true } };
  // The wait for the closed page is set up before quitting, since the event could otherwise come
  // too early.
  const ended = page.waitForEvent('close');
  // `void` drops the promise of `quit`, so this line doesn't wait for an end that the page may not
  // live to report.
  await page.evaluate(() => void (globalThis as unknown as { duruHost: DesktopApi }).duruHost.system.quit());
  // The page has to hang. Otherwise the application would have ended before it is started again.
  const hang = () => {
    const end = performance.now() + 7000;
    while (performance.now() < end);
  };
  // This isn't awaited, because the loop blocks the page for 7 seconds. The page may close before
  // it answers, and that rejection is expected.
  page.evaluate(hang).catch(() => {});
  // Meanwhile the user has changed their mind, and starts the application again.
  expect(await desktop.launch().exited).toBe(0);
  await ended;
  expect(box.requests).toContain('display_none');
  // The computer's own loudspeakers work again.
  expect((await desktop.asked('audio')).at(-1)).toEqual(['setToDefaultAudio']);
  box.faults = {};
  // The old page is gone, so the application that the start above asked for is reached through a
  // new connection.
  const again = await desktop.connect();
  await expect(again.getByLabel('Room Filter')).toBeVisible();
});

test('only the client reaches its host, and through it only files that its user has chosen', async ({
  backend,
  desktop,
}) => {
  const page = await desktop.start();
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();

  const foreign = `${backend.url}/control/log`;
  // This address is relative, so the frame has the same origin as the client. Even such a frame
  // must not get the host, and being the top page is therefore part of the condition.
  const own = '/device-alerts/emergency.html';
  for (const address of [foreign, own]) {
    await page.evaluate(
      (src) => document.body.append(Object.assign(document.createElement('iframe'), { src })),
      address,
    );
    const frame = () => page.frames().find((one) => one.url().endsWith(address));
    await expect.poll(frame).toBeDefined();
    expect(await frame()?.evaluate(() => 'duruHost' in globalThis), address).toBe(false);
  }
  // The wait for the new page starts together with the call that opens it. Within the page,
  // `expectSignIn` has to finish before `open`.
  const [popup] = await Promise.all([
    page.context().waitForEvent('page'),
    page.evaluate(async (address) => {
      await (globalThis as unknown as { duruHost: DesktopApi }).duruHost.system.expectSignIn(true);
      open(address);
    }, foreign),
  ]);
  await popup.waitForURL(foreign);
  expect(await popup.evaluate(() => 'duruHost' in globalThis)).toBe(false);
  const windowsInSight = () => desktop.command('xdotool', 'search', '--onlyvisible', '--name', '.');
  // `xdotool` prints one id per line, so the pattern allows exactly one visible window although
  // two pages are open.
  await expect.poll(windowsInSight).toMatch(/^\d+\n$/);
  await popup.close();

  // The space, `%` and `#` have a meaning in URLs or must be escaped there. An address that took
  // the name over as it is would lead to another file or to none.
  const film = join(desktop.folder, '100% film #1.mp4');
  await writeFile(film, '0123456789');
  await page.evaluate(() =>
    document.body.append(Object.assign(document.createElement('input'), { type: 'file', id: 'f' })),
  );
  await chooseFile(page, '#f', film);
  const read = await page.evaluate(async () => {
    const { files, pathOf } = (globalThis as unknown as { duruHost: DesktopApi }).duruHost;
    const file = document.querySelector<HTMLInputElement>('#f')?.files?.[0];
    const path = await pathOf(file!);
    // Both ends of a range count, so bytes 2 to 5 of `0123456789` are the four characters `2345`.
    const answer = await fetch(await files.address(path), { headers: { Range: 'bytes=2-5' } });
    // The user never chose this file, so the host must refuse to give an address. The message is
    // caught in order to compare it below.
    const refused = await files.address('/etc/hostname').catch((error: Error) => error.message);
    return { path, text: await answer.text(), hash: await files.hash(path), refused };
  });
  expect(read).toEqual({
    path: film,
    text: '2345',
    hash: '781e5e245d69b566979b86e28d23f2c7',
    refused: 'the user has not opened this file',
  });

  // When the user pastes the path of a file, the client may read this file. A paste that a script simulates doesn't
  // allow it.
  const pasted = join(desktop.folder, 'Lava Lamp.mp4');
  await writeFile(pasted, '0123');
  const isThere = () =>
    page.evaluate(async (path) => {
      const { files } = (globalThis as unknown as { duruHost: DesktopApi }).duruHost;
      // For a path that the client may not read, `stat` gives null. The file has been written
      // already, so null can't mean that it is missing.
      return (await files.stat(path)) !== null;
    }, pasted);
  const address = pathToFileURL(pasted).href;
  await page.evaluate((text) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text', text);
    // An event that a script dispatches has `isTrusted` set to false, even with the right data in
    // it.
    document.body.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, clipboardData }));
    document.body.append(Object.assign(document.createElement('input'), { id: 't', value: text }));
  }, address);
  expect(await isThere()).toBe(false);
  // The host goes on when a pasted text only looks like a path.
  const text = page.locator('#t');
  // With 10,001 characters, this begins like an absolute path but is far longer than a file name
  // may be. Selecting, cutting and pasting it sends it through the real clipboard.
  await text.fill(`/${'a'.repeat(10_000)}`);
  for (const key of ['A', 'X', 'V']) await text.press(`ControlOrMeta+${key}`);
  await text.fill(address);
  await text.press('ControlOrMeta+A');
  // Cutting puts the address on the clipboard, but that alone must not open the file to the
  // client. Permission comes with the paste that follows.
  await text.press('ControlOrMeta+X');
  expect(await isThere()).toBe(false);
  await text.press('ControlOrMeta+V');
  // The paste must have arrived in the field before the file is asked for.
  await expect(text).toHaveValue(address);
  expect(await isThere()).toBe(true);
});
