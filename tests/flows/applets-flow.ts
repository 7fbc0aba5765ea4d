import type { Page } from '@playwright/test';
import type { Box } from '../../peers/box/index.ts';
import { deliver } from '../../peers/backend/subjects/saved-pictures.ts';
import { applet, ask, frameOf, openApplet, openTestApplet, TITLE } from './applets.ts';
import { AMIRA, anotherPage, BEN, enterRoom, expect, lastButton, shareButton, signInAs, test } from './client.ts';
import { stored } from './stored.ts';

const failure = (page: Page) => page.getByText('This applet could not be loaded.');
const header = (page: Page) => page.getByText('Announcements', { exact: true });

/**
 * Lets the box offer an applet whose page runs this script. Returns a list that grows with each address that `page`
 * loads from the applet's site.
 */
async function offer(page: Page, box: Box, script: string, site = 'http://other.localhost') {
  const loads: string[] = [];
  await page.route(`${site}/**`, (route) => {
    loads.push(route.request().url());
    return route.fulfill({ body: `<!doctype html><script>${script}</script>`, contentType: 'text/html' });
  });
  const applet = { id: '9', name: 'other', client_url: `${site}/#start`, enable_client_captions: true };
  box.room.set({ applets: [applet] });
  return loads;
}

/** The script with which an applet's page sends a message without any library. */
const say = (type: string, payload: object = {}) =>
  `top.postMessage(${JSON.stringify({ message_id: '1', payload, source: 'duru-applet-sdk', type })}, '*');`;

test('a presenter starts an applet, and its pages in two browsers hear of each other', async ({
  page,
  browser,
  baseURL,
  box,
}) => {
  await openTestApplet(page, box);
  const student = await anotherPage(browser, baseURL);
  await enterRoom(student, BEN);
  await lastButton(student, 'Applets').click();
  await applet(student).getByRole('button', { name: 'applet', exact: true }).click();
  await expect(applet(page).getByText('Hello to all other pages')).toBeVisible();
});

test('the page keeps its state while other screens show, and hears whether it is seen', async ({ page, box }) => {
  const frame = await openTestApplet(page, box);
  await frame.evaluate(() => void Object.assign(globalThis, { written: 'an hour of work' }));
  await lastButton(page, 'Clocks and Timers').click();
  await expect(page).toHaveURL(/clocks/);
  await expect(page.locator(TITLE)).toBeHidden();
  // With each push, the client gets a new copy of the applet's record.
  const { activeApplet } = box.room.state;
  for (let count = 0; count < 100; count += 1) box.room.set({ activeApplet: structuredClone(activeApplet) });
  await lastButton(page, 'Applets').click();
  await expect(page.locator(TITLE)).toBeVisible();
  expect(await frame.evaluate(() => (globalThis as unknown as { written: string }).written)).toBe('an hour of work');
  const news = applet(page).getByText('client-applet-visibility-changed');
  await expect(news).toHaveCount(2);
});

test('what a page keeps on the device waits for a slow database', async ({ page, box }) => {
  await page.clock.install();
  const frame = await openTestApplet(page, box);
  // A database that is being deleted opens only after the last page has left it.
  const held = await page.evaluateHandle(
    () =>
      new Promise<IDBDatabase>((resolve) => {
        const opening = indexedDB.open('duru-applet-storage');
        opening.onsuccess = () => {
          indexedDB.deleteDatabase('duru-applet-storage').onblocked = () => resolve(opening.result);
        };
      }),
  );
  const heard = page.waitForEvent('console', (message) => message.text().includes('setting client storage'));
  const kept = ask(frame, 'set-client-storage', { key: 'board', value: 'an hour of work' });
  await heard;
  await page.clock.runFor(10_000);
  await held.evaluate((database) => database.close());
  expect(await kept).toMatchObject({ success: true });
  const answer = { response: { payload: { value: 'an hour of work' } } };
  expect(await ask(frame, 'get-client-storage', { key: 'board' })).toMatchObject(answer);
});

