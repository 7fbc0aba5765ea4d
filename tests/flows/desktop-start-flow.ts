/*
 * Starts, closes and kills the desktop client in many ways, and checks that it comes up, stays or
 * ends as it should. The tests watch it from three sides: the page inside its window, the window
 * manager's list of titles, and the exit of its process. Tests that launch the client themselves
 * and then read its page pass the flags for remote control, and wait for an exit before they touch
 * a profile that the process may still use.
 */
import { cp, mkdir, readdir, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import {
  AMIRA,
  endBrowser,
  enterRoom,
  expect,
  logIn,
  shareButton,
  startDisplay,
  test,
  type Desktop,
} from './desktop.ts';

const titles = (desktop: Desktop) => desktop.command('wmctrl', '-l');
/**
 * Port 0 lets the system choose a free port. A client needs this flag if it is launched directly
 * and connect has to reach its page.
 */
const DRIVEN = { DURU_BROWSER_FLAGS: '--remote-debugging-port=0' };

test('the client opens whatever lies in its profile in place of files and folders', async ({ desktop }) => {
  const profile = join(desktop.folder, 'profile');
  // Where a folder is, no file can be read or written, as if another program held it. And the other way round.
  const fill: Record<string, (path: string) => Promise<unknown>> = {
    nothing: async () => {},
    folders: (path) => mkdir(join(path, 'rubbish'), { recursive: true }),
    // This text is cut off and can't be parsed. The next one is valid JSON, but has null where
    // settings belong.
    files: (path) => writeFile(path, '{"settings":['),
    values: (path) => writeFile(path, '{"settings":null}'),
  };
  const places = ['Crashes', 'Default/Preferences', 'Logs', 'starts', 'texts.json'];
  // Each kind of rubbish is put in all five places before a single start, so the client meets them
  // together.
  for (const [kind, spoil] of Object.entries(fill)) {
    for (const place of places.map((name) => join(profile, name))) {
      await rm(place, { force: true, recursive: true });
      // The parent must exist again before each place is filled, since writeFile makes no folders.
      await mkdir(join(profile, 'Default'), { recursive: true });
      await spoil(place);
    }
    const { exited, stop } = desktop.launch({ env: DRIVEN });
    const page = await desktop.connect();
    await expect(page.getByRole('button', { name: 'Harbourview School' }), kind).toBeVisible();
    stop();
    // Without this wait, the next round would change the profile under a client that is still
    // closing.
    await exited;
  }
});

test('the client opens and shares on a system without the small programs for windows', async ({ box, desktop }) => {
  const programs = join(desktop.folder, 'programs');
  await mkdir(programs);
  // Builds a folder of links to all programs on the path except three. A name that is already
  // linked makes symlink fail, so the earlier folder wins, as in a normal search of the path.
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    for (const name of await readdir(folder).catch(() => [])) {
      const isMissing = ['wmctrl', 'xdotool', 'xprop'].includes(name);
      if (!isMissing) await symlink(join(folder, name), join(programs, name)).catch(() => {}); // the first one counts
    }
  }
  const page = await desktop.start({ env: { PATH: programs } });
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => box.room.displays.map(({ data }) => data.ready)).toEqual([true]);
  // Only the client has the reduced path; the test still uses wmctrl itself. After the window is
  // closed, a second start must bring back the same page with its share still running.
  await desktop.command('wmctrl', '-c', 'Duru');
  desktop.launch({ env: { PATH: programs } });
  await expect(page.getByLabel('Stop', { exact: true })).toBeVisible();
});

test('who has just signed in stays so, even if the browser is killed', async ({ desktop }) => {
  const page = await desktop.start();
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await logIn(page, AMIRA);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  // SIGKILL leaves the browser no time to save anything, so the sign-in must already be stored.
  // The page from before is dead, hence the new connection below.
  await endBrowser(desktop, 'SIGKILL');
  await expect(async () => {
    const next = await desktop.connect();
    await expect(next.getByLabel('Room Filter')).toBeVisible({ timeout: 10_000 });
  }).toPass();
});

test('a browser that crashes leaves no lock behind, so the computer may get another name', async ({ desktop }) => {
  const { exited, stop } = desktop.launch();
  await expect.poll(() => titles(desktop)).toContain('Duru');
  await endBrowser(desktop, 'SIGKILL');
  stop();
  await exited;
  // Chromium's lock names the computer that holds the profile. One left behind would look like
  // another computer's after a change of name.
  expect(await readdir(join(desktop.folder, 'profile'))).not.toContain('SingletonLock');
});

