import { readFile, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { TITLE } from './applets.ts';
import { pdf } from './content.ts';
import { enterRoom, expect, shareButton, test, type Desktop } from './desktop.ts';

/** Sends real keys to the focused window. The browser's own shortcuts ignore the keys that Playwright sends. */
const type = (desktop: Desktop, ...keys: string[]) => desktop.command('xdotool', 'key', ...keys);

const titles = (desktop: Desktop) => desktop.command('wmctrl', '-l');

/** Returns a function that tells whether the page was loaded again since now. Without an answer, it returns null. */
async function watchReload(page: Page) {
  await page.evaluate(() => void Object.assign(globalThis, { isOld: true }));
  return () => page.evaluate(() => !('isOld' in globalThis)).catch(() => null);
}

/** Covers the client with a frame that shows a page of another site, as a message can. */
async function cover(page: Page, type: string, content: string | Buffer) {
  const site = createServer((_, response) => response.setHeader('Content-Type', type).end(content));
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
  site.unref();
  await page.evaluate(
    async (src) => {
      const frame = Object.assign(document.createElement('iframe'), { src });
      frame.style.cssText = 'position: fixed; inset: 0; width: 100%; height: 100%; z-index: 9999';
      const loaded = new Promise((resolve) => frame.addEventListener('load', resolve));
      document.body.append(frame);
      await loaded;
    },
    `http://school.localhost:${(site.address() as AddressInfo).port}/letter`,
  );
}

test('no key in the client or in a frame of it opens a bare browser or reloads, but for Control-Shift-R', async ({
  box,
  desktop,
}) => {
  const page = await desktop.start();
  box.room.set({ enable_applets: true });
  await enterRoom(page);
  await page.getByRole('button', { name: 'Applets' }).click();
  await page.getByRole('button', { name: 'Applet test-applet' }).click();
  const applet = page.frameLocator(TITLE);
  const pressInApplet = async (...keys: string[]) => {
    await applet.getByRole('heading', { name: 'Test Applet' }).click();
    await type(desktop, ...keys);
  };

  const isReloaded = await watchReload(page);
  await type(desktop, 'F5', 'ctrl+r');
  await pressInApplet('ctrl+n', 'ctrl+t', 'ctrl+h', 'F5', 'shift+F5', 'ctrl+r');
  // A reload that a key has begun would have come within this time.
  await page.waitForTimeout(2000);
  expect(await isReloaded()).toBe(false);
  await pressInApplet('ctrl+shift+r');
  await expect.poll(isReloaded).toBe(true);
  await expect(applet.getByText('ready-response')).toBeVisible();

  await type(desktop, 'ctrl+shift+Delete');
  await desktop.command('setxkbmap', 'ru');
  await pressInApplet('ctrl+shift+Delete', 'ctrl+Cyrillic_ghe'); // there, this is the key for Control-U
  await desktop.command('setxkbmap', 'us');
  // The browser's search bar gets the keys, and the page doesn't.
  await type(desktop, 'ctrl+f');
  await page.waitForTimeout(500);
  await type(desktop, 'ctrl+u', 'ctrl+j');
  // A window that the browser opens would be there after this time.
  await page.waitForTimeout(2000);
  expect((await titles(desktop)).trim().split('\n')).toEqual([expect.stringContaining('Duru')]);
});

test('keys in a PDF open no bare browser, and F5 there neither reloads the client nor hides its window', async ({
  desktop,
}) => {
  const page = await desktop.start();
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
  await cover(page, 'application/pdf', (await pdf(1)).buffer);
  for (const key of ['ctrl+n', 'ctrl+t', 'ctrl+h']) {
    await page.mouse.click(300, 300);
    await type(desktop, key);
    // A window that the host didn't close would still be there after this time.
    await page.waitForTimeout(2000);
    expect((await titles(desktop)).trim().split('\n'), key).toEqual([expect.stringContaining('Duru')]);
  }
  const isReloaded = await watchReload(page);
  await page.mouse.click(300, 300);
  await type(desktop, 'F5');
  await page.waitForTimeout(2000);
  expect(await isReloaded()).toBe(false);
  expect(await titles(desktop)).toContain('Duru');
  await type(desktop, 'ctrl+shift+r');
  await expect.poll(isReloaded).toBe(true);
});

test('a form in a frame neither hides the window nor keeps its user from a reload', async ({ desktop }) => {
  const opened = join(desktop.folder, 'opened');
  await writeFile(join(desktop.folder, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${opened}'\n`, { mode: 0o755 });
  const page = await desktop.start({ env: { PATH: `${desktop.folder}:${process.env.PATH}` } });
  await enterRoom(page);
  await expect(shareButton(page)).toBeVisible();

  const address = 'http://elsewhere.localhost/';
  const script = "<script>onbeforeunload = () => 'Leave?'</script>";
  const field = page.frameLocator('iframe').getByRole('textbox');
  const fillIn = async () => {
    await cover(page, 'text/html', `<textarea></textarea><a target="_top" href="${address}">More</a>${script}`);
    // A frame that was never painted gets no clicks yet, and on a slow machine no keys either.
    await expect(async () => {
      await field.click();
      await expect(field).toBeFocused({ timeout: 1000 });
      await field.fill('');
      await type(desktop, 'a');
      await expect(field).toHaveValue('a', { timeout: 1000 });
    }).toPass();
  };

  await fillIn();
  await page.frameLocator('iframe').getByRole('link').click();
  await expect.poll(() => readFile(opened, 'utf8').catch(() => '')).toBe(`${address}\n`);
  expect(await titles(desktop)).toContain('Duru');

  const isReloaded = await watchReload(page);
  await field.click();
  await type(desktop, 'ctrl+shift+r');
  await expect.poll(isReloaded).toBe(true);
  await expect(page.getByRole('button', { name: 'Emergency' })).toBeVisible();
  await fillIn();
  expect(await titles(desktop)).toContain('Duru');
  await desktop.command('wmctrl', '-c', 'Duru');
  await expect.poll(() => titles(desktop)).not.toContain('Duru');
  await expect(field).toHaveValue('a');
});

test('closing the window before a reload has come only hides it', async ({ desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  // The client shows another of its screens meanwhile.
  await page.evaluate(() => {
    const goOn = () => history.pushState(history.state, '', `${location.href}#later`);
    addEventListener('beforeunload', () => void setTimeout(goOn), { once: true });
  });
  // `page.route` would hold back the request before the application sees it.
  const session = await page.context().newCDPSession(page);
  await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document', requestStage: 'Response' }] });
  const answered = new Promise((resolve) => session.once('Fetch.requestPaused', resolve));
  await type(desktop, 'ctrl+shift+r');
  await answered;
  await expect.poll(() => page.url()).toContain('#later');
  await desktop.command('wmctrl', '-c', 'Duru');
  await expect.poll(() => titles(desktop)).not.toContain('Duru');
  await session.detach();
  expect(await desktop.launch().exited).toBe(0);
  await expect.poll(() => titles(desktop)).toContain('Duru');
  expect(page.isClosed()).toBe(false);
});