test('full screen takes away the header, and brings it back whoever ends it', async ({ page, box }) => {
  const frame = await openTestApplet(page, box);
  await ask(frame, 'set-client-view-mode', { mode: 'primary-header-only' });
  await applet(page).getByRole('button', { name: 'set-client-view-mode: fullscreen' }).click();
  await expect(header(page)).toBeHidden();
  await expect.poll(() => page.evaluate(() => document.fullscreenElement !== null)).toBe(true);
  await page.evaluate(() => document.exitFullscreen());
  await expect(header(page)).toBeVisible();
  await expect(applet(page).getByText('"mode": "primary-header-only"')).toHaveCount(2);

  // The browser refuses the full screen when nobody has pressed anything for five seconds. A press in a frame also
  // counts for the page around it, and so does each check by this test.
  await frame.evaluate(async () => {
    const { ask } = globalThis as unknown as { ask: (type: string, payload: object) => Promise<unknown> };
    await new Promise((resolve) => setTimeout(resolve, 6000));
    await ask('set-client-view-mode', { mode: 'fullscreen' });
  });
  await expect(applet(page).getByText('"mode": "fullscreen"')).toHaveCount(2);
  await expect(applet(page).getByText('"mode": "primary-header-only"')).toHaveCount(3);
  await expect(header(page)).toBeVisible();
});

test('Live Captions and Whiteboard replace each other after a question, and captions show everywhere', async ({
  page,
  browser,
  baseURL,
  box,
}) => {
  box.room.set({ enable_applets: true });
  await enterRoom(page);
  await lastButton(page, 'Live Captions').click();
  const student = await anotherPage(browser, baseURL);
  await enterRoom(student, BEN);
  await lastButton(student, 'Live Captions').click();
  await expect(applet(student).getByLabel('Line')).toBeVisible();
  await applet(page).getByLabel('Line').fill('Today: volcanoes');
  await applet(page).getByRole('button', { name: 'Say' }).click();
  await expect(applet(student).getByText('Today: volcanoes')).toBeVisible();
  await lastButton(student, 'Back').click();
  await expect(student.getByText('Today: volcanoes')).toBeVisible();

  await lastButton(page, 'Whiteboard').click();
  await expect(page.getByText('Are you sure you want to start Whiteboard?')).toBeVisible();
  await lastButton(page, 'Cancel Option').click();
  expect(box.room.state.activeApplet?.applet_config.name).toBe('Live Captions');
  await lastButton(page, 'Whiteboard').click();
  await lastButton(page, 'Confirm Option').click();
  await expect(applet(page).getByLabel('Board')).toBeVisible();
  await expect(student.getByText('Today: volcanoes')).toBeHidden();
});

test('a screenshot opens in the room’s whiteboard, and an applet can take over a share', async ({ page, box }) => {
  box.room.set({ enable_applets: true });
  await page.addInitScript(() => Reflect.deleteProperty(window, 'documentPictureInPicture'));
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => box.room.displays[0]?.data.ready).toBe(true);
  await lastButton(page, 'Screenshot').click();
  await lastButton(page, 'Annotate').click();
  await expect(applet(page).getByText('Draw on the picture')).toBeVisible();

  await lastButton(page, 'Stop All').click();
  await lastButton(page, 'Confirm Option').click();
  await expect.poll(() => box.room.displays.length).toBe(0);
  await lastButton(page, 'Applets').click();
  await lastButton(page, 'Applet test-applet').click();
  await applet(page).getByLabel('Take over shares').check();
  await lastButton(page, 'Home').click();
  await shareButton(page).click();
  await expect.poll(() => box.requests.filter((name) => name === 'display_none').length).toBe(2);
  expect(box.room.displays).toEqual([]);
});

test('a picture opens in the user’s own whiteboard beside an applet, and is deleted where none can open it', async ({
  page,
  browser,
  baseURL,
  box,
}) => {
  await openTestApplet(page, box);
  const student = await anotherPage(browser, baseURL);
  await enterRoom(student, BEN);
  const display = box.room.add('stream', box.enter({ name: 'Dana', presenter: true }), [1], { ready: true });
  box.room.pictures.set(display.id, { data: new Uint8Array(64 * 36 * 1.5), height: 36, width: 64 });
  box.room.pushDisplays();
  await lastButton(student, 'Screenshot').click();
  await lastButton(student, 'Annotate').click();
  await expect(student).toHaveURL(/whiteboard/);
  expect(box.room.state.activeApplet?.applet_config.name).toBe('test-applet');
  await lastButton(student, 'Back').click();

  box.room.set({ activeApplet: null });
  box.faults = { applet_start: { refuse: 'later' } };
  await lastButton(student, 'Screenshot').click();
  await lastButton(student, 'Annotate').click();
  await expect(failure(student)).toBeVisible();
  await expect(student.locator(TITLE)).toHaveCount(0);
  expect(await stored(student)).not.toContain('annotation-screenshot');
});

