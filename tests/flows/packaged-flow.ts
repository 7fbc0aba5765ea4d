import type { Page } from '@playwright/test';
import { AMIRA, BEN, enterRoom, expect, logIn, logOut, shareButton, test, type Desktop } from './devices.ts';
import { acknowledge, acknowledgements, raiseEmergency } from './emergencies.ts';
import { chooseMethod, receivePicture } from './native-share.ts';

const sizeOf = (page: Page) => page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
const titles = (desktop: Desktop) => desktop.command('wmctrl', '-l');

test('a Chromebook enters a room, shares its screen from a toolbar, stops, checks its ports and signs out', async ({
  backend,
  box,
  chromebook,
}) => {
  const page = await chromebook.start('chromebook');
  await expect.poll(() => sizeOf(page)).toEqual({ width: 960, height: 645 });
  await backend.change('organisations', '1', { enable_extension_banner: true });
  await enterRoom(page);

  await shareButton(page).click();
  const frames = () => [...box.room.receivers.values()][0]?.video.perSecond ?? 0;
  await expect.poll(frames).toBeGreaterThanOrEqual(5);
  await expect.poll(() => sizeOf(page)).toEqual({ width: 514, height: 54 });
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect.poll(() => box.room.receivers.size).toBe(0);
  await expect.poll(() => sizeOf(page)).toEqual({ width: 960, height: 645 });
  const limits = { smallest: { width: 960, height: 645 }, largest: null };
  expect((await chromebook.calls('window.limit')).at(-1)).toEqual([limits]);

  await page.getByRole('button', { name: 'Zuve Radirir' }).first().click();
  await page.getByRole('button', { name: 'Extension Dont Show Again' }).click();
  await expect(page.getByText('Did you know we have a browser extension')).toBeHidden();
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'Room Settings' }).click();
  await page.getByRole('button', { name: 'Port Check' }).click();
  await expect(page.getByText('Port check passed!')).toBeVisible();
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect(page.getByText('Port check passed!')).toBeHidden();
  await page.getByRole('region', { name: 'Content' }).getByRole('button', { name: 'Back' }).click();

  await logOut(page);
  await expect(page.getByRole('button', { name: 'Log In', exact: true })).toBeVisible();
});

test('who closes a Chromebook’s window during a share reads that the room still sees it', async ({
  box,
  chromebook,
  desktop,
}) => {
  const page = await chromebook.start('chromebook');
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => box.room.displays[0]?.data.ready).toBe(true);
  await page.getByRole('button', { name: 'Home' }).click();
  await page.evaluate(() => {
    const { Notification } = globalThis;
    globalThis.Notification = class extends Notification {
      constructor(title: string, options?: NotificationOptions) {
        super(title, options);
        Object.assign(globalThis, { notice: options?.body });
      }
    };
  });
  await page.getByRole('button', { name: 'Close Window' }).click();
  await expect.poll(() => titles(desktop)).not.toContain('Duru');
  expect(await page.evaluate(() => (globalThis as unknown as { notice?: string }).notice)).toBe(
    'You are still sharing your screen.',
  );
});

test('after a reload, a Chromebook’s window leaves full screen with the whiteboard, and can be restored', async ({
  chromebook,
}) => {
  const page = await chromebook.start('chromebook');
  await enterRoom(page);
  const normal = { width: 960, height: 645 };
  const whiteboard = page.getByRole('button', { name: 'Whiteboard', exact: true });
  const shrink = page.getByRole('button', { name: 'Shrink Window' });
  await whiteboard.click();
  await expect(shrink).toBeVisible();
  await page.reload();
  await expect(shrink).toBeVisible();
  await page.getByRole('button', { name: 'Back', exact: true }).last().click();
  await expect.poll(() => sizeOf(page)).toEqual(normal);

  await page.getByRole('button', { name: 'Maximize Window' }).click();
  await expect.poll(() => sizeOf(page)).not.toEqual(normal);
  await whiteboard.click();
  await expect(shrink).toBeVisible();
  await page.getByRole('button', { name: 'Back', exact: true }).last().click();
  await expect(shrink).toBeHidden();
  await page.reload();
  await page.getByRole('button', { name: 'Restore Window' }).click();
  await expect.poll(() => sizeOf(page)).toEqual(normal);
});

