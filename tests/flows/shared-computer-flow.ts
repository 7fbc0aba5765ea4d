import type { Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';
import type { Box } from '../../peers/box/index.ts';
import { AMIRA, BEN, enterRoom, expect, logIn, logOut, openRoom, shareButton, signIn, test } from './client.ts';
import { stored } from './stored.ts';

const CODE = '4711';
/** What is hers alone, on the device. */
const HERS = /amira|token-100|proxy-ada|proxy-secret|\\"4711|room_codes|keyPair|"private"/i;

const accountOf = ({ state }: Backend, email: string) => state.data.accounts.find(({ user }) => user.email === email)!;

async function enterCode(page: Page) {
  const code = page.getByLabel('Room Code', { exact: true });
  await code.fill(CODE);
  await code.press('Enter');
  await expect(shareButton(page)).toBeVisible();
}

/** Passes her proxy login on to the box, chooses a quality, and shares her screen. */
async function work(page: Page, box: Box) {
  await enterRoom(page);
  await enterCode(page);
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'Preferences' }).click();
  await page.getByPlaceholder('Proxy Username').fill('proxy-ada');
  await page.getByPlaceholder('Proxy Password').fill('proxy-secret');
  await page.getByRole('button', { name: 'Video Settings' }).click();
  await page.getByRole('slider', { name: 'Quality:' }).press('Home');
  await page.getByRole('button', { name: 'Close Settings' }).click();
  await shareButton(page).click();
  await expect.poll(() => box.room.receivers.size).toBe(1);
}

const waysOut: [way: string, leave: (page: Page, backend: Backend) => Promise<Page>][] = [
  [
    'Log Out',
    async (page) => {
      await logOut(page);
      return page;
    },
  ],
  [
    'Log Out, and the tab closed at once',
    async (page, backend) => {
      backend.faults.set({ path: 'POST events', hang: true });
      await logOut(page);
      const next = await page.context().newPage();
      await page.close();
      backend.faults.set();
      await next.goto('/');
      return next;
    },
  ],
  [
    'a session that has expired',
    async (page, backend) => {
      accountOf(backend, AMIRA).user.auth_token = 'another';
      await page.reload();
      await page.getByRole('main').getByRole('button', { name: 'Log In' }).click();
      return page;
    },
  ],
  [
    'Log Out, while another tab waits',
    async (page) => {
      const next = await page.context().newPage();
      await next.goto('/');
      await expect(next.getByText('can only be run in a single tab')).toBeVisible();
      await logOut(page);
      await expect(page.getByRole('heading', { name: 'Harbourview School' })).toBeVisible();
      await page.close();
      return next;
    },
  ],
];

for (const [way, leave] of waysOut) {
  test(`the next user of a computer finds nothing of the last one after ${way}`, async ({ page, backend, box }) => {
    test.slow();
    box.door.roomCode = CODE;
    await backend.change('organisations', '1', { enable_proxy_passthrough: true });
    accountOf(backend, AMIRA).user.locale_preference = 'en-GB';
    await work(page, box);
    expect(JSON.stringify(box.log), 'the box has got it').toContain('proxy-ada');

    const next = await leave(page, backend);
    await expect(next.getByRole('heading', { name: 'Harbourview School' })).toBeVisible();
    await expect.poll(() => stored(next)).not.toMatch(HERS);
    expect(await next.content()).not.toMatch(HERS);
    expect(await stored(next), 'the quality is the device’s').toContain('\\"quality\\":\\"minimum\\"');

    await logIn(next, BEN);
    await openRoom(next);
    await enterCode(next);
  });
}

test('a user who takes the place of another finds nothing of theirs', async ({ page, backend }) => {
  const { auth_token: authToken } = accountOf(backend, BEN).user;
  const saved = { authToken, backend: backend.url, email: BEN, label: 'Ben', organisationId: '1' };
  await page.goto('/');
  await page.evaluate((user) => localStorage.setItem('duru:storage', JSON.stringify({ saved_users: [user] })), saved);
  await signIn(page);
  await page.getByRole('button', { name: 'Switch User' }).click();
  await expect.poll(() => stored(page)).toContain(BEN);
  await expect.poll(() => stored(page)).not.toMatch(HERS);
});

test('whoever can’t be remembered hears of it at the sign-in', async ({ page }) => {
  await page.addInitScript(() => {
    Storage.prototype.setItem = () => {
      throw new DOMException('full', 'QuotaExceededError');
    };
  });
  await signIn(page);
  await expect(page.getByText("This device can't store your login")).toBeVisible();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
});

test('too many requests sign nobody out', async ({ page, backend }) => {
  backend.faults.set({ path: 'GET users/identity', status: 429 });
  await signIn(page);
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');
  await page.reload();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
});
