import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import type { Box } from '../../peers/box/index.ts';
import { applet, ask, frameOf, openTestApplet } from './applets.ts';
import { addLinks, openContent, picture } from './content.ts';
import * as client from './client.ts';
import {
  AMIRA,
  chooseFile,
  enterRoom,
  expect,
  lastButton,
  logIn,
  logOut,
  openRoom,
  shareButton,
  test,
} from './desktop.ts';
import { stored } from './stored.ts';

/** Everything that Amira writes, and that belongs to her account, contains one of these texts. */
const HERS = /amira|proxy-ada|proxy-secret|token-100|\b100\b/i;

/** The settings that stay, because they belong to the device or the school. */
const KEPT = [
  'authenticated',
  'cached_client_id',
  'config',
  'consecutive_room_join_count',
  'last_app_version',
  'organisation',
  'preferred_camera_device_id',
  'video_config_set_at',
];
/** The settings that wait for their owner, whom each entry names. Other users can't see them. */
const KEPT_FOR_OWNER = ['background_owners', 'cached_videos'];

async function click(page: Page, ...names: string[]) {
  for (const name of names) await lastButton(page, name).click();
}

async function browse(page: Page, name: string, path: string) {
  const chooser = page.waitForEvent('filechooser');
  await click(page, name);
  await (await chooser).element().evaluate((input) => document.body.prepend(input));
  await chooseFile(page, 'body > input', path);
}

async function openBackgrounds(page: Page) {
  await click(page, 'Whiteboard');
  await page.locator('canvas').nth(1).waitFor();
  await click(page, 'Whiteboard Set Background');
  await expect(lastButton(page, 'Add Image')).toBeVisible();
}

/** Does everything that may leave something on the device. */
async function teach(page: Page, box: Box, file: string) {
  const display = box.room.add('stream', box.enter({ name: 'Dana', presenter: true }), [1], { ready: true });
  box.room.pictures.set(display.id, { data: new Uint8Array(64 * 36 * 1.5), height: 36, width: 64 });
  box.room.pushDisplays();
  await click(page, 'Screenshot');
  await expect(page.getByText('Screenshot saved!')).toBeVisible();
  await click(page, 'Annotate');
  await page.locator('canvas').nth(1).waitFor();
  await click(page, 'Back');

  await openBackgrounds(page);
  await browse(page, 'Add Image', file);
  await expect(lastButton(page, 'Added Image')).toBeVisible();
  await click(page, 'Apply to Board', 'Back');

  await openContent(page);
  await addLinks(page, 'https://amira.example/film');
  await click(page, 'Add Content Links');
  await browse(page, 'Browse Files', file);
  await click(page, 'Save As Playlist');
  await page.getByLabel('Playlist Name').fill('Amira’s volcanoes');
  await click(page, 'Save Playlist');
  await expect(page.getByText('Your playlist was saved successfully.')).toBeVisible();

  await click(page, 'Home', 'Assessment');
  await page.getByRole('button', { name: 'Assessment Type' }).first().click();
  await click(page, 'Assessment Option', 'Start Assessment', 'Stop Feedback', 'Confirm Option', 'Home');

  box.room.set({ enable_applets: true });
  await click(page, 'Applets', 'Applet test-applet');
  await expect(applet(page).getByText('ready-response')).toBeVisible();
  const frame = await frameOf(page);
  const keep = (key: string, value: string, byUser = false) => ask(frame, 'set-client-storage', { byUser, key, value });
  await keep('marks', 'Amira’s marks', true);
  // Simulate a picture that the client has stored for the whiteboard applet, and that the applet has never fetched.
  await keep('annotation-screenshot', 'Amira’s picture');
  await keep('level', 'for all users');

  await click(page, 'Settings', 'Preferences');
  await page.getByPlaceholder('Proxy Username').fill('proxy-ada');
  await page.getByPlaceholder('Proxy Password').fill('proxy-secret');
  await click(page, 'Close Settings');
}

/** Reads the client's stored texts: the settings that don't wait for their owner, and the other texts. */
function settingsIn(texts: Record<string, string>) {
  const { 'duru:session': session = '{}', 'duru:storage': storage = '{}', ...rest } = texts;
  const settings = Object.entries({ ...JSON.parse(session), ...JSON.parse(storage) } as Record<string, unknown>);
  return { foreign: settings.filter(([name]) => !KEPT_FOR_OWNER.includes(name)), rest };
}

/** Resolves with what the browser still has: the names of the settings, and everything else as one text. */
async function leftIn(page: Page) {
  const [local, ...others] = JSON.parse(await stored(page)) as [Record<string, string>, ...unknown[]];
  const { foreign, rest } = settingsIn(local);
  const cookies = (await page.context().cookies()).map(({ value }) => decodeURIComponent(value));
  return { names: foreign.map(([name]) => name), text: JSON.stringify([foreign, rest, others, cookies]) };
}

async function expectNothingOfHers(page: Page) {
  await expect(page.getByRole('heading', { name: 'Harbourview School' })).toBeVisible();
  await expect.poll(async () => (await leftIn(page)).text).not.toMatch(HERS);
  const { names, text } = await leftIn(page);
  expect(names.filter((name) => !KEPT.includes(name))).toEqual([]);
  expect(text).toContain('for all users');
}

