/*
 * Plays emergencies and text announcements through the whole chain: a teacher's page, a backend
 * that runs in the test, and boxes that drive the displays. An alarm enters either through the
 * page's dialogs or directly at the backend with `raiseEmergency`, and is then checked on the
 * page, in the backend's data and log, or in a box's room state. Faults set at the backend or a
 * box make answers late, wrong or absent. They stay in force until they are set anew, so a test
 * clears them before it checks the recovery. Tests that rely on a pushed alert first wait with
 * `linked`.
 */
import type { Route } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';
import {
  AMIRA,
  anotherPage,
  BEN,
  button,
  CORA,
  enterRoom,
  expect,
  logIn,
  logOut,
  shareButton,
  signIn,
  SMALL_WINDOW,
  test,
} from './client.ts';
import {
  acknowledge,
  acknowledgements,
  choose,
  correctAlert,
  dialog,
  meetConflict,
  orders,
  raiseEmergency,
  raiseLockdown,
  SCIENCE_WING,
  SPORTS_HALL,
  tellBackend,
  withoutAlerts,
} from './emergencies.ts';

/**
 * This goes past the page and is sent as Amira, so the page under test has to learn of the end by
 * itself.
 */
const end = (backend: Backend, { id }: { id: string }) => tellBackend(backend, `emergencies/${id}/cancel`, {});

/**
 * Waits until exactly this many clients are connected. An emergency that is raised earlier could
 * miss the page.
 */
const linked = (backend: Backend, count = 1) => expect.poll(() => backend.sync.connections()).toBe(count);

