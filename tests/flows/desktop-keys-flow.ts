import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from '@playwright/test';
import { TITLE } from './applets.ts';
import { pdf } from './content.ts';
import { enterRoom, expect, test, type Desktop } from './desktop.ts';
import { raiseEmergency } from './emergencies.ts';

/** Sends real keys to the focused window. The browser's own shortcuts ignore the keys that Playwright sends. */
const press = (desktop: Desktop, ...keys: string[]) => desktop.command('xdotool', 'key', ...keys);

const titles = (desktop: Desktop) => desktop.command('wmctrl', '-l');

/** Returns a function that tells whether the page was loaded again since now. Without an answer, it returns null. */
async function watchReload(page: Page) {
  await page.evaluate(() => void Object.assign(globalThis, { isOld: true }));
  return () => page.evaluate(() => !('isOld' in globalThis)).catch(() => null);
}

test('the client decides about the keys that a frame gets, and none opens a bare browser', async ({ box, desktop }) => {
  const page = await desktop.start();
  box.room.set({ enable_applets: true });
  await enterRoom(page);
  await page.getByRole('button', { name: 'Applets' }).click();
  await page.getByRole('button', { name: 'Applet test-applet' }).click();
  const applet = page.frameLocator(TITLE);
  const pressInApplet = async (...keys: string[]) => {
    await applet.getByRole('heading', { name: 'Test Applet' }).click();
    await press(desktop, ...keys);
  };

  const device = [...box.room.devices.values()].find(({ name }) => name?.includes('Amira'))!;
  const film = box.room.add('video', device, [1], {});
  box.room.pushDisplays();
  const isReloaded = await watchReload(page);
  const notice = page.getByText('If you reload now, you lose your video.');
  for (const key of ['F5', 'ctrl+r']) {
    await pressInApplet('ctrl+n', 'ctrl+t', 'ctrl+h', 'shift+F5', key);
    await expect(notice).toBeVisible();
    await page.getByRole('button', { name: 'Close' }).last().click();
    await expect(notice).toBeHidden();
  }
  expect(await isReloaded()).toBe(false);
  await pressInApplet('ctrl+shift+r');
  await expect.poll(isReloaded).toBe(true);

  box.room.remove(film);
  box.room.pushDisplays();
  const isReloadedAgain = await watchReload(page);
  await pressInApplet('F5');
  await expect.poll(isReloadedAgain).toBe(true);
  await expect(applet.getByText('ready-response')).toBeVisible();
  expect((await titles(desktop)).trim().split('\n')).toEqual([expect.stringContaining('Duru')]);
});

test('keys in a PDF open no bare browser, and F5 there reloads the client', async ({ desktop }) => {
  const { buffer } = await pdf(1);
  const site = createServer((_, response) => response.setHeader('Content-Type', 'application/pdf').end(buffer));
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(site.address() as AddressInfo).port}/letter.pdf`;
  const page = await desktop.start();
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
  await page.evaluate(async (src) => {
    const frame = Object.assign(document.createElement('iframe'), { src });
    frame.style.cssText = 'position: fixed; inset: 0; width: 100%; height: 100%; z-index: 9999';
    const loaded = new Promise((resolve) => frame.addEventListener('load', resolve));
    document.body.append(frame);
    await loaded;
  }, address);
  for (const key of ['ctrl+n', 'ctrl+t', 'ctrl+h']) {
    await page.mouse.click(300, 300);
    await press(desktop, key);
    // A window that the host didn't close would still be there after this time.
    await page.waitForTimeout(2000);
    expect((await titles(desktop)).trim().split('\n'), key).toEqual([expect.stringContaining('Duru')]);
  }
  const isReloaded = await watchReload(page);
  await page.mouse.click(300, 300);
  await press(desktop, 'F5');
  await expect.poll(isReloaded).toBe(true);
  site.close();
});

test('a page that hangs comes back at a second start, also after tries to close it, and shows an emergency', async ({
  backend,
  desktop,
}) => {
  const page = await desktop.start();
  await enterRoom(page);
  const isReloaded = await watchReload(page);
  // A page that shows a dialog of the browser gives no sign of life either, but it waits for its user.
  await page.evaluate(() => void setTimeout(() => alert('Still there?')));
  expect(await desktop.launch().exited).toBe(0);
  await page.waitForTimeout(12_000);
  await press(desktop, 'Return');
  await expect.poll(isReloaded).toBe(false);

  await page.evaluate(() => {
    setTimeout(() => {
      for (;;);
    });
  });
  await raiseEmergency(backend);
  for (let tries = 0; tries < 3; tries += 1) await desktop.command('wmctrl', '-c', 'Duru');
  expect(await desktop.launch().exited).toBe(0);
  await expect.poll(() => titles(desktop)).toContain('Emergency Alert');
});
