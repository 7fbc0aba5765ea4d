import type { Page } from '@playwright/test';
import { enterRoom, expect, logOut, shareButton, test, type Desktop } from './devices.ts';
import { raiseEmergency } from './emergencies.ts';

const sizeOf = (page: Page) => page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
const titles = (desktop: Desktop) => desktop.command('wmctrl', '-l');

test('a Chromebook enters a room, shares its screen from a toolbar, stops and signs out', async ({
  box,
  chromebook,
}) => {
  const page = await chromebook.start('chromebook');
  await expect.poll(() => sizeOf(page)).toEqual({ width: 960, height: 645 });
  await enterRoom(page);

  await shareButton(page).click();
  const frames = () => [...box.room.receivers.values()][0]?.video.perSecond ?? 0;
  await expect.poll(frames).toBeGreaterThanOrEqual(5);
  await expect.poll(() => sizeOf(page)).toEqual({ width: 514, height: 54 });
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect.poll(() => box.room.receivers.size).toBe(0);
  await expect.poll(() => sizeOf(page)).toEqual({ width: 960, height: 645 });

  await logOut(page);
  await expect(page.getByRole('button', { name: 'Log In', exact: true })).toBeVisible();
});

test('an alert that is closed without an answer opens again, and a second start uses the hidden window', async ({
  backend,
  chromebook,
  desktop,
}) => {
  const page = await chromebook.start('chromebook');
  await enterRoom(page);
  await page.getByRole('button', { name: 'Close Window' }).click();
  await expect.poll(() => titles(desktop)).not.toContain('Duru');

  await raiseEmergency(backend);
  const alertPage = () =>
    page
      .context()
      .pages()
      .find((other) => other !== page);
  await expect.poll(alertPage).toBeDefined();
  await expect(alertPage()!.getByRole('heading', { name: /^Lockdown/ })).toBeVisible();
  const closed = alertPage();
  await closed?.close();
  await expect.poll(() => alertPage() && alertPage() !== closed).toBe(true);
  await alertPage()!.getByRole('button', { name: 'Acknowledge' }).click();
  await expect.poll(alertPage).toBeUndefined();

  expect(await chromebook.startAgain('https://duru.example/delete_account')).toBe(0);
  await expect.poll(() => titles(desktop)).toContain('Duru');
  await expect(page).toHaveURL(/delete-account/);
});

test('other services are shown in the window itself, and their answer signs the user in', async ({ chromebook }) => {
  const page = await chromebook.start('chromebook');
  await page.getByRole('button', { name: 'Ashdown Primary School' }).click();
  await page.getByRole('button', { name: 'Log In', exact: true }).click();
  await page.frameLocator('[title="Log In"]').getByRole('button', { name: 'Aldo Finch' }).click();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  expect(await chromebook.calls('views.forgetUsers')).toHaveLength(1);
});

test('an applet in a guest view talks to the client through a bridge', async ({ box, chromebook }) => {
  box.room.set({ enable_applets: true });
  const page = await chromebook.start('chromebook');
  await enterRoom(page);
  await page.getByRole('button', { name: 'Applets' }).click();
  await page.getByRole('button', { name: 'Applet test-applet' }).click();
  const applet = page.frameLocator('iframe[title="Applet Frame"]');
  await expect(applet.getByText('ready-response')).toBeVisible();
  expect(await applet.locator('body').evaluate(() => Object.keys(parent))).toEqual(['postMessage']);
});

test('elsewhere than on ChromeOS, its users are sent to the application for their system', async ({ chromebook }) => {
  const page = await chromebook.start('windows');
  await expect(page.getByRole('button', { name: 'Download' })).toBeVisible();
});
