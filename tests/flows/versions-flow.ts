/*
 * Checks what an open client does when the builds on its web server change: whether it offers a
 * restart, keeps a running share alive and lands in the version set for the user. Each test copies
 * builds into the folder of its own server and reads from the page which build runs. A version
 * goes from the account at the backend through a sync message into local storage, and the next
 * load goes by it. A part that is to fail has to be blocked before the client opens, since it
 * loads parts ahead.
 */
import type { Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';
import type { Box } from '../../peers/box/index.ts';
import { serveClient } from '../../scripts/serve.mjs';
import { buildOf, Site } from './builds.ts';
import { AMIRA, button, enterRoom, expect, lose, openRoom, shareButton, signIn, test as base } from './client.ts';

const PIN = 'duru:client_version';

/** Each test has a web server of its own, to which it copies builds while clients are open. */
const test = base.extend<{ missing: 'refuses' | 'nearest' | 'main'; site: Site }>({
  missing: ['refuses', { option: true }],
  site: async ({}, use) => {
    // What follows `use` runs after the test. Playwright takes fixtures down in the reverse order
    // of their setup, so the server, which depends on the site, closes before its folder is
    // removed.
    const site = await Site.create();
    await use(site);
    await site.remove();
  },
  baseURL: async ({ missing, server: { url }, site }, use) => {
    const defaultBackends = [{ name: 'Test', url, portal: url, relay: url, sync: url, wildcardCert: false }];
    const client = await serveClient({ config: { defaultBackends, surveySite: url }, dist: site.folder, missing });
    await use(client.url);
    await client.close();
  },
});

/**
 * Makes the client fail to load a part ahead. The function in the result waits for this failure, and then lets the part
 * through.
 */
async function loseAhead(page: Page, name: string) {
  // The wait starts before the part is blocked, so the message can't slip by. Callers must do this
  // before they open the page, because the client loads parts ahead by itself.
  const lost = page.waitForEvent('console', (message) => message.text().includes('could not be loaded ahead'));
  await lose(page, name);
  return async () => {
    await lost;
    await page.unrouteAll();
  };
}

const frames = (box: Box) => [...box.room.receivers.values()][0]?.frames ?? 0;

async function expectMoreFrames(box: Box) {
  // A share that has stopped keeps its old count, so the count has to grow: from 12 frames, for
  // example, it must reach at least 18.
  const before = frames(box);
  await expect.poll(() => frames(box)).toBeGreaterThan(before + 5);
}

async function share(page: Page, box: Box) {
  await shareButton(page).click();
  await expect.poll(() => frames(box)).toBeGreaterThan(0);
}

/** Sets the user's version, as when somebody changes the user at the backend. */
async function choose(page: Page, backend: Backend, version: string | null) {
  const amira = backend.state.data.accounts.find(({ user }) => user.email === AMIRA);
  if (amira) amira.user.client_pwa_version = version;
  // The push needs a connected client to receive it, so this waits for the connection first. With
  // null, the last poll waits until the key is gone, because `getItem` returns null for a missing
  // key.
  await expect.poll(() => backend.sync.connections()).toBe(1);
  await backend.sync.push('sync:user');
  await expect.poll(() => pinOf(page)).toBe(version);
}

const pinOf = (page: Page) => page.evaluate((key) => localStorage.getItem(key), PIN);

const roomList = (page: Page) => page.getByLabel('Room Filter');

/** Marks the page. When the page is loaded again, the mark is gone. */
const mark = (page: Page) => page.evaluate(() => void Object.assign(window, { isMarked: true }));
/**
 * A load creates a new window object, so this tells a reload even when the same build comes back.
 */
const isMarked = (page: Page) => page.evaluate(() => 'isMarked' in window);

for (const missing of ['refuses', 'nearest'] as const) {
  test.describe(`a server to which a missing file means: ${missing}`, () => {
    test.use({ missing });

    test('a press that misses a file offers the new build, which comes with a restart', async ({ box, page, site }) => {
      const isLost = await loseAhead(page, 'room');
      await signIn(page);
      await expect(roomList(page)).toBeVisible();
      await isLost();
      await site.publish('second');
      await openRoom(page);
      await button(page, 'Restart Now').click();
      await expect.poll(() => buildOf(page)).toBe('second');
      await openRoom(page);
      await share(page, box);
    });

    test('a lesson goes on with what was loaded ahead, whatever is opened in it', async ({ box, page, site }) => {
      // The address must contain both words, so only the worker of the first build counts. The
      // wait starts before the room opens, because the response may come at any time after that.
      const ahead = page.waitForResponse(/film-worker.*first/);
      await enterRoom(page);
      await ahead;
      await share(page, box);
      await mark(page);
      await site.publish('second');
      await button(page, 'Whiteboard').click();
      await page.locator('canvas').nth(1).waitFor();
      await button(page, 'Back').click();
      await button(page, 'Invite Guest').click();
      await expect(page.getByRole('dialog')).toBeVisible();
      await expectMoreFrames(box);
      expect(await isMarked(page)).toBe(true);
    });

    test('a share outlives a missing part, and a restart asks before it ends the share', async ({
      box,
      page,
      site,
    }) => {
      const isLost = await loseAhead(page, 'sheet');
      await enterRoom(page);
      await share(page, box);
      await isLost();
      await site.publish('second');
      await button(page, 'Whiteboard').click();
      await expect(page.getByText('A new version of Duru is ready.')).toBeVisible();
      await expectMoreFrames(box);
      await button(page, 'Restart Now').click();
      await button(page, 'Cancel Option').click();
      await expectMoreFrames(box);
      expect(await buildOf(page)).toBe('first');
    });

    test('a start with half of a build waits for the rest, and asks less and less often', async ({
      baseURL,
      page,
      site,
    }) => {
      const asked: number[] = [];
      page.on('request', (request) => {
        if (request.url() === `${baseURL}/`) asked.push(Date.now());
      });
      const finish = await site.publishHalf('second');
      await page.goto('/');
      await expect.poll(() => asked.length).toBe(5);
      // The first of the five requests is the visit itself and is skipped. If the other four came
      // with waits of 1, 2 and 4 seconds between them, the check would compare 4 with 1.5 times 1.
      const [, first = 0, second = 0, third = 0, fourth = 0] = asked;
      expect(fourth - third).toBeGreaterThan(1.5 * (second - first));
      await finish();
      await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
    });

    test('a version that is chosen during a share comes with the next load', async ({ backend, box, page, site }) => {
      await site.addVersion('beta');
      await enterRoom(page);
      await share(page, box);
      await choose(page, backend, 'beta');
      await expectMoreFrames(box);
      expect(await buildOf(page)).toBe('first');
      await page.goto('/');
      await expect.poll(() => buildOf(page)).toBe('beta');
      await expect(roomList(page)).toBeVisible();
      expect(new URL(page.url()).pathname).toBe('/beta/home/rooms');

      // The backend no longer names a version for this user, so a reload ends in the main one.
      await choose(page, backend, null);
      await page.reload();
      await expect(roomList(page)).toBeVisible();
      expect(await buildOf(page)).toBe('first');
    });

    test('a version that isn’t there keeps nobody out', async ({ backend, page }) => {
      const account = backend.state.data.accounts.find(({ user }) => user.email === AMIRA);
      Object.assign(account?.user ?? {}, { client_pwa_version: '9.9.9' });
      // Without this request, a client that ignored the version altogether would pass the test.
      const asks = page.waitForRequest('**/9.9.9/');
      await signIn(page);
      await asks;
      await expect(roomList(page)).toBeVisible();
      await page.reload();
      await expect(roomList(page)).toBeVisible();
    });
  });
}

test.describe('a server that sends the main page for all unknown addresses', () => {
  test.use({ missing: 'main' });

  test('F5 on a screen of another version ends in that version', async ({ backend, page, site }) => {
    await site.addVersion('beta');
    await signIn(page);
    await choose(page, backend, 'beta');
    await page.goto('/');
    await expect.poll(() => buildOf(page)).toBe('beta');
    await expect(roomList(page)).toBeVisible();
    // The page is at an address of the beta version, which this server doesn't know and answers
    // with the main page. The client has to find its way back to beta by itself.
    await page.reload();
    await expect(roomList(page)).toBeVisible();
    expect(await buildOf(page)).toBe('beta');

    // The backend no longer names a version for this user, and the server answers the reload with the main version.
    await choose(page, backend, null);
    await page.reload();
    await expect(roomList(page)).toBeVisible();
  });
});

test('an address with a broken escape leads to the start', async ({ page }) => {
  // The first address ends in a byte with only one hex digit, and the second has a lone percent
  // sign; `decodeURIComponent` throws on both.
  for (const address of ['/home/rooms/room/%E0%A4%A', '/select-org?a=%']) {
    await page.goto(address);
    await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
  }
});
