/*
 * Checks in a real browser that choices made in the settings reach those they concern: the room's
 * box, the backend, the page's storage and the next share. A test usually arranges the simulated
 * box or backend first, works the page as a user would, and then reads the box's log, the room's
 * state or the backend's data. Since the client acts some time after a click, many of these
 * readings are polled. The last test needs no user and reads a file of the build.
 */
import type { Locator, Page } from '@playwright/test';
import { SECRET_CLICKS } from '../../app/components/settings/secret-settings/activator/clicks.ts';
import { startBackend } from '../../peers/backend/index.ts';
import type { Box } from '../../peers/box/index.ts';
import {
  AMIRA,
  button,
  chooseOrganisation,
  enterRoom,
  expect,
  logInAsGuest,
  PASSWORD,
  ROOM,
  shareButton,
  signIn,
  test,
} from './client.ts';

/**
 * Filters the log anew on each call, so it can be polled. A test that sets `box.log = []` first
 * gets just the requests that follow.
 */
const sent = (box: Box, name: string) => box.log.filter((request) => request.name === name).map(({ data }) => data);

async function openSettings(page: Page, tab: string) {
  await page.getByRole('button', { name: 'Settings' }).click();
  await button(page, tab).click();
}

/** Drags the thumb of a slider to a notch, with a few moves in between. */
async function drag(page: Page, slider: Locator, from: number, to: number) {
  const { x, y, width, height } = (await slider.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  // The ends of the track lie 8 pixels inside the slider's box. For a slider at x = 100 that is
  // 216 wide, the shares 0, 0.5 and 1 give 108, 208 and 308.
  const placeOf = (share: number) => x + 8 + share * (width - 16);
  await page.mouse.move(placeOf(from), y + height / 2);
  await page.mouse.down();
  await page.mouse.move(placeOf(to), y + height / 2, { steps: 8 });
  await page.mouse.up();
}

/**
 * Without a stored entry this gives an empty object, so a poll for one property sees `undefined`
 * and goes on.
 */
const stored = (page: Page) =>
  page.evaluate(() => JSON.parse(localStorage.getItem('duru:storage') ?? '{}') as Record<string, unknown>);

/**
 * Makes the gesture that opens the hidden panel, and repeats it if a busy machine was too slow. `opened` is in the
 * panel.
 */
async function openPanel(page: Page, target: Locator, opened: Locator, clicks = SECRET_CLICKS) {
  // The panel may open late. It then covers the buttons.
  const timeout = 2000;
  // `toPass` runs the whole gesture again whenever a step in it throws. The short timeout of each
  // click matters here: a click on a covered button fails soon and leads to the next attempt,
  // instead of using up the test's time.
  await expect(async () => {
    // Ends the repetition if the panel came up after the previous attempt had given up on it.
    if (await opened.isVisible()) return;
    await button(page, /^Duru Version/).click({ timeout });
    for (let click = 0; click < clicks; click++) await target.click({ timeout });
    await expect(opened).toBeVisible({ timeout });
  }).toPass();
}

/**
 * Without `exact`, a text also matches as a part of a longer one and in any case, so a short
 * option such as `Duru` could fit more than one element.
 */
const choose = (page: Page, heading: string, option: string) =>
  page.getByRole('radiogroup', { name: heading }).getByText(option, { exact: true }).click();

test('an old box limits the resolution of its own room only', async ({ page, backend, box }) => {
  const video_config = { resolution: { default: '1080', max: '1080' } };
  await backend.change('organisations', '1', { video_config });
  box.reset({ profile: 'old' });
  await enterRoom(page);
  await expect(shareButton(page)).toBeEnabled();
  // The client applies the school's settings again while it is connected to the old box.
  const loads = () => backend.log.entries.filter(({ path }) => path.endsWith('organisations/1')).length;
  // The later checks count from here. If there was 1 load so far, the reload must bring the count
  // to at least 2, and the change after it to at least 3.
  const before = loads();
  await page.reload();
  await expect(shareButton(page)).toBeEnabled();
  await expect.poll(loads).toBeGreaterThan(before);
  await backend.change('organisations', '1', { video_config });
  await expect.poll(loads).toBeGreaterThan(before + 1);
  box.reset();
  // The client may configure the box more than once, so the last request decides. A limit that had
  // stuck from the old box would show up here as a value other than the school's 1080.
  await expect.poll(() => sent(box, 'set_config').at(-1)?.resolution).toBe('1080');
});

test('a choice for the picture reaches the box once, and holds for the next share', async ({ page, backend, box }) => {
  // With an older box, the room settings have a switch for splitting the screen.
  box.reset({ versions: { set_quadrants: [1, 1] } });
  await backend.change('organisations', '1', {
    video_config: { resolution: { default: '1080', max: '1080' }, quality: { default: 'standard', max: 'high' } },
  });
  await enterRoom(page);
  await expect(shareButton(page)).toBeEnabled();
  await openSettings(page, 'Video Settings');
  const resolution = page.getByRole('slider', { name: 'Resolution:' });
  await expect(resolution).toHaveAttribute('max', '2');
  await expect(page.getByRole('slider', { name: 'Quality:' })).toHaveAttribute('max', '3');

  // Connecting to the box may already have sent a configuration. The exact list below must start
  // with the first drag.
  box.log = [];
  // The notches 0, 1 and 2 stand for 480, 720 and 1080, and the thumb starts at the right end, on
  // the school's default. A share of 0.5 is therefore notch 1, which is 720.
  await drag(page, resolution, 1, 0);
  await drag(page, resolution, 0, 0.5);
  await resolution.press('ArrowLeft');
  await resolution.press('ArrowRight');
  const resolutions = () => sent(box, 'set_config').map((data) => data.resolution);
  // The first drag passes 720 on its way from 1080 to 480, yet no request for 720 comes before the
  // one for 480. Two drags and two key presses make four requests.
  await expect.poll(resolutions).toEqual(['480', '720', '480', '720']);
  await button(page, 'Close Settings').click();
  await shareButton(page).click();
  // The height of a received frame proves that the new share uses the last choice, not just that
  // the box was told of it.
  await expect.poll(() => [...box.room.receivers.values()][0]?.lastFrame?.height).toBe(720);

  await openSettings(page, 'Room Settings');
  await button(page, 'Split Screen').click();
  await button(page, 'Apply Settings').click();
  await expect.poll(() => sent(box, 'set_quadrants')).toMatchObject([{ quadrants: true, timeout: 60 }]);
});

test('the room keeps its settings for a while', async ({ page, backend, addBox }) => {
  const box = await addBox('2');
  await backend.change('organisations', '1', { enable_room_mute: true });
  await signIn(page);
  await page.getByLabel('Room Filter').fill('Lecture Theatre');
  await page.getByRole('button', { name: 'Lecture Theatre' }).first().dblclick();
  await expect(shareButton(page)).toBeEnabled();
  await openSettings(page, 'Room Settings');
  const apply = button(page, 'Apply Settings');
  await expect(apply).toBeDisabled();
  await button(page, 'Open Access').click();
  await expect(apply, 'only the room code opens it').toBeDisabled();

  await button(page, 'Room Code').click();
  // One step of the slider ends at 1 hour 30 minutes. The requests carry this in minutes, as the
  // `timeout: 90` below.
  await page.getByRole('slider', { name: 'Room settings:' }).press('ArrowRight');
  await expect(page.getByText('Apply room settings for 1 hour 30 minutes')).toBeVisible();
  // The second request fails, so the client doesn't send the others.
  box.log = [];
  box.faults = { set_chain_echo: { refuse: 'busy' } };
  await apply.click();
  const warning = page.getByText('not all of your changes could be applied');
  await expect(warning).toHaveCount(1);
  // Emptying `box.log` restarts this list as well, which is why the second round below expects
  // four names and not six.
  const requests = () => box.requests.filter((name) => name.startsWith('set_'));
  // One reading is enough, since the warning appears when the client has given up on the rest.
  expect(requests()).toEqual(['set_access_mode', 'set_chain_echo']);
  expect(sent(box, 'set_access_mode')[0]).toMatchObject({ access_mode: 'code', timeout: 90 });

  // Another user's change now differs from this user's choice, but this choice stays.
  box.faults = {};
  box.room.set({ room_mute: true });
  await expect(apply).toBeEnabled();
  await expect(button(page, 'Room Mute')).toHaveAttribute('aria-pressed', 'false');
  box.log = [];
  await apply.click();
  await expect(apply).toBeDisabled();
  // The second attempt starts from the top: `set_access_mode` goes out again although the box had
  // already accepted it.
  await expect.poll(requests).toEqual(['set_access_mode', 'set_chain_echo', 'set_room_mute', 'set_signage_disable']);
  // The countdown runs down from 01:30:00, so the pattern leaves about ten seconds between
  // applying and this check.
  await expect(page.getByText(/will reset in:\s*01:29:5\d/)).toBeVisible();

  await button(page, 'Restore Defaults').click();
  await button(page, 'Confirm Option').click();
  await expect(apply).toBeHidden();
  expect(box.room.state).toMatchObject({ access_mode: 'normal', room_mute: false });
});

test('room settings that were opened while the link was down show what the room has', async ({ page, box }) => {
  await enterRoom(page);
  await expect(shareButton(page)).toBeEnabled();
  box.room.set({ signage_disable: true });
  // The fault must be set before the links drop, because the client may try to connect again at
  // once. An unanswered handshake then keeps it without a room.
  box.faults = { handshake: { silent: true } };
  box.dropLinks();
  await expect(shareButton(page)).toBeHidden();
  await openSettings(page, 'Room Settings');
  await expect(page.getByText('only available once you have connected to a room')).toBeVisible();
  box.faults = {};
  // An attempt that began under the fault may still be waiting for its answer. Dropping the links
  // again ends it, so that a new handshake can succeed.
  box.dropLinks();
  await expect(button(page, 'Pause Signage')).toHaveAttribute('aria-pressed', 'true');
  // What the panel took over from the room doesn't count as a change by the user, so there is
  // nothing to apply yet.
  await expect(button(page, 'Apply Settings')).toBeDisabled();
  await button(page, 'Room Code').click();
  await button(page, 'Apply Settings').click();
  // Applying the room code must not undo the paused signage, which was set in the room while the
  // panel was still closed.
  await expect.poll(() => box.room.state).toMatchObject({ access_mode: 'code', signage_disable: true });
});

test('a guest who changes the language stays signed in', async ({ page, backend }) => {
  await backend.change('organisations', '1', { enable_logout_on_unauthorized: true });
  await chooseOrganisation(page);
  await button(page, 'Log In As Guest').click();
  await logInAsGuest(page, 'GUEST1', 'Ms. Okafor');
  await openSettings(page, 'Preferences');
  await page.getByRole('combobox', { name: 'Language Switcher' }).click();
  await page.getByRole('option', { name: 'Deutsch (DE)' }).click();
  await expect(page.getByRole('heading', { name: 'Allgemeine Einstellungen' })).toBeVisible();
  await page.reload();
  await expect(page.getByRole('heading', { name: 'Räume' })).toBeVisible();
  // A signed-in user's language goes into the account, as the next test shows. For a guest, the
  // choice must take effect without such a request.
  expect(backend.log.requests).not.toContain('PATCH users');
});

test('a new language needs no reload, and a log goes to the support without secrets', async ({ page, backend }) => {
  await signIn(page);
  await openSettings(page, 'Preferences');
  await page.getByRole('combobox', { name: 'Language Switcher' }).click();
  await page.getByRole('option', { name: 'Deutsch (DE)' }).click();
  await expect(page.getByRole('heading', { name: 'Allgemeine Einstellungen' })).toBeVisible();
  const amira = backend.state.data.accounts.find(({ user }) => user.email === AMIRA);
  await expect.poll(() => amira?.user.locale_preference).toBe('de-DE');

  await button(page, 'About Duru').click();
  await button(page, 'App-Protokolle an Duru senden').click();
  const ticket = page.getByPlaceholder('Nummer des Support-Tickets');
  // A refused number leaves the field open for another try. It disappears once the log has been
  // sent.
  await ticket.fill('lost');
  await ticket.press('Enter');
  await expect(page.getByText('Ticket number is not the number of a ticket')).toBeVisible();
  await ticket.fill('4711');
  await button(page, 'Senden').click();
  await expect(page.getByText('Die Protokolle der Duru-App wurden gesendet.')).toBeVisible();
  await expect(ticket).toBeHidden();
  const [feedback] = backend.state.data.feedbacks;
  expect(feedback).toMatchObject({ subject: 'Duru App Logs', ticket_number: '4711' });
  // Don't compare the whole log: a failure would print it.
  const log = JSON.stringify(feedback?.log);
  const isInside = (text = '') => log.includes(text);
  // The first text must be found, which shows that the log has real content. The address, the
  // password and the token must not be. If this fails, the output shows four truth values and no
  // secret.
  expect(['[CloudService]', AMIRA, `"${PASSWORD}"`, amira?.user.auth_token].map(isInside)).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

test('the hidden panel changes what others read', async ({ page, backend, box }) => {
  const output: string[] = [];
  // The listener comes before the page is opened, since messages from earlier than that would be
  // lost.
  page.on('console', (message) => output.push(message.text()));
  await enterRoom(page);
  await expect(shareButton(page)).toBeEnabled();
  await page.getByRole('button', { name: 'Settings' }).click();
  const avatar = page.getByText('AS', { exact: true });
  // The number of clicks matters: one more than `SECRET_CLICKS` leads to this sentence, while the
  // exact number leads to the settings in the next call.
  await openPanel(page, avatar, page.getByText("It's a secret to everybody."), SECRET_CLICKS + 1);
  await openPanel(page, avatar, page.getByRole('radiogroup', { name: 'Keep Secret Settings Visible' }));
  // With this choice the hidden settings can later be opened like any other tab, without repeating
  // the gesture.
  await choose(page, 'Keep Secret Settings Visible', 'Enabled');
  await choose(page, 'Debug Logging', 'Duru');
  await expect.poll(async () => (await stored(page)).debug_logging).toBe('duru');
  await expect
    .poll(() => {
      // The client begins to write debug output only a moment after the choice, so change the room until it does.
      box.room.set({ privacy_mode: true });
      return output.some((line) => line.includes('duru-client:room'));
    })
    .toBe(true);
  await choose(page, 'Force WebRTC Codec', 'VP9');
  await button(page, 'Close Settings').click();
  await shareButton(page).click();
  await expect.poll(() => output.some((line) => line.includes('specifiedCodec: vp9'))).toBe(true);

  // The backend doesn't know this alert. Its list of emergencies would end the alert, so the list must not arrive.
  backend.faults.set({ path: 'GET emergencies', hang: true });
  const alert = page.getByRole('alertdialog').filter({ hasText: 'Client Alert Triggered from Secret Settings' });
  await openSettings(page, 'sneaky Secret Settings');
  // The second round shows that an alert which was acknowledged and ended doesn't stand in the way
  // of a new one.
  for (let time = 1; time <= 2; time++) {
    await button(page, 'Trigger Client Alert').click();
    await alert.getByRole('button', { name: 'Acknowledge' }).click();
    await expect(alert).toBeHidden();
    await button(page, 'Back').click();
    await button(page, 'End Client Alert').click();
  }
  backend.faults.set();

  // Simulate the connection to a room, in the layout for phones. There, the first tab of the settings has the hidden
  // panel.
  await choose(page, 'Fake Room Connection', 'Enabled');
  await choose(page, 'Force Layout', 'Mobile');
  await page.getByRole('button', { name: ROOM.name }).first().click();
  await expect(page.getByText('FAKE ROOM CONNECTION')).toBeVisible();
  const settings = page.getByRole('region', { name: 'Settings' });
  await page.getByRole('button', { name: 'Settings' }).click();
  await expect(settings).toBeVisible();
  // In this layout, going back in the browser's history closes the settings, so opening them must
  // have added an entry to it.
  await page.goBack();
  await expect(settings, 'they don’t cover what comes beneath').toBeHidden();
  await page.getByRole('button', { name: 'Settings' }).click();
  await expect(page.locator('main[inert]'), 'the screen beneath is out of reach').toBeAttached();
  await choose(page, 'Force Layout', 'Auto');
  await expect(page.getByRole('contentinfo')).toBeHidden();
  // `Auto` removes the stored key instead of saving a value of its own.
  expect(await stored(page)).not.toHaveProperty('force_layout');
});

test('staff add a backend, use it and come back', async ({ page, backend }) => {
  const other = await startBackend();
  await other.change('organisations', '1', { name: 'Another School' });
  await page.goto('/');
  const manager = button(page, 'Show Backend Manager');
  await openPanel(page, page.getByAltText('Logo'), manager);
  await manager.click();
  await button(page, 'Add Backend').click();
  const address = page.getByPlaceholder('URL');
  await address.fill(backend.url);
  await button(page, 'Save').click();
  await expect(page.getByText('URL that is already in default backends detected.')).toBeVisible();
  // Entered without its scheme, the address must still be listed in full, since the next choice
  // looks for the whole of `other.url`.
  await address.fill(other.url.replace('http://', ''));
  await button(page, 'Save').click();
  await choose(page, 'Backend', other.url);
  await button(page, 'Close Dialog').click();
  await button(page, 'Another School').click();

  // The start page of the school has the hidden panel, too.
  await openPanel(page, page.getByAltText('Logo'), manager);
  await manager.click();
  await button(page, 'Remove Backend').click();
  await button(page, 'Save').click();
  await button(page, 'Close Dialog').click();
  // The page still uses the backend that was just removed from the list, so it has no name to show
  // for it.
  await expect(page.getByText('Current Backend: Unknown')).toBeVisible();
  await button(page, 'Reset to Test').click();
  // The mouse can't reach a notice that is disappearing, so this checks that the notice stays.
  await page.getByText('Switching backend to Test...').hover();
  await expect(button(page, 'Harbourview School')).toBeVisible();
  // The line about the current backend is shown for an added backend, and goes away with the
  // return to the default one.
  await expect(page.getByText('Current Backend')).toBeHidden();
  await other.close();
});

test('the build names all whose work is in it', async ({ page }) => {
  const response = await page.request.get('/licences/licences.json');
  const list = (await response.json()) as { name: string; version: string; licences: string }[];
  // The first character stands for the major version, such as `4` for `4.7.2`. This holds for
  // majors of one digit.
  const versionsOf = (name: string) => list.filter((entry) => entry.name === name).map(({ version }) => version[0]);
  expect(versionsOf('socket.io-client'), 'one for boxes, one for the backend').toEqual(['2', '4']);
  expect(versionsOf('@fontsource-variable/atkinson-hyperlegible-next')).toHaveLength(1);
  // Comparing the entries themselves, rather than their number, makes a failure print which
  // packages lack a licence text.
  expect(list.filter(({ licences }) => !licences)).toEqual([]);
});
