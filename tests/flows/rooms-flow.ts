import { readFileSync } from 'node:fs';
import type { Page, Route } from '@playwright/test';
import {
  AMIRA,
  BEN,
  button,
  chooseOrganisation,
  enterRoom,
  expect,
  logIn,
  PASSWORD,
  ROOM,
  shareButton,
  signIn,
  test,
} from './client.ts';

type Catalogue = Record<string, Record<string, string>>;

const textsOf = (locale: string) =>
  JSON.parse(readFileSync(new URL(`../../translations/${locale}.json`, import.meta.url), 'utf8')) as Catalogue;

/** Resolves with the text of the page, line by line. */
const lines = async (page: Page) => (await page.locator('body').innerText()).split('\n').map((line) => line.trim());

const foundRooms = (page: Page) => page.locator('[aria-label="Room Group Name"] + span');

test('a search over 10,000 rooms lists the closest first, twenty at a time', async ({ page, backend }) => {
  backend.state.reset({ groups: 1000, rooms: 10_000 });
  const rename = (from: string, changes: object) =>
    Object.assign(backend.state.data.rooms.find(({ name }) => name === from) ?? {}, changes);
  // The first three of these rooms are in the same building as Lab 12. The last room is in no building.
  rename('Lab 1012', { name: 'The Lab 12' });
  rename('Lab 2012', { name: 'Lab 12 b', is_online: true });
  rename('Lab 3012', { name: 'Lab 12 a', is_online: false });
  rename('Lab 5012', { name: 'Lab 12 c', room_group_id: null });

  await signIn(page);
  await page.getByLabel('Room Filter').pressSequentially('lab 12');
  const first = ['Lab 12', 'Lab 12 b', 'Lab 12 a', 'The Lab 12', 'Lab 122', 'Lab 127'];
  const more = Array.from({ length: 20 }, (_, index) => `Lab ${1202 + 5 * index}`);
  const all = [...first, ...more, 'Lab 12 c'];
  await expect(foundRooms(page)).toHaveText(all.slice(0, 20));
  await page.getByRole('button', { name: 'Load More' }).click();
  await expect(foundRooms(page)).toHaveText(all);
  await expect(page.getByRole('button', { name: 'Load More' })).toBeHidden();
});

for (const width of [390, 1280]) {
  test(`a search that begins before the rooms have come finds them, ${width} pixels wide`, async ({ page }) => {
    await page.setViewportSize({ height: 800, width });
    const held = new Promise<Route>((resolve) => void page.route(/rooms\?/, resolve, { times: 1 }));
    await signIn(page);
    await page.getByLabel('Room Filter').fill('Chemistry');
    await expect(page.getByText('No results')).toBeHidden();
    await (await held).continue();
    await expect(page.getByText('Chemistry Lab')).toBeVisible();
  });
}

test('on a phone, long names leave room for what comes after them', async ({ page, backend, box: _box }) => {
  await page.setViewportSize({ width: 390, height: 844 });
  const long = 'Langer Name '.repeat(1000);
  const { messages, organisations, room_groups, rooms } = backend.state.data;
  const lengthen = (records: { id: string; name: string }[], id: string) => {
    for (const record of records) if (record.id === id) record.name += ` ${long}`;
  };
  lengthen(organisations, '1');
  lengthen(room_groups, '4');
  lengthen(rooms, ROOM.id);
  for (const message of messages) message.author = long;
  await backend.change('organisations', '1', { enable_messages: true });

  await page.goto('/');
  await button(page, /^Harbourview School/).click();
  await expect(button(page, 'Log In')).toBeInViewport();
  await logIn(page, AMIRA);
  await expect(page.getByText('Other Rooms')).toBeInViewport();

  await button(page, 'Messages').click();
  await button(page, 'Select Message').first().click();
  await expect(page.locator('iframe')).toBeInViewport();
  await page.goto('/');

  await page.getByLabel('Room Filter').fill('Lab');
  await expect(page.getByText('Physics Lab')).toBeInViewport();
  await button(page, /Chemistry Lab/).dblclick();
  await expect(shareButton(page)).toBeInViewport();
});

test('on a phone, the German names of a room’s features are not cut off', async ({ page, backend, box: _box }) => {
  await page.setViewportSize({ width: 390, height: 844 });
  await backend.change('organisations', '1', { default_locale: 'de-DE' });
  await enterRoom(page);
  const label = page.getByText(/^Klassen.?nachricht$/);
  await expect(label).toBeVisible();
  const end = await label.evaluate((element) => {
    const range = document.createRange();
    range.selectNodeContents(element);
    return range.getBoundingClientRect().right;
  });
  expect(end).toBeLessThanOrEqual(390);

  // The two tiles have different sizes, but the same middle.
  const middles = [shareButton(page), page.getByRole('button', { name: 'Wissenstest' })].map(async (tile) => {
    const { x = 0, width = 0 } = (await tile.boundingBox()) ?? {};
    return x + width / 2;
  });
  const [first, below] = await Promise.all(middles);
  expect(below).toBeCloseTo(first ?? 0, 0);
});