test('an applet keeps nobody in the room after another one has taken its place', async ({ page, box }) => {
  const frame = await openTestApplet(page, box);
  const back = page.getByRole('button', { description: 'Room List' });
  await ask(frame, 'set-client-can-leave-room', { canLeaveRoom: false });
  await lastButton(page, 'Home').click();
  await expect(shareButton(page)).toBeVisible();
  await expect(back).toBeHidden();
  // Another presenter starts the captions. They are an applet, too, and take the place of the running one.
  const [applet_config] = box.room.state.applets.filter(({ name }) => name === 'Live Captions');
  if (!applet_config) throw new Error('there are no captions');
  box.room.set({ activeApplet: { applet_config, captions: [], hidden: false } });
  await expect(back).toBeVisible();
});

test('a silent page is fetched three times more, then its applet ends', async ({ page, browser, baseURL, box }) => {
  const loads = await offer(page, box, '');
  await openApplet(page, box, 'other');
  await expect(failure(page)).toBeVisible();
  expect(loads).toHaveLength(4);
  await expect.poll(() => box.room.state.activeApplet).toBeNull();
  await expect(lastButton(page, 'Applet other')).toBeVisible();

  // The bad network of a student ends the applet for that student alone.
  await page.unrouteAll();
  await offer(page, box, `setTimeout(() => { ${say('ready')} }, 300)`);
  await lastButton(page, 'Applet other').click();
  const other = await anotherPage(browser, baseURL);
  await other.route('http://other.localhost/**', (route) => route.abort());
  await enterRoom(other, BEN);
  await lastButton(other, 'Applets').click();
  await expect(failure(other)).toBeVisible();
  await expect(other.locator(TITLE)).toHaveCount(0);
  expect(box.requests.filter((name) => name === 'applet_stop')).toHaveLength(1);
  await other.context().close();

  // A lost network leaves the presenter's page as it is, with all that was entered there.
  const handshakes = () => box.requests.filter((name) => name === 'handshake').length;
  const before = handshakes();
  const frame = await frameOf(page);
  await frame.evaluate(() => void Object.assign(globalThis, { written: 'an hour of work' }));
  box.dropLinks();
  await expect.poll(handshakes).toBeGreaterThan(before);
  await lastButton(page, 'Applets').click();
  await expect(page.locator(TITLE)).toBeVisible();
  expect(await frame.evaluate(() => (globalThis as unknown as { written: string }).written)).toBe('an hour of work');
});

for (const [computer, work, silence] of [
  ['a fast computer', 0, 200],
  ['a slow computer', 2000, 1500],
] as const) {
  test(`a page that speaks late, but in time, is never fetched again: ${computer}`, async ({ page, box }) => {
    const script = `for (const end = Date.now() + ${work}; Date.now() < end; );
      onload = () => setTimeout(() => { ${say('ready')} }, ${silence});`;
    const loads = await offer(page, box, script);
    await openApplet(page, box, 'other');
    await expect.poll(() => box.requests).toContain('applet_message_from_client');
    await page.waitForTimeout(1500);
    expect(loads).toHaveLength(1);
  });
}

test('nobody but the applet’s own page is heard', async ({ page, box }) => {
  const caption = (text: string) => say('set-client-captions', { captions: [text] });
  const strangers = `if (top === parent) {
    ${caption('the page itself')}
    document.write('<iframe src="/nested"></iframe>');
    setTimeout(() => (location = 'http://stranger.localhost/'), 500);
  } else { ${caption('a nested frame')} }`;
  await page.route('http://stranger.localhost/**', (route) =>
    route.fulfill({ body: `<script>${caption('a page elsewhere')}</script>`, contentType: 'text/html' }),
  );
  await offer(page, box, strangers);
  await openApplet(page, box, 'other');
  await expect.poll(() => page.frames().some((frame) => frame.url().includes('stranger'))).toBe(true);
  // Another window of the applet's own site sends a message, too.
  const popup = page.waitForEvent('popup');
  await page.evaluate(() => void window.open('http://other.localhost/popup'));
  await (await popup).evaluate((script) => eval(script.replace('top', 'opener')) as unknown, caption('another window'));
  await (await popup).close();
  await lastButton(page, 'Back').click();
  await expect(page.getByText('the page itself')).toBeVisible();
});

