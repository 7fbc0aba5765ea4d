import type { Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';
import type { Box } from '../../peers/box/index.ts';
import {
  AMIRA,
  BEN,
  CORA,
  enterRoom,
  expect,
  logIn,
  logInAsGuest,
  logOut,
  openRoom,
  ROOM,
  shareButton,
  signIn,
  test,
} from './client.ts';
import { stored } from './stored.ts';

const CODE = '4711';
/** Texts on the device that belong to Amira alone. */
const HERS = /amira|token-100|proxy-ada|proxy-secret|\\"4711|room_codes|keyPair|"private"/i;
/** The public key with which the signed-in user enters rooms. */
const KEY = /keyPair.{1,200}?\\"n\\":\\"([\w-]+)/;

const accountOf = ({ state }: Backend, email: string) => state.data.accounts.find(({ user }) => user.email === email)!;

async function enterCode(page: Page) {
  const code = page.getByLabel('Room Code', { exact: true });
  await code.fill(CODE);
  await code.press('Enter');
  await expect(shareButton(page)).toBeVisible();
}

/** Amira enters the room and her proxy login, chooses a quality, and shares her screen. */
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
    // Students can't send the log, so make Ben an administrator.
    accountOf(backend, BEN).user.is_admin = true;
    await work(page, box);
    expect(JSON.stringify(box.log), 'the box has got it').toContain('proxy-ada');

    const next = await leave(page, backend);
    await expect(next.getByRole('heading', { name: 'Harbourview School' })).toBeVisible();
    await expect.poll(() => stored(next)).not.toMatch(HERS);
    expect(await next.content()).not.toMatch(HERS);
    expect(await stored(next), 'nor whom the analytics counted').not.toContain('$user_id');
    expect(await stored(next), 'the quality is the device’s').toContain('\\"quality\\":\\"minimum\\"');

    backend.log.clear();
    box.log = [];
    await logIn(next, BEN);
    await openRoom(next);
    await enterCode(next);
    expect(JSON.stringify([backend.log.entries, box.log])).not.toMatch(
      /amira|proxy-ada|proxy-secret|locale_preference":"/i,
    );
    expect(await stored(next)).not.toMatch(/amira|proxy-ada|proxy-secret/i);

    await next.getByRole('button', { name: 'Settings' }).click();
    await next.getByRole('button', { name: 'About Duru' }).click();
    await next.getByRole('button', { name: 'Send App Logs to Duru' }).click();
    await next.getByPlaceholder('Support Ticket Number').fill('1');
    await next.getByRole('button', { name: 'Send', exact: true }).click();
    await expect.poll(() => backend.state.data.feedbacks.length).toBe(1);
    const log = JSON.stringify(backend.state.data.feedbacks[0]?.log);
    // Don't compare the whole log: a failure would print it.
    const found = log.match(/.{0,80}(?:amira|Amira Stone|Ben Okafor|ben@|proxy-ada|proxy-secret|\W4711\W).{0,40}/g);
    expect(found).toBeNull();
  });
}

test('whoever signs in on a classroom’s computer isn’t led into a room elsewhere', async ({
  page,
  backend,
  box: _box,
}) => {
  accountOf(backend, AMIRA).user.default_room_id = '9';
  accountOf(backend, CORA).user.default_room_id = ROOM.id;
  await enterRoom(page, BEN);
  await expect(page.getByRole('button', { name: 'Request Control' })).toBeVisible();
  await logOut(page);
  await logIn(page, AMIRA);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  await page.goto('/');
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  await logOut(page);
  await logIn(page, CORA);
  await expect(page.getByRole('heading', { name: ROOM.name })).toBeVisible();
});

test('a user who takes the place of another finds nothing of theirs', async ({ page, backend }) => {
  const { auth_token: authToken } = accountOf(backend, BEN).user;
  const saved = { authToken, backend: backend.url, email: BEN, label: 'Ben', organisationId: '1' };
  await page.goto('/');
  await page.evaluate((user) => localStorage.setItem('duru:storage', JSON.stringify({ saved_users: [user] })), saved);
  await signIn(page);
  await expect.poll(() => stored(page)).toMatch(KEY);
  const [, herKey] = KEY.exec(await stored(page))!;
  await page.getByRole('button', { name: 'Switch User' }).click();
  await expect.poll(() => stored(page)).toContain(BEN);
  // Ben soon gets a key of his own.
  await expect.poll(() => stored(page)).not.toMatch(new RegExp(`amira|token-100|${herKey}`, 'i'));
});

/** Whether the open whiteboard shows a drawing. */
const marks = (page: Page) =>
  page.evaluate(() => {
    const canvas = document.querySelector('canvas');
    const { data = [] } = canvas?.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height) ?? {};
    return data.some((value, index) => index % 4 === 0 && value < 128 && (data[index + 3] ?? 0) > 0);
  });

async function openWhiteboard(page: Page) {
  await openRoom(page);
  await page.getByRole('button', { name: 'Whiteboard', exact: true }).last().click();
  await page.locator('canvas').nth(1).waitFor();
}

async function draw(page: Page) {
  await page.mouse.move(400, 300);
  await page.mouse.down();
  await page.mouse.move(600, 400, { steps: 4 });
  await page.mouse.up();
  await expect.poll(() => marks(page)).toBe(true);
}

const leaveWhiteboard = (page: Page) => page.getByRole('button', { name: 'Back', exact: true }).last().click();

test('the drawings of a session that has ended wait for their user, and for nobody else', async ({
  page,
  backend,
  box: _box,
}) => {
  await backend.change('organisations', '1', { enable_logout_on_unauthorized: true });
  const endSession = async () => {
    await leaveWhiteboard(page);
    backend.faults.set({ path: 'POST events/user', status: 401 });
    // Whoever enters the room again, or leaves it, hears that the session has ended.
    await page.getByText('Room List').click();
    await expect(page.getByRole('heading', { name: 'Harbourview School' })).toBeVisible();
    backend.faults.set();
  };
  const comeAsGuest = async (name: string) => {
    await page.getByLabel('Log In As Guest').click();
    await logInAsGuest(page, 'GUEST1', name);
  };
  await signIn(page);
  await openWhiteboard(page);
  await draw(page);
  await endSession();
  await logIn(page, AMIRA);
  await openWhiteboard(page);
  await expect.poll(() => marks(page), 'hers').toBe(true);
  await endSession();
  await logIn(page, 'farah@harbourview.example');
  await openWhiteboard(page);
  await expect.poll(() => marks(page), 'not a colleague’s').toBe(false);
  await draw(page);
  await endSession();
  await logIn(page, AMIRA);
  await openWhiteboard(page);
  await expect.poll(() => marks(page), 'nor the colleague’s drawings').toBe(false);
  await endSession();
  await comeAsGuest('Dana');
  await openWhiteboard(page);
  await draw(page);
  await endSession();
  await comeAsGuest('Eli');
  await openWhiteboard(page);
  await expect.poll(() => marks(page), 'not another guest’s, who had the same code').toBe(false);
});

test('too many requests sign nobody out', async ({ page, backend }) => {
  backend.faults.set({ path: 'GET users/identity', status: 429 });
  await signIn(page);
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');
  await page.reload();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
});