test('a narrow page has tabs, and walks down the groups', async ({ page }) => {
  await page.setViewportSize({ width: 879, height: 800 });
  await signIn(page);
  const tab = (name: string) => page.getByRole('main').getByRole('button', { exact: true, name });
  await expect(tab('All Rooms')).toHaveAttribute('aria-current', 'true');
  await tab('Favourites').click();
  await expect(page.getByText('Science Wing')).toBeHidden();

  await page.getByLabel('Room Filter').fill('lab');
  await expect(tab('All Rooms')).toHaveAttribute('aria-current', 'true');
  await expect(foundRooms(page)).toHaveText(['Both Labs', 'Biology Lab', 'Physics Lab', 'Chemistry Lab']);
  await page.getByRole('button', { name: 'Clear Room Search' }).click();
  await page.getByText('Main Building').click();
  await page.getByText('Ground Floor').click();
  await expect(page.getByText('Room 12')).toBeVisible();

  await page.setViewportSize({ width: 880, height: 800 });
  await expect(page.getByRole('heading', { exact: true, name: 'Rooms' })).toBeVisible();
  await expect(tab('All Rooms')).toBeHidden();
});

test('rooms that could not be fetched leave no blank page', async ({ page, backend }) => {
  backend.faults.set({ path: 'GET room', status: 500 });
  await signIn(page);
  const sorry = page.getByText('Duru is currently offline, please try again later.');
  await expect(sorry).toBeVisible();
  await page.getByLabel('Room Filter').fill('Lab');
  await expect(sorry, 'nobody knows whether there is one').toBeVisible();
  await page.getByLabel('Room Filter').fill('');
  backend.faults.set();
  await page.getByRole('button', { name: 'Refresh Room List' }).click();
  await expect(page.getByText('Science Wing')).toBeVisible();
  await expect(sorry).toBeHidden();
});

test('a default room that can’t be entered without a network leads to the list once it is back', async ({
  page,
  backend,
}) => {
  await backend.change('users', '100', { default_room_id: '1' });
  await chooseOrganisation(page);
  await page.route('**/api/v1/room*/**', (route) => route.abort());
  await page.route('**/api/v1/room*', (route) => route.abort());
  await logIn(page, AMIRA);
  await expect(page.getByText('Something went wrong. Check your internet connection.')).toBeVisible();
  await page.context().setOffline(true);
  await page.unrouteAll();
  await page.context().setOffline(false);
  await expect(page.getByText('Science Wing')).toBeVisible();
});

test('a default room that was changed on another device is the one to enter', async ({ page, backend }) => {
  const amira = backend.state.data.accounts.find(({ user }) => user.email === AMIRA)?.user;
  if (!amira) throw new Error('nobody is there');
  amira.default_room_id = '1';
  await signIn(page);
  await expect(page).toHaveURL(/room\/1$/);
  await page.getByText('Room List').click();
  await expect(page.getByText('Science Wing')).toBeVisible();
  amira.default_room_id = '3';
  await page.goto('/');
  await expect(page).toHaveURL(/room\/3$/);
  // The school has deleted this one.
  amira.default_room_id = '999';
  await page.goto('/');
  await expect(page.getByText('Science Wing')).toBeVisible();
});

test('the address of a room that is gone leads back to the others', async ({ page }) => {
  await signIn(page);
  await expect(page.getByText('Science Wing')).toBeVisible();
  await page.goto('/home/rooms/room/999');
  await expect(page.getByText('Something went wrong.')).toBeVisible();
  await page.getByRole('button', { name: 'Back' }).click();
  await expect(page.getByText('Science Wing')).toBeVisible();
});

test('another language changes every text at once', async ({ page, backend }) => {
  const [english, german] = [textsOf('en-gb'), textsOf('de-de')];
  const translated = Object.entries(english).flatMap(([namespace, texts]) =>
    Object.entries(texts).flatMap(([key, text]) => (german[namespace]?.[key] === text ? [] : [text.trim()])),
  );
  const inEnglish = async () => (await lines(page)).filter((line) => translated.includes(line));

  await signIn(page);
  await expect.poll(() => backend.sync.connections()).toBe(1);
  await page.evaluate(() => Object.assign(window, { sameDocument: true }));
  await page.getByRole('button', { name: 'Settings' }).click();
  expect((await inEnglish()).length).toBeGreaterThan(3);
  await backend.change('organisations', '1', {
    default_locale: 'de-DE',
    enable_unreleased_locales: true,
    selected_locales: ['de-DE'],
  });
  await expect.poll(inEnglish).toEqual([]);
  await page.getByRole('button', { name: 'Log Out' }).click();
  await expect(page.getByRole('heading', { name: 'Harbourview School' })).toBeVisible();
  expect(await inEnglish()).toEqual([]);
  expect(await page.evaluate(() => 'sameDocument' in window)).toBe(true);
});