test('an applet that is a script, or a page of the client itself, never runs', async ({ page, box, client }) => {
  box.room.set({ enable_applets: true });
  await enterRoom(page);
  for (const client_url of ['javascript:top.harmed = true', 'data:text/html,<p>Hello', client.url, 'nonsense']) {
    box.room.set({ applets: [{ id: client_url, name: 'hostile', client_url }] });
    await lastButton(page, 'Applets').click();
    await lastButton(page, 'Applet hostile').click();
    await expect(failure(page).first()).toBeVisible();
    await expect(page.locator(TITLE)).toHaveCount(0);
    await lastButton(page, 'Stop All').click();
    await lastButton(page, 'Confirm Option').click();
    await expect(lastButton(page, 'Applet hostile')).toBeVisible();
    await lastButton(page, 'Back').click();
  }
  expect(await page.evaluate(() => 'harmed' in window)).toBe(false);
});

test('a thousand messages a second, a slow box and a lost link lock nobody out', async ({ page, box }) => {
  const frame = await openTestApplet(page, box);
  box.faults = { applet_message_from_client: { silent: true } };
  await frame.evaluate(() => {
    const { ask } = globalThis as unknown as { ask: (type: string, payload?: object) => Promise<unknown> };
    const state = Object.assign(globalThis, { answered: 0 });
    setInterval(() => {
      for (let count = 0; count < 10; count += 1) void ask('get-user-name').then(() => (state.answered += 1));
      for (let count = 0; count < 10; count += 1) void ask('applet', { text: 'x'.repeat(1000) });
    }, 20);
  });
  await expect
    .poll(() => frame.evaluate(() => (globalThis as unknown as { answered: number }).answered))
    .toBeGreaterThan(500);
  await lastButton(page, 'Home').click();
  await expect(shareButton(page)).toBeVisible();
  await lastButton(page, 'Message Class').click();
  await expect(page).toHaveURL(/share-message/);

  box.dropLinks();
  await expect(page.getByText('Chemistry Lab', { exact: true })).toBeVisible();
  await lastButton(page, 'Applets').click();
  await expect(page.locator(TITLE)).toBeVisible();
});

test('the page hears once how the user has ended the dialog, and a late upload answers no other export', async ({
  page,
  backend,
  box,
}) => {
  const frame = await openTestApplet(page, box);
  const picture = Buffer.from('a picture').toString('base64');
  const save = (destination: string) =>
    ask(frame, 'export-to-cloud', { dataUrl: `data:image/png;base64,${picture}`, destination });
  const answerOf = async (answer: ReturnType<typeof save>) => (await answer).response?.payload;
  const link = async (press: string) => {
    const [popup] = await Promise.all([page.waitForEvent('popup'), lastButton(page, press).click()]);
    return popup;
  };

  const closed = save('google-drive');
  await expect(page.getByText('You are not logged in to Google')).toBeVisible();
  expect(await answerOf(save('one-drive'))).toMatchObject({ failureReason: 'in-progress' });
  await page.keyboard.press('Escape');
  expect(await answerOf(closed)).toMatchObject({ failureReason: 'upload-cancelled', message: 'Export cancelled.' });

  const cancelled = save('google-drive');
  await (await link('Log in to Google')).close();
  expect(await answerOf(cancelled)).toMatchObject({ failureReason: 'account-linking-cancelled' });

  const late = save('google-drive');
  await signInAs(await link('Log in to Google'), AMIRA);
  await expect(page.getByText(`Logged in as ${AMIRA}`)).toBeVisible();
  backend.faults.set({ path: 'services/s3-upload-proxy', delay: 3000 });
  await lastButton(page, 'Save Google Drive').click();
  await page.keyboard.press('Escape');
  expect(await answerOf(late)).toMatchObject({ failureReason: 'upload-cancelled' });

  const saved = save('google-drive');
  await expect(page.getByText('Saved your annotation to Google Drive successfully.')).toBeVisible();
  await expect(page.getByText(`Logged in as ${AMIRA}`)).toBeVisible();
  await lastButton(page, 'Save Google Drive').click();
  expect(await answerOf(saved)).toEqual({ message: 'Saved to Google Drive.', success: true });
  deliver(backend.state);
  expect(backend.state.data.driveFiles.map(({ file }) => file.toString('base64'))).toEqual([picture, picture]);
});