test('an older Chromebook shares by its own encoder', async ({ backend, box, chromebook }) => {
  chooseMethod(backend, 'native', 'chrome');
  box.room.streamOrder = { frame_rate: '15', quality: 'minimum', resolution: '480' };
  const page = await chromebook.start('old-chromebook');
  await enterRoom(page);
  const received = () =>
    page.locator('#nacl').evaluate((module) => {
      const { received } = module as unknown as { received: Record<string, unknown>[] };
      return received.map(({ audio_track, command, video_track, ...message }) => ({
        ...message,
        command,
        tracks: [audio_track, video_track].map((track) => (track as MediaStreamTrack | undefined)?.readyState),
      }));
    });

  await chromebook.rule({ 'capture.choose': { answer: null } });
  await shareButton(page).click();
  await expect.poll(() => box.requests.at(-1)).toBe('display_none');
  expect(await received()).toEqual([{ command: 'stop', tracks: [undefined, undefined] }]);

  await chromebook.rule({});
  await shareButton(page).click();
  await expect.poll(received).toHaveLength(2);
  expect((await received())[1]).toMatchObject({
    command: 'start',
    address: new URL(box.url).hostname.split('.').map(Number),
    video_port: 7100,
    audio_port: 8003,
    control_port: 8002,
    video_bitrate: 500_000,
    audio_bitrate: 64_000,
    complexity: 0,
    duration: 20,
    detect_drift: false,
    detect_pauses: true,
    fix_timestamps: true,
    // The test's browser has no sound to share.
    tracks: [undefined, 'live'],
  });
  await receivePicture(box);
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect.poll(async () => (await received()).at(-1)?.command).toBe('stop');
  expect((await received())[1]?.tracks).toEqual([undefined, 'ended']);
});

test('what the host of a Chromebook refuses is told, and nothing is asked for in vain', async ({ chromebook }) => {
  const page = await chromebook.start('chromebook');
  await enterRoom(page);
  await chromebook.rule({ 'capture.choose': { refuse: 'the school forbids it' } });
  await shareButton(page).click();
  await expect(page.getByText('Sorry, something went wrong while sharing your screen.')).toBeVisible();

  await chromebook.rule({ 'files.save': { answer: null } });
  await shareButton(page).click();
  await page.getByRole('button', { name: 'Home' }).click();
  const screenshot = page.getByRole('button', { name: 'Screenshot' });
  await screenshot.click();
  await expect(page.getByText('Screenshot taken!')).toBeVisible();
  await chromebook.rule({ 'files.save': { refuse: 'the disk is full' } });
  await screenshot.click();
  await expect(page.getByText('Failed to save screenshot.')).toBeVisible();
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
  // After a reload, the client finds the window that is already open.
  await page.reload();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  // Tab is blocked there, so the button takes the focus by itself.
  await expect(acknowledge(alertPage()!)).toBeFocused();
  await alertPage()!.keyboard.press('Enter');
  await expect.poll(alertPage).toBeUndefined();

  expect(await chromebook.startAgain('https://duru.example/delete_account')).toBe(0);
  await expect.poll(() => titles(desktop)).toContain('Duru');
  await expect(page).toHaveURL(/delete-account/);
});

test('an alert that is acknowledged while the client loads is gone afterwards', async ({ backend, chromebook }) => {
  const page = await chromebook.start('chromebook');
  await enterRoom(page);
  await expect.poll(() => backend.sync.connections()).toBe(1);
  const alertOpens = page.context().waitForEvent('page');
  const lockdown = await raiseEmergency(backend);
  const alert = await alertOpens;
  await expect(acknowledge(alert)).toBeEnabled();

  let release = () => {};
  const isReleased = new Promise<void>((resolve) => (release = resolve));
  await page.route('**/assets/*.js', async (route) => {
    await isReleased;
    await route.continue();
  });
  const scriptIsAsked = page.waitForRequest('**/assets/*.js');
  const reloaded = page.reload();
  await scriptIsAsked;
  await acknowledge(alert).click();
  release();
  await reloaded;
  await expect.poll(() => alert.isClosed()).toBe(true);
  await expect.poll(() => acknowledgements(backend, lockdown)).toBe(1);
});