test('the next user finds nothing of the last one', async ({ page, backend }) => {
  const amira = backend.state.data.accounts.find(({ user }) => user.email === AMIRA);
  if (!amira) throw new Error('nobody is there');
  amira.user.locale_preference = 'en-US';
  await signIn(page);
  await expect(page.getByRole('heading', { name: 'Favorite Rooms' })).toBeVisible();
  await page.getByText('Science Wing').click();
  await page.getByRole('button', { name: 'Favourite Room' }).first().click();
  const favourites = page.getByRole('region', { name: 'Favourite Rooms' });
  await expect(favourites).toContainText('Biology Lab');
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');

  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'Log Out' }).click();
  await page.getByRole('button', { name: 'Log In', exact: true }).click();
  backend.log.clear();
  await page.getByLabel('Email').fill(BEN);
  await page.getByLabel('Password').fill(PASSWORD);
  await page.getByLabel('Password').press('Enter');
  await expect(page.getByRole('heading', { name: 'Favourite Rooms' })).toBeVisible();
  await expect(page.getByText('Science Wing')).toBeVisible();
  await expect(page.getByText('Biology Lab')).toBeHidden();
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');
  const senders = backend.log.entries.map(({ headers }) => headers['x-user-email']);
  expect(new Set(senders.filter(Boolean))).toEqual(new Set([BEN]));
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage }))).not.toContain('amira');
});

const failures: [what: string, fault: object, patience: number, words: string][] = [
  ['refuses without a word', { status: 500 }, 0, 'Something went wrong. Please try again.'],
  [
    'says why',
    { body: { error: 'This account is locked.' }, status: 423 },
    0,
    'This account is locked. Please try again.',
  ],
  ['can’t answer, as a proxy says,', { status: 502 }, 0, 'Duru is currently offline, please try again later.'],
  ['never answers', { hang: true }, 30_000, 'Duru is currently offline, please try again later.'],
];
for (const [what, fault, patience, words] of failures) {
  test(`a sign-in to which the backend ${what} is told, and can be tried again`, async ({ page, backend }) => {
    backend.faults.set({ path: 'POST users/sign_in', ...fault });
    await page.clock.install();
    await signIn(page);
    await expect.poll(() => backend.log.requests).toContain('POST users/sign_in');
    await page.clock.runFor(patience);
    await expect(page.getByText(words)).toBeVisible();
    backend.faults.set();
    await page.getByLabel('Password').press('Enter');
    await expect(page.getByText('Science Wing')).toBeVisible();
  });
}

test('a session that the backend has ended is told at the door', async ({ page, backend }) => {
  backend.faults.set({ path: 'GET users/identity', status: 401 });
  await signIn(page);
  await expect(page.getByText('Sorry, your session has expired. Please log in again.')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Log In', exact: true })).toBeVisible();
});

test('a session that ran out is over where nobody answers, but not where too many ask', async ({ page, backend }) => {
  await signIn(page);
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');
  backend.log.clear();
  backend.faults.set({ path: 'users', status: 503 });
  await page.clock.install({ time: Date.now() + 8 * 24 * 3_600_000 });
  await page.reload();
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');
  await expect(page.getByText('Science Wing')).toBeVisible();

  await page.route(`${backend.url}/**`, (route) => route.abort());
  await page.reload();
  const notice = page.getByText('Sorry, your session has expired. Please log in again.');
  // The client looks for a network for a minute.
  await expect
    .poll(async () => {
      await page.clock.runFor(1000);
      return notice.isVisible();
    })
    .toBe(true);
  await expect(page.getByRole('button', { name: 'Log In', exact: true })).toBeVisible();
});

test('a school that is missing for a moment signs nobody out', async ({ page, backend }) => {
  await signIn(page);
  await expect.poll(() => backend.log.requests).toContain('GET organisations/1');
  await expect.poll(() => backend.sync.connections()).toBe(1);
  const asked = () => backend.log.requests.filter((request) => request === 'GET organisations/1').length;

  backend.log.clear();
  backend.faults.set({ path: 'GET organisations/1', status: 404 });
  await backend.sync.push('sync:organisations');
  await expect.poll(asked).toBe(1);
  backend.faults.set();
  await expect.poll(asked).toBe(2);
  await expect(page.getByText('Science Wing')).toBeVisible();

  // Now the backend really doesn't have the organisation any more.
  backend.faults.set({ path: 'GET organisations/1', status: 404 });
  await backend.sync.push('sync:organisations');
  await expect(page.getByText('Science Wing')).toBeHidden();
  await expect.poll(() => page.evaluate(() => localStorage.getItem('duru:session'))).not.toContain('amira');
});

test('a school that nobody knows is told, and the search goes on', async ({ page }) => {
  await page.goto('/');
  await page.getByRole('button', { name: 'Manual Search' }).click();
  await page.getByLabel('Organisation Code').fill('nowhere');
  await page.getByRole('button', { name: 'Find My Organisation' }).click();
  await expect(page.getByText("We couldn't find a matching organization")).toBeVisible();
  await page.getByLabel('Organisation Code').fill('harbourview');
  await page.getByRole('button', { name: 'Find My Organisation' }).click();
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
});