test('a window that its user opens while the client loads at login stays open', async ({ desktop }) => {
  desktop.launch({ args: ['--was-opened-at-login'], env: DRIVEN });
  const page = await desktop.connect();
  // The second start hands over to the running client and ends with 0. This stands for a user who
  // opens the window during the quiet start at login.
  expect(await desktop.launch().exited).toBe(0);
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
  await expect.poll(() => titles(desktop)).toContain('Duru');
  // If the client wanted to hide its window, it would do so within this time.
  await page.waitForTimeout(2000);
  expect(await titles(desktop)).toContain('Duru');
});

test('whoever ends the browser doesn’t end the application, unless a Windows session ends', async ({ desktop }) => {
  await desktop.start();
  await expect.poll(() => titles(desktop)).toContain('Duru');
  await endBrowser(desktop);
  // The window must be seen to go first, or the next poll would pass at once with the old window.
  await expect.poll(() => titles(desktop)).not.toContain('Duru');
  await expect.poll(() => titles(desktop)).toContain('Duru');
  await desktop.close();

  const { exited } = desktop.launch({ system: 'windows' });
  await expect.poll(() => titles(desktop)).toContain('Duru');
  await endBrowser(desktop);
  expect(await exited).toBe(0);
});

test('a closed window doesn’t hold up a Mac that shuts down', async ({ desktop }) => {
  const page = await desktop.start({ system: 'mac' });
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
  await desktop.command('wmctrl', '-c', 'Duru');
  await expect.poll(() => titles(desktop)).not.toContain('Duru');
  // The system closes the window once more, although its user can't see it. While the application is still busy with
  // hiding it, the page stays, because its user may have pressed twice.
  const session = await page.context().newCDPSession(page);
  // Each look of the poll asks for another close and doesn't wait for the answer. It repeats until
  // a close falls after the hiding is done.
  const closeAgain = () => {
    void session.send('Page.close').catch(() => {}); // the page can be gone before it answers
    return page.isClosed();
  };
  await expect.poll(closeAgain).toBe(true);
});

test('the application ends with the session of its user', async ({ desktop, displaySize }) => {
  // The client gets a display server of its own, so killing it ends only that session and not the
  // desktop of the test.
  const { display, server } = await startDisplay(displaySize);
  const { exited } = desktop.launch({ env: { ...DRIVEN, DISPLAY: display } });
  const page = await desktop.connect();
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
  server.kill();
  expect(await exited).toBe(0);
});

test('a start that doesn’t find the first one shows its window, and opens no other', async ({ desktop }) => {
  const { exited } = desktop.launch({ env: DRIVEN });
  const page = await desktop.connect();
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
  // Dropping empty lines makes an empty list count as 0, as splitting an empty string still gives
  // one entry.
  const windows = async () => (await titles(desktop)).split('\n').filter(Boolean).length;
  await desktop.command('wmctrl', '-c', 'Duru');
  await expect.poll(windows).toBe(0);
  // As with a home in the network, where another computer has taken over the socket.
  await rm(join(desktop.folder, 'profile', 'starts'));
  expect(await desktop.launch().exited).toBe(0);
  await expect.poll(windows).toBe(1);
  await page.waitForTimeout(3000); // a further try would have opened its window by now
  expect(await windows()).toBe(1);
  // A promise that has already settled wins by coming first in the race; otherwise "runs" wins at
  // once. So this asks whether the first client still lives, without waiting.
  expect(await Promise.race([exited, Promise.resolve('runs')])).toBe('runs');
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
});

test('a start while the client’s files are being replaced waits for them', async ({ desktop }) => {
  const dist = join(desktop.folder, 'dist');
  // Works on a copy, so that taking index.html away can't disturb other tests that use the same
  // files.
  await cp(process.env.DURU_DIST ?? 'dist', dist, { recursive: true });
  await rename(join(dist, 'index.html'), join(dist, 'next.html'));
  desktop.launch({ env: { ...DRIVEN, DURU_DIST: dist } });
  const page = await desktop.connect();
  // The file returns only after a page has loaded without it, so the client must notice by itself
  // that it is there again.
  await page.waitForEvent('load');
  await rename(join(dist, 'next.html'), join(dist, 'index.html'));
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
});