test('a lockdown ends what stands in its way, and reaches the displays in spite of dead boxes', async ({
  addBox,
  backend,
  box,
  page,
}) => {
  // The first box of the wing is dead, and its second box answers late.
  const second = await addBox('7');
  second.faults = { 'POST emergency': { delay: 1000 } };
  await box.close();
  const medical = await raiseEmergency(backend, { emergency_type_id: '3', room_group_id: SCIENCE_WING });
  // This emergency is over before anybody signs in. It mustn't appear among the two that are
  // counted further down.
  await end(backend, medical);
  await signIn(page);
  await linked(backend);
  const shelter = await raiseEmergency(backend, { emergency_type_id: '3', room_group_id: SCIENCE_WING });
  await raiseEmergency(backend, { emergency_type_id: '3', room_group_id: SPORTS_HALL });
  await acknowledge(page).click();

  // After a new alert, the list of emergencies opens by itself.
  await expect(dialog(page).getByLabel('Current Emergency')).toHaveCount(2);
  await button(page, 'Trigger Another Emergency').click();
  await choose(page, 'Lockdown', 'Science Wing');
  // The test's own requests are in the log too, as they are also posts to `emergencies`. Clearing
  // it here leaves just what the client orders from now on.
  backend.log.clear();
  await button(page, 'Confirm').click();
  // Two emergencies go on, but the one in the Sports Hall isn't in the way of a lockdown in the
  // Science Wing. The question therefore names one, and the other goes on.
  await expect(dialog(page).getByLabel('Current Emergency')).toHaveCount(1);
  await button(page, 'Confirm Emergency').click();

  await expect(page.getByRole('alertdialog')).toContainText('Lockdown');
  await expect.poll(() => second.room.state.emergency?.message).toContain('Lockdown');
  // The order counts: the old emergency is cancelled first, and the new one is raised after it.
  expect(orders(backend)).toEqual([
    [`emergencies/${shelter.id}/cancel`, { emergency_id: shelter.id }],
    ['emergencies', { emergency_type_id: '1', room_group_id: SCIENCE_WING }],
  ]);
  // The notice waits until the alert is acknowledged, because the alert would cover it. It also shows on the next
  // screen.
  const notice = page.getByText(/has been triggered\. Displays that haven't confirmed this: \d+ of \d+\./);
  await acknowledge(page).click();
  await expect(notice).toBeVisible();
  await button(page, 'Close Dialog').click();
  await button(page, 'Settings').click();
  await expect(notice).toBeVisible();
  // The lockdown was raised last, so it is the last entry in the backend's data.
  await end(backend, backend.state.data.emergencies.at(-1)!);
  await expect(notice, 'the end takes it away').toBeHidden();
  await box.start();
});

test('only who raised an emergency can end it, and hears of displays that have not confirmed its end', async ({
  backend,
  page,
}) => {
  const [amira] = backend.state.data.accounts;
  const lockdown = await raiseEmergency(backend);
  const foreign = backend.state.data.emergencies.find(({ id }) => id === lockdown.id)!;
  // `raiseEmergency` acts as Amira, so the record gets another owner by hand. This has to come
  // before the sign-in, so that the client never sees it as hers.
  foreign.user_id = '999';
  await signIn(page);
  await acknowledge(page).click();
  await expect(dialog(page).getByLabel('Current Emergency')).toBeVisible();
  await expect(button(page, 'Cancel Emergency')).toHaveCount(0);

  await button(page, 'Trigger Another Emergency').click();
  await choose(page, 'Evacuation', 'Sports Hall');
  await button(page, 'Confirm').click();
  // The lockdown names no room group, and yet it stands in the way of an evacuation of the Sports
  // Hall. Amira can't end it, so she gets no way to go on.
  await expect(page.getByText('Cannot Be Triggered')).toBeVisible();
  await expect(button(page, 'Confirm Emergency')).toBeDisabled();
  await button(page, 'Close Dialog').click();

  // Amira can end an emergency that she has raised. No box answers, and the client tells her.
  foreign.user_id = amira!.user.id;
  // The dialog was closed before the owner changed. Opening it again lets the client see the
  // emergency as Amira's.
  await button(page, 'Emergency').click();
  await button(page, 'Cancel Emergency').click();
  await expect(page.getByText("has been cancelled. Displays that haven't confirmed this: 13 of 13.")).toBeVisible();
  await expect(dialog(page).getByLabel('Current Emergency')).toHaveCount(0);
});

for (const status of [403, 500]) {
  test(`an emergency that made way for one that failed is no longer shown, after status ${status}`, async ({
    backend,
    page,
  }) => {
    // Without device alerts, the backend doesn't tell the client that an emergency has ended. The client has to ask.
    await meetConflict(backend, page);
    await expect(dialog(page).getByLabel('Current Emergency')).toHaveCount(1);
    // The path with the slash is that of a cancellation, and its entry has no fault. So the old
    // emergency does end, and raising the new one fails with the status. That leaves no emergency
    // at all, which is what the dialog must show.
    backend.faults.set({ path: 'POST emergencies/' }, { path: 'POST emergencies', status });
    await button(page, 'Confirm Emergency').click();
    await expect(page.getByText('Sorry, an error occurred')).toBeVisible();
    await expect(dialog(page).getByLabel('Current Emergency')).toHaveCount(0);
  });
}

test('an alarm doesn’t wait for long for the end of what stands in its way', async ({ backend, page }) => {
  await meetConflict(backend, page);
  // Only the cancellation hangs, because raising an emergency posts to the path without the slash.
  backend.faults.set({ path: 'POST emergencies/', hang: true });
  await button(page, 'Confirm Emergency').click();
  // The old emergency stays in the data, so two entries mean that the lockdown was raised although
  // the cancellation was never answered. The time limit is what this test is about: a client that
  // waited for the answer would fail it.
  await expect.poll(() => backend.state.data.emergencies.length, { timeout: 12_000 }).toBe(2);
});

test('two teachers raise the same alarm at once, and the displays go on with it when one ends theirs', async ({
  backend,
  baseURL,
  box,
  browser,
  page,
}) => {
  const cora = backend.state.data.accounts.find(({ user }) => user.email === CORA)!;
  // Cora gets the right to raise emergencies before she signs in, so her page has it from the
  // start.
  cora.user.is_emergency_authorised = true;
  const colleague = await anotherPage(browser, baseURL);
  const teachers = [page, colleague];
  await Promise.all([signIn(page), signIn(colleague, CORA)]);
  await linked(backend, 2);
  for (const teacher of teachers) {
    await button(teacher, 'Emergency').click();
    await choose(teacher, 'Lockdown', 'Science Wing');
    // Both pages have to stand before the last press. If one were still choosing, the other's
    // alarm could interrupt it.
    await expect(button(teacher, 'Confirm')).toBeEnabled();
  }
  // Otherwise one teacher’s alarm could cover the other one’s dialog before the press there.
  backend.faults.set({ path: 'POST emergencies', delay: 3000 });
  await Promise.all(teachers.map((teacher) => button(teacher, 'Confirm').click()));
  await expect.poll(() => backend.state.data.emergencies.length).toBe(2);
  backend.faults.set();
  await Promise.all(teachers.map((teacher) => acknowledge(teacher).click()));
  await expect.poll(() => box.room.state.emergency).not.toBeNull();

  // Either alarm may have reached the box last, so the test reads which one is shown. If it is
  // Cora's, her page ends it, and the box must change to Amira's instead of going blank.
  const shown = box.room.state.emergency!;
  const rest = backend.state.data.emergencies.find(({ id }) => id !== shown.id)!;
  await button(shown.user_id === cora.user.id ? colleague : page, 'Cancel Emergency').click();
  await expect.poll(() => box.room.state.emergency?.id).toBe(rest.id);
});

test('a dialog that was closed while the backend was slow stays closed', async ({ backend, page }) => {
  await signIn(page);
  await button(page, 'Emergency').click();
  await button(page, /^Lockdown/).click();
  await button(page, 'Confirm').click();
  // The request is held only now, since the dialog has to get as far as the choice of a place
  // first.
  backend.faults.set({ path: 'users/me', hang: true });
  await page.clock.install();
  await button(page, 'Back').click();
  await button(page, 'Close Dialog').click();
  await expect(dialog(page)).toHaveCount(0);
  // The dialog is already gone before this. Running the clock two seconds on gives anything that
  // was put off the chance to open it again.
  await page.clock.runFor(2000);
  await expect(dialog(page)).toHaveCount(0);
});

test('an alert takes an open client over, and its acknowledgement arrives when the backend is back', async ({
  backend,
  page,
}) => {
  await signIn(page, BEN);
  await linked(backend);
  await button(page, 'Settings').click();
  await expect(page.getByRole('dialog')).toBeVisible();

  const lockdown = await raiseEmergency(backend);
  await expect(page.getByRole('alertdialog', { name: /^Lockdown/ })).toBeVisible();
  // None of these keys may close the alert or move the user to the screen beneath.
  for (const key of ['Escape', 'Tab', 'Escape']) await page.keyboard.press(key);
  // One step back could be caught by a single extra history entry. Three in a row show that the
  // alert holds its address each time.
  for (let press = 0; press < 3; press += 1) {
    await page.goBack();
    await expect(page).toHaveURL(/device-alert$/);
  }
  await expect(acknowledge(page)).toBeInViewport({ ratio: 1 });

  // The alert is back after a reload, also when the backend can't say whether the emergency goes on.
  backend.faults.set({ path: '', status: 503 });
  await page.reload();
  await expect(acknowledge(page)).toBeEnabled();
  // These keys were meant for the screen beneath.
  await page.keyboard.type('a b');
  // The alert is open, but its button doesn't have the focus yet, so this press must do nothing.
  // Only after the Tab does Enter acknowledge it.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  await expect(acknowledge(page)).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  // The alert closes at once although the backend refuses the acknowledgement. `acknowledgements`
  // counts only requests with a status below 300, so refused ones don't show here.
  expect(acknowledgements(backend, lockdown)).toBe(0);
  backend.faults.set();
  // The client may send the acknowledgement more than once while it tries again, so any number
  // above zero will do.
  await expect.poll(() => acknowledgements(backend, lockdown)).toBeGreaterThan(0);

  // The next emergency brings a new alert, which goes when the emergency ends.
  const evacuation = await raiseEmergency(backend, { emergency_type_id: '2' });
  await expect(page.getByRole('alertdialog', { name: /^Evacuation/ })).toBeVisible();
  await end(backend, evacuation);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
});

test('the next alert has nothing of the last one, and no press for that one confirms it', async ({ backend, page }) => {
  await signIn(page, BEN);
  await linked(backend);
  // The alerts come up in the page itself, so there is no other window to look for.
  await correctAlert(backend, () => page);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('an alert ends a share, and calls from a hidden tab until somebody has seen it', async ({
  backend,
  box,
  page,
}) => {
  await page.addInitScript(() => {
    const shown: string[] = [];
    class Notice {
      static permission = 'granted';
      constructor(title: string) {
        shown.push(title);
      }
      close() {}
    }
    Object.assign(window, { Notification: Notice, shown });
  });
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => box.room.displays.some(({ data }) => data.ready)).toBe(true);
  await page.evaluate(() => {
    // A browser refuses to fill the screen without a gesture by the user. With this refusal, the
    // page has to call for attention in another way.
    document.documentElement.requestFullscreen = () => Promise.reject(new TypeError('no gesture'));
  });
  const notices = () => page.evaluate(() => (window as unknown as { shown: string[] }).shown.length);

  await raiseEmergency(backend, { room_group_id: SCIENCE_WING });
  await expect(acknowledge(page)).toBeVisible();
  await expect.poll(() => box.requests).toContain('display_none');
  expect(box.room.displays).toEqual([]);
  // One notice could be missed, so at least a second one has to follow while nobody has
  // acknowledged the alert.
  await expect.poll(notices).toBeGreaterThan(1);
  await acknowledge(page).click();
  // The count is taken after the press. It must stay the same once the dialog is open.
  const seen = await notices();
  await expect(dialog(page)).toBeVisible();
  expect(await notices()).toBe(seen);

  // A page that fills the screen can still be behind other windows.
  await page.evaluate(() => {
    document.hasFocus = () => false;
    document.documentElement.requestFullscreen = () => Promise.resolve();
    // The property is defined on the document itself and hides the browser's own, so the page
    // takes itself to fill the screen while `hasFocus` says that it isn't in front.
    Object.defineProperty(document, 'fullscreenElement', { value: document.documentElement });
  });
  await raiseEmergency(backend, { room_group_id: SCIENCE_WING });
  // Again more than one new notice is needed: if three were seen before, there must be at least
  // five now.
  await expect.poll(notices).toBeGreaterThan(seen + 1);
});

test('texts go to chosen displays; leaving asks for an unsent one, signing out and an alert don’t', async ({
  backend,
  page,
}) => {
  const announcements_config = { duration_max: 60, duration_min: 3, duration_step: 1, rotation_interval: 15 };
  // The limits must be in the data before the sign-in, because the durations below depend on them.
  Object.assign(backend.state.data.organisations[0]!, { announcements_config });
  await signIn(page, 'lena@harbourview.example');
  await linked(backend);
  const message = page.getByPlaceholder('Type your message here...');
  const sent = () => backend.state.data.announcements.map(({ destinations, duration }) => ({ destinations, duration }));
  await button(page, 'Announcements').click();

  await button(page, 'Add Destination').click();
  // Type as slowly as people do: the message behind the dialog wants the keyboard soon after its screen has come.
  const search = page.getByLabel('Search Rooms');
  await search.pressSequentially('Library', { delay: 100 });
  await expect(search).toHaveValue('Library');
  await page.getByRole('checkbox', { name: 'Library' }).click();
  // Emptying the search brings the other entries back. The Library must stay ticked, as the
  // destinations that are sent later show.
  await search.fill('');
  await page.getByRole('checkbox', { name: 'Science Wing' }).click();
  await button(page, 'Add').click();
  await button(page, 'Add Destination').click();
  // Cancelling the dialog must leave the destinations that were added before as they are.
  await button(page, 'Cancel').click();
  // A line break alone is no message, so there is nothing to send.
  await message.fill('\n');
  await expect(button(page, 'Send Now')).toBeDisabled();
  await message.fill('Doors open\nat 2 PM.');
  await page.setViewportSize(SMALL_WINDOW);
  await expect(button(page, 'Send Now')).toBeInViewport({ ratio: 1 });
  // The End key takes the slider to `duration_max`, which is 60 seconds. The question then calls
  // it one minute.
  await page.getByLabel('Announcement Duration Slider').press('End');
  await button(page, 'Send Now').click();
  await expect(page.getByText('for 1 minute?')).toBeVisible();
  await page.keyboard.press('Enter');
  // A second press follows at once. The list of sent texts must still hold exactly one entry, so
  // an impatient user doesn't send the text twice.
  await page.keyboard.press('Enter');
  await expect(page.getByText('Announcement displaying on')).toBeVisible();
  // Whoever comes back to this screen can still end the text.
  await button(page, 'Rooms').click();
  await button(page, 'Announcements').click();
  await expect(page.getByText('Announcement displaying on')).toBeVisible();
  expect(sent()).toEqual([{ destinations: { room_group_ids: [SCIENCE_WING], room_ids: ['9'] }, duration: 60 }]);
  // The line break that was typed arrives as a space.
  expect(backend.state.data.announcements[0]?.message).toBe('Doors open at 2 PM.');
  await button(page, 'End Announcement').click();
  await button(page, 'Confirm Option').click();
  await expect(page.getByText('Announcement displaying on')).toHaveCount(0);
  expect(backend.state.data.announcements[0]?.is_stopped).toBe(true);

  await button(page, 'Add Destination').click();
  await button(page, 'Announcement Groups').click();
  await expect(page.getByRole('radio', { name: 'Old Displays' })).toBeDisabled();
  await page.getByRole('radio', { name: 'All Labs' }).click();
  await button(page, 'Add').click();
  // A group that was removed must be free to be chosen again, so the same one is added a second
  // time.
  await button(page, 'Remove All Labs').click();
  await button(page, 'Add Destination').click();
  await page.getByRole('radio', { name: 'All Labs' }).click();
  await button(page, 'Add').click();
  await message.fill('Clean up, please.');
  await button(page, 'Send Now').click();
  await button(page, 'Confirm Option').click();
  const banner = page.getByText('Announcement displaying on 2 displays for 3 seconds');
  await expect(banner).toBeVisible();
  // The slider was at 60 for the first text. The next one starts again from `duration_min`, which
  // is 3 seconds.
  expect(sent()[1]).toEqual({ destinations: { broadcast_group_id: '1' }, duration: 3 });
  // Nobody ends this text. The banner has to go by itself when the three seconds are over.
  await expect(banner).toHaveCount(0);

  await message.fill('Unsent');
  await button(page, 'Rooms').click();
  await expect(page.getByText('Discard changes?')).toBeVisible();
  await button(page, 'Cancel Option').click();
  // An alert takes the screen without the question about unsent text, and the draft must still be
  // there afterwards.
  await raiseEmergency(backend);
  await acknowledge(page).click();
  await button(page, 'Back').click();
  await button(page, 'Announcements').click();
  await expect(message).toHaveValue('Unsent');
  // Signing out doesn't ask either, but it does drop the draft: the field is empty even when the
  // same user comes back.
  await logOut(page);
  await logIn(page, 'lena@harbourview.example');
  // Whoever signs in sees the alert that still runs.
  await acknowledge(page).click();
  await button(page, 'Back').click();
  await button(page, 'Announcements').click();
  await expect(message).toHaveValue('');
});

test('the question whether to end a text goes with the text', async ({ page }) => {
  // The clock has to be in place before the page sets its timers, or the jump below wouldn't reach
  // them.
  await page.clock.install();
  await signIn(page, 'lena@harbourview.example');
  await button(page, 'Announcements').click();
  const banner = page.getByText('Announcement displaying on');
  const send = async () => {
    await button(page, 'Add Destination').click();
    await button(page, 'Announcement Groups').click();
    await page.getByRole('radio', { name: 'All Labs' }).click();
    await button(page, 'Add').click();
    await page.getByPlaceholder('Type your message here...').fill('Clean up, please.');
    await button(page, 'Send Now').click();
    await button(page, 'Confirm Option').click();
    await expect(banner).toBeVisible();
  };
  await send();
  await button(page, 'End Announcement').click();
  await expect(button(page, 'Confirm Option')).toBeVisible();
  // The text runs out while the question is still open. No press has answered it.
  await page.clock.fastForward('24:00:00');
  await expect(banner).toHaveCount(0);
  await send();
  // A question left over from the first text would turn up again here, and a press on it would end
  // the wrong text.
  await expect(button(page, 'Confirm Option')).toHaveCount(0);
});

test('messages to an emergency are sent, listed and taken back', async ({ backend, page }) => {
  const lockdown = await raiseEmergency(backend, { room_group_id: SCIENCE_WING });
  await signIn(page, AMIRA);
  await acknowledge(page).click();
  await button(page, 'Message').click();
  await expect(button(page, 'Current Messages')).toBeDisabled();
  await page.getByPlaceholder('Type your message here...').fill('Stay away from the windows.');
  await button(page, 'Send Now').click();
  await button(page, 'Current Messages').click();
  await expect(dialog(page).getByText('Stay away from the windows.')).toBeVisible();
  await expect(dialog(page).getByText('by Amira Stone')).toBeVisible();
  // Nobody has chosen a destination. The message goes to the room group of the emergency and
  // carries its id.
  expect(backend.state.data.announcements).toMatchObject([
    { destinations: { room_group_ids: [SCIENCE_WING], room_ids: [] }, emergency_id: lockdown.id },
  ]);
  await dialog(page).getByRole('button', { name: 'Cancel All' }).click();
  await button(page, 'Confirm Option').click();
  await expect(button(page, 'Current Messages')).toBeDisabled();

  // A backend that is too busy for the list doesn't hold up the text.
  backend.faults.set({ path: 'GET emergencies', hang: true });
  let hasGivenUp = false;
  // This turns true as soon as the client drops a request for the list. If it is still false when
  // the text arrives, the text didn't wait for the client to give up.
  page.on('requestfailed', (request) => (hasGivenUp ||= request.url().includes('/emergencies')));
  await page.getByPlaceholder('Type your message here...').fill('Stay inside.');
  await button(page, 'Send Now').click();
  // The text that was taken back stays in the data, so the new one is the second.
  await expect.poll(() => backend.state.data.announcements.length).toBe(2);
  expect(hasGivenUp).toBe(false);
  backend.faults.set();

  // Somebody else ends the emergency before Amira sends her message.
  await page.getByPlaceholder('Type your message here...').fill('Too late');
  // The record is changed directly, not through a request to cancel, so the client first hears of
  // it when it tries to send.
  backend.state.data.emergencies[0]!.is_cancelled = true;
  await button(page, 'Send Now').click();
  await expect(page.getByText('The emergency has already been cancelled.')).toBeVisible();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  // The late message must not have been stored, so the number is the same as before.
  expect(backend.state.data.announcements).toHaveLength(2);
});

test('whoever raises an emergency that can’t be listed yet can go on with the one before', async ({
  backend,
  page,
}) => {
  await withoutAlerts(backend);
  await raiseEmergency(backend, { room_group_id: SCIENCE_WING });
  await signIn(page);
  await button(page, 'Emergency').click();
  await button(page, 'Message').click();
  await button(page, 'Trigger Another Emergency').click();
  await choose(page, 'Evacuation', 'Sports Hall');
  // Only reading the list fails. Raising the evacuation still works, so the client knows that it
  // was raised but can't show it.
  backend.faults.set({ path: 'GET emergencies', status: 503 });
  await button(page, 'Confirm').click();
  await expect(dialog(page)).toHaveCount(0);
  expect(backend.state.data.emergencies).toHaveLength(2);
  // The message screen still belongs to the emergency in the Science Wing, and has to be usable
  // though the list is out of reach.
  await page.getByPlaceholder('Type your message here...').fill('Stay inside.');
  await button(page, 'Send Now').click();
  await expect.poll(() => backend.state.data.announcements).toHaveLength(1);
});

test('an alarm reaches the displays, and leaves them, though the backend’s answers were lost', async ({
  backend,
  box,
  page,
}) => {
  await withoutAlerts(backend);
  await signIn(page);
  await button(page, 'Emergency').click();
  await choose(page, 'Lockdown', 'Science Wing');
  // `fetch` lets the backend carry out the order, and `abort` then keeps the answer from the page.
  // To the client this looks the same as an order that never arrived. Other methods pass
  // unchanged.
  const loseAnswer = async (route: Route) => {
    if (route.request().method() !== 'POST') return route.continue();
    await route.fetch();
    await route.abort();
  };
  // Just one request is caught, so that the second attempt gets its answer.
  await page.route('**/emergencies', loseAnswer, { times: 1 });
  await button(page, 'Confirm').click();
  await expect(page.getByText('It is not known whether the emergency has been triggered.')).toBeVisible();
  // The alarm goes on. With the next press, the user can replace it.
  await expect.poll(() => backend.log.requests.at(-1)).toBe('GET emergencies');
  // The client has to have asked for the list before this press, because only then can it find the
  // first alarm in the way of the second.
  await button(page, 'Confirm').click();
  await expect(dialog(page).getByLabel('Current Emergency')).toContainText('Lockdown');
  await button(page, 'Confirm Emergency').click();
  await expect.poll(() => box.room.state.emergency?.message).toContain('Lockdown');

  // Without a limit, every answer to a cancellation is lost, however often the client tries.
  await page.route('**/emergencies/*/cancel', loseAnswer);
  await button(page, 'Cancel Emergency').click();
  await expect.poll(() => box.room.state.emergency).toBeNull();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  // The client has to find out for itself that the emergency is over. Neither the message that it
  // failed nor the one that the outcome is unknown may remain.
  await expect(page.getByText(/(NOT|whether the emergency has) been cancelled/)).toHaveCount(0);
});

test('an alert that was acknowledged on one laptop still comes to another one of the same set', async ({
  backend,
  baseURL,
  browser,
  page,
}) => {
  const laptops = [page, await anotherPage(browser, baseURL)] as const;
  // Until now, each of them has stored the same fingerprint.
  for (const laptop of laptops) {
    // Both browsers start with the same stored id, so the client can't rely on it to tell the two
    // laptops apart.
    await laptop.addInitScript(() => localStorage.setItem('duru:hardware_id', 'browser-0d1e2f'));
  }
  await signIn(page, BEN);
  await linked(backend);
  const lockdown = await raiseEmergency(backend);
  await acknowledge(page).click();
  await expect.poll(() => acknowledgements(backend, lockdown)).toBe(1);
  // The second laptop signs in only after the backend has taken the first acknowledgement. An
  // acknowledgement that counted for the shared id would keep the alert away here.
  await signIn(laptops[1], CORA);
  await expect(acknowledge(laptops[1])).toBeVisible();
});

test('an alert that the last user of a device has acknowledged still comes to the next one', async ({
  backend,
  page,
}) => {
  await signIn(page, BEN);
  await linked(backend);
  const lockdown = await raiseEmergency(backend);
  await acknowledge(page).click();
  await expect.poll(() => acknowledgements(backend, lockdown)).toBe(1);
  // After the reload, what the page knows of the acknowledgement comes from storage or from the
  // backend, not from memory. It belongs to Ben, and must not silence the alert for Cora.
  await page.reload();
  await logOut(page);
  await logIn(page, CORA);
  await expect(acknowledge(page)).toBeVisible();
  await acknowledge(page).click();
  // The count covers all users: one from Ben and one from Cora.
  await expect.poll(() => acknowledgements(backend, lockdown)).toBe(2);
  await expect(acknowledge(page)).toBeHidden();
});

test('six dead boxes at the head of the list hardly hold up an alarm', async ({ addBox, backend, page }) => {
  const boxes = await Promise.all(backend.state.data.rooms.slice(0, 7).map(({ id }) => addBox(id)));
  const living = boxes.pop()!;
  // Seven boxes were added, and `pop` has taken the last out as the living one. The other six
  // accept the alarm and never answer. At five seconds each, asking them one after the other would
  // take 30 seconds, more than the 25 allowed below.
  for (const box of boxes) box.faults = { 'POST emergency': { silent: true } };
  await signIn(page);
  await button(page, 'Emergency').click();
  await choose(page, 'Lockdown', 'Harbourview School');
  await button(page, 'Confirm').click();
  // The client gives a dead box up after five seconds.
  await expect.poll(() => living.room.state.emergency?.message, { timeout: 25_000 }).toContain('Lockdown');
});

test('yesterday’s alert fills the page only when the backend says that it goes on', async ({ backend, page }) => {
  await signIn(page, BEN);
  await linked(backend);
  await raiseEmergency(backend);
  await expect(acknowledge(page)).toBeVisible();
  // This runs before the page's code on the next load. It makes the stored alert an old one, so
  // that the page can't show it from memory alone. Only the first `received_at` in the settings is
  // replaced.
  await page.addInitScript(() => {
    const settings = localStorage.getItem('duru:storage')!;
    localStorage.setItem(
      'duru:storage',
      settings.replace(/"received_at":"[^"]*"/, '"received_at":"2026-01-01T08:00:00Z"'),
    );
  });
  backend.faults.set({ path: '', hang: true });
  await page.reload();
  // While the backend is silent, the page must stay usable and not be covered by the old alert.
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  await button(page, 'Settings').click();
  await expect(button(page, 'Log Out')).toBeVisible();
  await expect(acknowledge(page)).toBeHidden();
  backend.faults.set();
  // Now the backend can say that the emergency goes on, and the old alert has to come up after
  // all.
  await expect(acknowledge(page)).toBeVisible();
});

test('a browser that stores nothing shows alarms all the same, and can raise them', async ({ backend, page }) => {
  await page.addInitScript(() => {
    const refuse = () => {
      throw new DOMException('This page may store nothing.', 'SecurityError');
    };
    // The getters throw as soon as the property is read, so even a check whether storage exists
    // fails. The script has to be in place before the sign-in opens the page.
    for (const name of ['localStorage', 'indexedDB']) Object.defineProperty(window, name, { get: refuse });
    // Here the class itself can be read, and the error comes only when a channel is created.
    window.BroadcastChannel = class {
      constructor() {
        refuse();
      }
    } as never;
  });
  await signIn(page);
  await linked(backend);
  await button(page, 'Emergency').click();
  await raiseLockdown(page);
  await expect(acknowledge(page)).toBeVisible();
});
