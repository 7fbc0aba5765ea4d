import type { Page } from '@playwright/test';
import { enterRoom, expect, test, type Desktop } from './desktop.ts';
import { raiseEmergency } from './emergencies.ts';

/** Where the window is on the displays, and its size. */
const boundsOf = (page: Page) =>
  page.evaluate(() => ({ left: screenX, top: screenY, width: innerWidth, height: innerHeight }));

/** The titles of all windows that the user can see, and what the window manager knows of the one with this title. */
const titles = (desktop: Desktop) => desktop.command('wmctrl', '-l');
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
  await expect.poll(() => boundsOf(page)).toEqual({ left: 543, top: 0, width: 514, height: 54 });
  expect(box.room.displays).toHaveLength(1);
  expect(await stateOf(desktop, 'Duru')).toContain('ABOVE');

  await page.getByRole('button', { name: 'Home' }).click();
  await expect.poll(() => boundsOf(page)).toMatchObject({ width: before.width, height: before.height });
  expect(await stateOf(desktop, 'Duru')).not.toContain('ABOVE');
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
  await expect.poll(() => stateOf(desktop, 'Emergency Alert')).toMatch(/FULLSCREEN.*ABOVE|ABOVE.*FULLSCREEN/);
  const alert = page
    .context()
    .pages()
    .find((other) => other !== page);
  await alert?.getByRole('button', { name: 'Acknowledge' }).click();
  await expect.poll(() => titles(desktop)).not.toContain('Emergency Alert');

  const second = desktop.launch({ args: ['duru:/delete_account'] });
  expect(await second.exited).toBe(0);
  await expect.poll(() => titles(desktop)).toContain('Duru');
  await expect(page).toHaveURL(/delete-account/);
});

test('quitting ends the share first, and ends also when the box is silent', async ({ box, desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  await page.getByRole('button', { name: 'Share Screen' }).click();
  await expect.poll(() => box.room.displays.length).toBe(1);
  box.faults = { display_none: { silent: true } };
  await desktop.close();
  expect(box.requests).toContain('display_none');
});