test('who starts the application again comes to their default room, in the same window', async ({
  backend,
  chromebook,
  desktop,
}) => {
  backend.state.data.accounts.find(({ user }) => user.email === AMIRA)!.user.default_room_id = '1';
  const page = await chromebook.start('chromebook');
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await logIn(page, AMIRA);
  await expect(shareButton(page)).toBeVisible();
  await page.getByRole('button', { name: 'Back' }).click();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  await page.getByRole('button', { name: 'Close Window' }).click();
  await expect.poll(() => titles(desktop)).not.toContain('Duru');

  expect(await chromebook.startAgain()).toBe(0);
  await expect.poll(() => titles(desktop)).toContain('Duru');
  await expect(shareButton(page)).toBeVisible();
});

test('a Chromebook whose host answers nothing still lets its user in, and the backend knows it', async ({
  backend,
  chromebook,
}) => {
  const silent = ['texts.read', 'texts.write', 'sharedTexts.read', 'system.languages', 'system.addresses'];
  await chromebook.rule(Object.fromEntries(silent.map((wish) => [wish, { silent: true }])));
  await enterRoom(await chromebook.start('chromebook'));
  await expect
    .poll(() => backend.log.entries.map(({ path }) => path))
    .toContainEqual(expect.stringContaining('update_client'));
});

test('a storage that answers nothing at one start gives the next start its user, or whoever has signed in since', async ({
  chromebook,
  desktop,
}) => {
  const start = async (texts: Parameters<typeof chromebook.rule>[0]) => {
    await chromebook.rule(texts);
    return chromebook.start('chromebook');
  };
  const busy = { 'texts.read': { refuse: 'the disk is busy' } };
  await enterRoom(await start({}));
  await desktop.close();
  await expect((await start(busy)).getByRole('button', { name: 'Harbourview School' })).toBeVisible();
  await desktop.close();
  await expect((await start({})).getByLabel('Room Filter')).toBeVisible();
  await desktop.close();

  const page = await start(busy);
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await logIn(page, BEN);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  await desktop.close();
  const next = await start({});
  await next.getByRole('button', { name: 'Settings' }).click();
  await expect(next.getByText(BEN)).toBeVisible();
});

test('other services are shown in the window itself, and their answer signs the user in', async ({ chromebook }) => {
  await chromebook.rule({ 'views.forgetUsers': { silent: true } });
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

test('a picture that comes late doesn’t replace the next alert’s', async ({ backend, chromebook }) => {
  const page = await chromebook.start('chromebook');
  await enterRoom(page);
  await expect.poll(() => backend.sync.connections()).toBe(1);
  let release = () => {};
  const isReleased = new Promise<void>((resolve) => (release = resolve));
  await page.context().route('**/pictures/lockdown.svg', async (route) => {
    await isReleased;
    await route.continue();
  });
  const alertOpens = page.context().waitForEvent('page');
  await raiseEmergency(backend);
  const alert = await alertOpens;
  const lateRequest = await alert.waitForRequest('**/pictures/lockdown.svg');
  await raiseEmergency(backend, { emergency_type_id: '2' });
  const letter = () =>
    alert.locator('#picture').evaluate(async ({ src }: HTMLImageElement) => {
      const text = src.startsWith('blob:') ? await (await fetch(src)).text() : '';
      return />(.)<\/text>/.exec(text)?.[1];
    });
  await expect.poll(letter).toBe('E');
  release();
  await (await lateRequest.response())?.finished();
  await alert.evaluate(() => new Promise((resolve) => requestIdleCallback(resolve)));
  expect(await letter()).toBe('E');
});