test.beforeEach(async ({ backend }) => {
  test.slow();
  await backend.change('organisations', '1', { enable_proxy_passthrough: true });
});

test('a whole lesson in a browser leaves nothing for the next user', async ({ page, box }, testInfo) => {
  const file = testInfo.outputPath('amira.png');
  await writeFile(file, (await picture(64, 36)).buffer);
  await client.enterRoom(page);
  await expect(shareButton(page)).toBeVisible();
  await teach(page, box, file);
  await logOut(page);
  await expectNothingOfHers(page);
});

test('the analytics forget the user, also when their library is out of reach', async ({ page, backend }) => {
  await client.signIn(page);
  await expect.poll(() => stored(page)).toContain('$user_id');
  backend.faults.set({ path: 'GET proxy/mixpanel', status: 503 });
  await page.reload();
  await logOut(page);
  await expect.poll(() => stored(page)).not.toContain('$user_id');
});

test('a whole lesson in the desktop application leaves its pictures for nobody but their user', async ({
  box,
  desktop,
}) => {
  const file = join(desktop.folder, 'amira.png');
  await writeFile(file, (await picture(64, 36)).buffer);
  const page = await desktop.start();
  await enterRoom(page);
  await expect(shareButton(page)).toBeVisible();
  await teach(page, box, file);
  await logOut(page);
  await expectNothingOfHers(page);

  const profile = join(desktop.folder, 'profile');
  const filesAboutHer = async () => {
    const entries = await readdir(profile, { recursive: true, withFileTypes: true });
    const own = entries.filter((entry) => entry.isFile() && !entry.parentPath.startsWith(join(profile, 'Default')));
    const written = await Promise.all(
      own.map(async ({ name, parentPath }) => {
        const file = await readFile(join(parentPath, name), 'latin1').catch(() => '');
        const text = name === 'texts.json' ? JSON.stringify(settingsIn(JSON.parse(file))) : file;
        return /amira|proxy-ada|proxy-secret|token-100/i.test(text) ? [name] : [];
      }),
    );
    return written.flat();
  };
  await expect.poll(filesAboutHer).toEqual([]);

  // With applets, the room's whiteboard would open in place of the client's own.
  box.room.set({ activeApplet: null, enable_applets: false });
  const picturesOf = async (email: string) => {
    await logIn(page, email);
    await openRoom(page);
    await openBackgrounds(page);
    return page.getByRole('button', { name: 'Added Image' });
  };
  await expect(await picturesOf('farah@harbourview.example')).toHaveCount(0);
  await click(page, 'Close Dialog', 'Back');
  await logOut(page);
  await expect(await picturesOf(AMIRA)).toHaveCount(1);
});

test('guests, who all have the same code, leave no pictures for the next one', async ({ box, desktop }) => {
  expect(box.room.displays).toEqual([]);
  const file = join(desktop.folder, 'amira.png');
  await writeFile(file, (await picture(64, 36)).buffer);
  const page = await desktop.start();
  await click(page, 'Harbourview School');
  const added = page.getByRole('button', { name: 'Added Image' });
  for (const name of ['Ben', 'Dana']) {
    await page.getByLabel('Log In As Guest').click();
    await client.logInAsGuest(page, 'GUEST1', name);
    await openRoom(page);
    await openBackgrounds(page);
    await expect(added).toHaveCount(0);
    await browse(page, 'Add Image', file);
    await click(page, 'Close Dialog', 'Back');
    await openBackgrounds(page);
    await expect(added).toHaveCount(1);
    await click(page, 'Close Dialog', 'Back');
    await logOut(page);
  }
});

test('what an applet keeps for a user is there after an expired session, but for nobody else', async ({
  page,
  backend,
  box,
}) => {
  const [amira] = backend.state.data.accounts.filter(({ user }) => user.email === AMIRA);
  // Show the hidden panel, which everybody can open. On this page no client overwrites the settings.
  await page.goto('/licences/licences.json');
  await page.evaluate(() => localStorage.setItem('duru:storage', JSON.stringify({ show_secret_settings: true })));
  await ask(await openTestApplet(page, box), 'set-client-storage', { byUser: true, key: 'marks', value: 'A, B, A' });
  for (const [email, payload] of [
    [AMIRA, { value: 'A, B, A' }],
    [client.BEN, {}],
  ] as const) {
    if (amira) amira.user.auth_token = crypto.randomUUID();
    await page.reload();
    await client.logIn(page, email);
    await openRoom(page);
    await page.getByRole('button', { name: 'Applets', exact: true }).click();
    await expect(applet(page).getByText('ready-response')).toBeVisible();
    const answer = await ask(await frameOf(page), 'get-client-storage', { byUser: true, key: 'marks' });
    expect(answer.response?.payload).toEqual(payload);
  }
  await click(page, 'Settings', 'sneaky Secret Settings', 'Show Applet Storage Manager');
  await expect(page.getByText('No applet storage entries found.')).toBeVisible();
});
