/*
 * These browser tests play a lesson between teachers and students and compare what the pages show
 * with the state of a `box` that the test holds in its own process. The browser pages act as a
 * teacher or a student, while further people join through `box.enter` and act through `box.act`,
 * without a browser. Outcomes are read from `box.room`, `box.requests` and `box.log`, mostly by
 * polling, since a click returns before the box has handled it. Several tests set `box.faults`, or
 * call `box.hang` and later `box.wake`, to fix the moment at which an answer fails or arrives. The
 * small helpers between the tests bring a class to a known state, and some of them rely on the
 * screen that an earlier helper has opened.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Browser, Page } from '@playwright/test';
import type { Box } from '../../peers/box/index.ts';
import {
  anotherPage,
  BEN,
  button,
  CORA,
  enterRoom,
  expect,
  frames,
  lookAway,
  PHONE,
  ROOM,
  shareButton,
  signIn,
  test,
} from './client.ts';

const column = (page: Page, name: string) => page.getByRole('group', { name });
/**
 * The name is matched as a part of the card's text, without regard to case. 'Dan' would therefore
 * also find a student called Dana, so names within one test must not contain each other.
 */
const cardOf = (page: Page, student: string) =>
  page.getByRole('listitem', { name: 'Give Control' }).filter({ hasText: student });

/** Opens the screen on which a teacher gives control. Two students are in the room, without browsers of their own. */
async function enterSmallClass(page: Page, box: Box) {
  // The page must be in the room before the students enter and before the button can open the
  // screen. The two devices are returned in the order Cora, Dan, and callers take them apart by
  // position.
  await enterRoom(page);
  await expect(button(page, 'Give Student Control')).toBeVisible();
  const students = ['Cora', 'Dan'].map((name) => box.enter({ name, presenter: false }));
  await button(page, 'Give Student Control').click();
  return students;
}

/** Opens the screen on which a teacher gives control. A student is in the room, with a browser of their own. */
async function enterClass(page: Page, browser: Browser, baseURL: string | undefined) {
  // Returns the student's page once the teacher's list shows the student. Without these waits, a
  // caller could press a button of a card that isn't there yet, or act for a student who is still
  // entering.
  await enterRoom(page);
  const student = await anotherPage(browser, baseURL);
  await enterRoom(student, BEN);
  await expect(button(student, 'Request Control')).toBeVisible();
  await button(page, 'Give Student Control').click();
  await expect(column(page, 'Student Request Column').getByText('Ben Okafor')).toBeVisible();
  return student;
}

test('the toolbar floats in a window of its own, and its buttons follow the box', async ({
  windowBrowser,
  baseURL,
  box,
}) => {
  // Without a `viewport` from the test, the floating window has its true size.
  const context = await windowBrowser.newContext({ baseURL, viewport: null });
  const page = await context.newPage();
  await enterRoom(page);
  await shareButton(page).click();
  await expect(page.getByText('You are sharing', { exact: true })).toBeVisible();

  const open = async () => {
    // The wait for the new page starts before the click is sent. If it started afterwards, a
    // window that opens quickly would be missed and the wait would time out.
    const [toolbar] = await Promise.all([context.waitForEvent('page'), button(page, 'Toolbar').click()]);
    await expect(button(toolbar, 'Stop')).toBeVisible();
    return toolbar;
  };
  // The size is read through the page that opened the floating window, in the order width, height.
  // Call it only while the toolbar is open: without a floating window
  // `documentPictureInPicture.window` is null, and reading its width throws.
  const size = () =>
    page.evaluate(() => {
      const { documentPictureInPicture } = window as unknown as { documentPictureInPicture: { window: Window } };
      return [documentPictureInPicture.window.innerWidth, documentPictureInPicture.window.innerHeight];
    });

  let toolbar = await open();
  expect(await size()).toEqual([422, 67]);
  await expect(page.getByText('Screen share in progress...')).toBeVisible();

  // This object is kept, and its `data.frozen` is read after the pause. The check thus relies on
  // the box changing this same display; if the box put a new one in its place, the test would look
  // at the old state.
  const [display] = box.room.displays;
  box.faults = { set_privacy_mode: { refuse: 'later' } };
  await button(toolbar, 'Expand').click();
  await button(toolbar, 'Volume').click();
  await expect(toolbar.getByRole('slider', { name: 'Volume' })).toBeVisible();
  await expect.poll(async () => (await size())[1]).toBeGreaterThan(67);
  const privacyMode = button(toolbar, 'Privacy Mode');
  await privacyMode.click();
  // Wait for the request first. The button is enabled and not pressed before the click as well, so
  // the two checks below could pass before anything has happened.
  await expect.poll(() => box.requests).toContain('set_privacy_mode');
  await expect(privacyMode).toBeEnabled();
  await expect(privacyMode, 'the box has refused').toHaveAttribute('aria-pressed', 'false');
  await button(toolbar, 'Pause').click();
  await expect(button(toolbar, 'Resume')).toBeVisible();
  expect(display?.data.frozen).toBe(true);

  await button(toolbar, 'Collapse').click();
  await expect.poll(size).toEqual([422, 67]);
  // The volume control is open when the window closes, and must be there again in the next window.
  // What the user has opened therefore has to outlive the window itself.
  await button(toolbar, 'Expand').click();
  await button(toolbar, 'Volume').click();
  await toolbar.close();
  await expect(button(page, 'Toolbar')).toBeVisible();
  toolbar = await open();
  await expect(toolbar.getByRole('slider', { name: 'Volume' })).toBeVisible();
  await button(toolbar, 'Timer').click();
  await button(toolbar, 'Home').click();
  // Each window is a new page for Playwright, so `toolbar` has to be replaced after every opening;
  // the old handle belongs to a closed page. The ratio of 1 below demands that the whole timer
  // button is in view, not only its edge.
  toolbar = await open();
  await expect(button(toolbar, 'Start Timer')).toBeInViewport({ ratio: 1 });
  await button(toolbar, 'Stop').click();
  await expect.poll(() => box.room.displays).toEqual([]);
});

test('the toolbar is whole in a browser that enlarges all pages', async ({
  baseURL,
  box,
  launchOptions,
  playwright,
}) => {
  // The profile lies in the test's own output folder, so the zoom set here can't reach other
  // tests.
  const profile = test.info().outputPath('profile');
  mkdirSync(join(profile, 'Default'), { recursive: true });
  // Each level of the browser's zoom is 1.2 times the one before.
  const preferences = { partition: { default_zoom_level: { x: Math.log(2) / Math.log(1.2) } } };
  // The level is ln 2 / ln 1.2, about 3.8, and 1.2 to the power of 3.8 is about 2: pages appear at
  // twice their size. The file has to exist before the launch below, because the browser reads its
  // preferences when it starts.
  writeFileSync(join(profile, 'Default', 'Preferences'), JSON.stringify(preferences));
  const executablePath = process.env.CHROMIUM;
  // `executablePath` stands after the spread, so it replaces a path from `launchOptions` even when
  // CHROMIUM isn't set; Playwright then picks its own browser. With `viewport: null` the page
  // takes the size of the real window instead of an emulated one.
  const options = { ...launchOptions, baseURL, executablePath, viewport: null };
  const context = await playwright.chromium.launchPersistentContext(profile, options);
  const page = await context.newPage();
  await signIn(page);
  await page.getByLabel('Room Filter').fill(ROOM.name);
  await button(page, new RegExp(ROOM.name)).first().click(); // so large a page has the narrow layout
  await shareButton(page).click();
  const [toolbar] = await Promise.all([context.waitForEvent('page'), button(page, 'Toolbar').click()]);
  await expect(button(toolbar, 'Expand')).toBeInViewport({ ratio: 0.9 });
  await button(toolbar, 'Expand').click();
  await expect(button(toolbar, 'Collapse')).toBeInViewport({ ratio: 0.9 });
  await button(toolbar, 'Stop').click();
  await expect.poll(() => box.room.displays).toEqual([]);
  // The test has launched this browser itself, so it also has to close it.
  await context.close();
});

test('Stop All asks first, and then empties the displays', async ({ page, browser, baseURL, box }) => {
  const ben = await enterClass(page, browser, baseURL);
  await button(ben, 'Request Control').click();
  await expect(page.getByText('Control Requests (1)')).toBeVisible();
  await button(page, 'Grant Control').first().click();
  // Pictures must have arrived before the display is stopped, so that the test ends a running
  // stream and not one that is still being set up.
  await expect.poll(() => frames(box)).toBeGreaterThan(0);

  const stopAll = page.getByRole('region', { name: 'Give Student Control' }).getByRole('button', { name: 'Stop All' });
  await stopAll.click();
  // Checked once and without polling: the first press may only open the question, so the display
  // must still be there. It goes after the confirmation.
  expect(box.room.displays).toHaveLength(1);
  await button(page, 'Confirm Option').click();
  await expect.poll(() => box.room.displays).toEqual([]);
  await expect(button(ben, 'Request Control')).toBeVisible();
  await expect(stopAll).toBeHidden();
});

test('a student asks for the display, gets it, and gives it back', async ({ page, browser, baseURL, box }) => {
  const ben = await enterClass(page, browser, baseURL);
  const cora = await anotherPage(browser, baseURL);
  await enterRoom(cora, CORA);
  // The box tells everybody about requests for control, but only presenters can answer them.
  // Students double-click everything. That must not withdraw the request at once.
  await button(cora, 'Request Control').dblclick({ delay: 50 });
  await expect(button(cora, 'Cancel Request')).toBeVisible();
  // Cora's request is withdrawn again, so Ben's is the only one left. That is why the teacher sees
  // one request but two students below.
  await button(cora, 'Cancel Request').click();
  await button(ben, 'Request Control').press('Enter');
  // The cancel button takes the place of the one just pressed and must receive its focus, or
  // somebody at the keyboard would lose their place.
  await expect(button(ben, 'Cancel Request')).toBeFocused();
  const requests = column(page, 'Student Request Column');
  await expect(requests.getByText('Control Requests (1)')).toBeVisible();
  await expect(requests.getByText('Students in Room (2)')).toBeVisible();
  // A timeout of 1 ms makes this a look at the present moment. With the usual timeout, a notice
  // that appears and soon vanishes would go unnoticed, because the check would simply wait until
  // it is gone.
  await expect(ben.getByText(/request for control/)).toHaveCount(0, { timeout: 1 });

  const grant = button(page, 'Grant Control').first();
  await expect(grant, 'heard by those who see no card around it').toHaveAccessibleDescription(/Ben Okafor/);
  box.faults = { display_stream: { refuse: 'later' } };
  // The request has moved the list.
  await grant.click();
  await expect(page.getByText(/^Sorry, something went wrong giving control/)).toBeVisible();
  await expect(requests.getByText('Control Requests (1)'), 'the student is still asking').toBeVisible();
  box.faults = {};
  // The log starts afresh here, so that the refused attempt above doesn't count among the
  // `display_stream` entries below.
  box.log = [];
  // Both clicks run within one call inside the page, so no answer from the box can arrive between
  // them. The page must itself ignore the second one, and the log must hold exactly one
  // `display_stream`.
  await grant.evaluate((card: HTMLElement) => [card, card].forEach((pressed) => pressed.click()));
  await expect(column(page, 'Student In Control Column').getByText('Ben Okafor')).toBeVisible();
  expect(box.log.filter(({ name }) => name === 'display_stream')).toHaveLength(1);
  await expect.poll(() => frames(box)).toBeGreaterThan(5);
  await expect(button(ben, 'Give Up Control')).toBeVisible();

  await button(page, 'Revoke Control').click();
  await expect.poll(() => box.room.displays).toEqual([]);
  await expect(page.getByText('0 Students in Control')).toBeVisible();
  await expect(button(ben, 'Request Control')).toBeVisible();

  await button(page, 'Remove All').click();
  await button(page, 'Confirm Option').click();
  await expect(requests.getByText('Students in Room (0)')).toBeVisible();
  await expect(ben.getByRole('heading', { exact: true, name: 'Rooms' })).toBeVisible();
});

test('a student who looks elsewhere hears that the display waits for their click', async ({
  page,
  browser,
  baseURL,
  box,
}) => {
  const ben = await enterClass(page, browser, baseURL);
  const notices = await lookAway(ben);
  // The first call fails with the error that browsers give when a capture isn't started by a
  // recent click. The replacement removes itself before it rejects, so the second attempt, made by
  // a real click in the dialog, reaches the browser's own method.
  await ben.evaluate(() => {
    const { mediaDevices } = navigator;
    // The method needs no `bind` here: it isn't called through `ask`, only put back on
    // `mediaDevices`, and later calls go through that object again.
    const ask = mediaDevices.getDisplayMedia;
    mediaDevices.getDisplayMedia = () => {
      mediaDevices.getDisplayMedia = ask;
      return Promise.reject(new DOMException('the last click is long ago', 'InvalidStateError'));
    };
  });
  await cardOf(page, 'Ben Okafor').getByRole('button', { name: 'Grant Control' }).click();
  await expect.poll(notices).toEqual(['You can share your screen now. Open Duru to begin.']);
  await ben.getByRole('dialog', { name: 'Share Screen' }).getByRole('button', { name: 'Share Screen' }).click();
  await expect.poll(() => frames(box)).toBeGreaterThan(5);
});

test('students who ask for control are one notice, which leads to them', async ({ page, box }) => {
  await enterRoom(page);
  await expect(button(page, 'Give Student Control')).toBeVisible();
  for (const name of ['Cora', 'Dan', 'Eve']) await box.act(box.enter({ name, presenter: false }), 'control_request');
  // Three requests must share one notice, while the list behind 'Review' still counts all three.
  await expect(page.getByText('You have received a request for control.')).toHaveCount(1);
  await button(page, 'Review').click();
  await expect(page.getByText('Control Requests (3)')).toBeVisible();
});

test('the choice of displays for one student stays open when another one gets control', async ({ page, box }) => {
  await enterSmallClass(page, box);
  // From here on Cora's grant stays unanswered, which leaves time to open the choice of displays
  // for Dan. After `wake`, Cora gets control while that choice is open, and it must still accept a
  // press.
  box.hang();
  await cardOf(page, 'Cora').getByRole('button', { name: 'Grant Control' }).click();
  await cardOf(page, 'Dan').getByRole('button', { name: 'Split Screen' }).click();
  await expect(button(page, 'Bottom Right')).toBeVisible();
  await box.wake();
  await expect(column(page, 'Student In Control Column').getByText('Cora')).toBeVisible();
  await button(page, 'Bottom Right').click();
  await expect(column(page, 'Student In Control Column').getByText('Dan')).toBeVisible();
});

test('further students who ask for control don’t move the others under the teacher’s press', async ({ page, box }) => {
  await enterSmallClass(page, box);
  const remove = cardOf(page, 'Cora').getByRole('button', { name: 'Remove' });
  // With Cora and Dan already there, these five make seven. All of them are in the room before the
  // place is measured, so that only requests can move the list afterwards.
  const students = ['Eve', 'Finn', 'Gul', 'Hana', 'Ivo'].map((name) => box.enter({ name, presenter: false }));
  await expect(page.getByText('Students in Room (7)')).toBeVisible();
  const [first, ...others] = students;
  if (first) await box.act(first, 'control_request');
  await expect(page.getByText('Control Requests (1)')).toBeVisible();
  // Measured after the first request, so the test allows that one to shift the list. The other
  // four must leave the button exactly where it is, in position and in size.
  const place = await remove.boundingBox();
  for (const student of others) await box.act(student, 'control_request');
  await expect(page.getByText('Control Requests (5)')).toBeVisible();
  expect(await remove.boundingBox()).toEqual(place);
  await remove.click();
  await expect(page.getByRole('dialog')).toContainText('Cora');
});

test('the question whether to remove a student goes with that student only', async ({ page, box }) => {
  const [, dan] = await enterSmallClass(page, box);
  const question = page.getByRole('dialog');
  // Cora's removal is confirmed but gets no answer yet. Escape puts its question away, and the one
  // about Dan is opened meanwhile. The late answer about Cora must not close it.
  box.hang();
  await cardOf(page, 'Cora').getByRole('button', { name: 'Remove' }).click();
  await button(page, 'Confirm Option').click();
  await page.keyboard.press('Escape');
  await cardOf(page, 'Dan').getByRole('button', { name: 'Remove' }).click();
  await expect(question).toContainText('Dan');
  await box.wake();
  await expect(cardOf(page, 'Cora')).toHaveCount(0);
  // When the page shows Eve, it has also got the reply to the removal.
  box.enter({ name: 'Eve', presenter: false });
  await expect(cardOf(page, 'Eve')).toBeVisible();
  await expect(question).toContainText('Dan');
  // Dan leaves of his own accord, so the question about him has lost its subject and must go
  // without an answer.
  if (dan) box.room.leave(dan);
  await expect(question).toHaveCount(0);
});

test('a request that a colleague has granted is not open any more', async ({ page, box }) => {
  const [cora, dan] = await enterSmallClass(page, box);
  if (!cora || !dan) throw new Error('The students are not in the room.');
  for (const student of [cora, dan]) await box.act(student, 'control_request');
  await expect(page.getByText('Control Requests (2)')).toBeVisible();
  const colleague = box.enter({ name: 'Eve', presenter: true });
  // The grant comes from another presenter and not from this page. The page must learn of it from
  // the box, move Cora to those in control and count one request instead of two.
  await box.act(colleague, 'control_grant', { id: cora.id, version: 2 });
  await expect(column(page, 'Student In Control Column').getByText('Cora')).toBeVisible();
  await expect(page.getByText('Control Requests (1)')).toBeVisible();
});

test('whoever is sent to another room goes there', async ({ page, box }) => {
  await enterRoom(page, BEN);
  await expect(button(page, 'Request Control')).toBeVisible();
  box.room.tellAll('kicked', { room_id: '3' });
  await expect(page.getByRole('heading', { name: /Room 12/ })).toBeVisible();
  await expect(page).toHaveURL(/\/room\/3$/);
  // Going to the other room also means leaving this one: its box must have no device left, or the
  // student would stay listed in both.
  await expect.poll(() => box.room.devices.size).toBe(0);
});

test('an unsent announcement holds up the browser’s Back each time, and the way to another room', async ({
  page,
  box,
}) => {
  await enterRoom(page, 'lena@harbourview.example');
  await expect(shareButton(page)).toBeVisible();
  await button(page, 'Announcements').click();
  const unsent = page.getByPlaceholder('Type your message here...');
  await unsent.fill('Unsent');
  const question = page.getByRole('dialog', { name: 'Discard changes?' });
  // The second press of the Back button closes the question.
  for (const isAsked of [true, false, true]) {
    // Each press of Back must leave the address as it was, whether it opens the question or closes
    // it. The third press shows that the hold works again after it has been used once.
    await page.goBack();
    await expect(question).toBeVisible({ visible: isAsked });
    await expect(page).toHaveURL(/room\/1\/announcements$/);
  }
  await button(page, 'Cancel Option').click();
  await expect(question).toBeHidden();

  // A lost link closes the room's screens. The question leaves the user the keyboard.
  await unsent.press('End');
  box.dropLinks();
  // The text has 21 characters, 100 ms apart, so typing lasts about two seconds. The question
  // should appear within that time, and the complete text afterwards proves that it took no
  // keystroke.
  await unsent.pressSequentially(' text, and more of it', { delay: 100 });
  await expect(question).toBeVisible();
  await expect(unsent).toHaveValue('Unsent text, and more of it');
  await button(page, 'Cancel Option').click();

  box.room.tellAll('kicked', { room_id: '3' });
  await expect(question).toBeVisible();
  await button(page, 'Confirm Option').click();
  await expect(page.getByRole('heading', { name: /Room 12/ })).toBeVisible();
  await expect(page).toHaveURL(/room\/3$/);
});

test('however long a name is, its buttons stay in reach', async ({ page, box }) => {
  await enterRoom(page);
  await expect(button(page, 'Give Student Control')).toBeVisible();
  box.enter({ name: 'Maximiliane Konstantinopoulou-Featherstonehaugh of Upper Harbourview', presenter: false });
  await button(page, 'Give Student Control').click();
  await expect(button(page, 'Remove')).toBeInViewport({ ratio: 1 });
  // The same button must also be entirely in view at the width of a phone, where a long name
  // leaves it the least room.
  await page.setViewportSize({ height: 844, width: 390 });
  await expect(button(page, 'Remove')).toBeInViewport({ ratio: 1 });
});

test('a student who types loses no letter, and reads the question before anything is sent', async ({ page, box }) => {
  await enterRoom(page, BEN);
  await expect(button(page, 'Request Control')).toBeVisible();
  const teacher = box.enter({ name: 'Dana', presenter: true });
  const questions = [{ answers: [], time_limit: null, type: 'free_form' }];
  await box.act(teacher, 'poll_start', { delay: 0, questions, type: 'instant', version: 2 });
  const text = page.getByLabel('Response Textarea').getByRole('textbox');
  const question = page.getByRole('dialog');
  // The box knows this student by an id, which the order below needs, so the device is looked up
  // by its name.
  const [ben] = [...box.room.devices.values()].filter(({ name }) => name === 'Ben Okafor');
  const written = 'Water boils earlier on a mountain,\nsince less air presses on it.';

  await text.focus();
  // Not awaited on purpose: 64 characters at 60 ms each take nearly four seconds, and the
  // presenter's order comes in the middle of them. The line break in the text is typed as Enter,
  // which must go into the answer and not agree to the question.
  const typing = page.keyboard.type(written, { delay: 60 });
  await box.act(teacher, 'display_stream', { hidden: true, id: ben?.id, version: 3 });
  await expect(question).toContainText('A presenter wants to view your screen.');
  await typing;
  await expect(text).toHaveValue(written);
  await expect(question).toBeVisible();

  // The first Tab moves to the question itself and not to one of its buttons, so Enter does
  // nothing there, and no picture has been sent. Only the third Tab reaches the button that
  // agrees.
  await page.keyboard.press('Tab');
  await expect(question).toBeFocused();
  await page.keyboard.press('Enter');
  expect(frames(box)).toBe(0);
  await page.keyboard.press('Tab');
  await expect(button(page, 'Cancel Option')).toBeFocused();
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect.poll(() => frames(box)).toBeGreaterThan(0);
});

test('a preview is for the teacher alone until it is shown', async ({ page, browser, baseURL, box }) => {
  const student = await enterClass(page, browser, baseURL);
  const dialog = page.getByRole('dialog', { name: 'Preview Stream Dialog' });
  // Expects the teacher's class screen to be open and no display to be running. The comparison
  // with `[true]` proves two things at once: there is exactly one display, and it is hidden.
  const preview = async () => {
    await button(page, 'In Room Preview').click();
    await button(student, 'Confirm Option').click();
    await expect(dialog.getByRole('img')).toBeVisible();
    expect(box.room.displays.map(({ data }) => data.hidden)).toEqual([true]);
  };

  await preview();
  await dialog.getByRole('button', { name: 'Deny' }).click();
  await expect(dialog).toBeHidden();
  await expect.poll(() => box.room.displays).toEqual([]);

  const notices = await lookAway(student);
  await preview();
  await dialog.getByRole('button', { name: 'Share Screen' }).click();
  await expect(dialog).toBeHidden();
  await expect.poll(() => box.room.displays.map(({ data }) => data.hidden)).toEqual([false]);
  await expect.poll(notices).toContain('Everyone in the room can see your screen now.');
  await button(page, 'Revoke Control').click();
  await expect.poll(() => box.room.displays).toEqual([]);

  await preview();
  // The box refuses to lift the hiding. The preview must then end altogether, since the dialog
  // closes and a hidden display would otherwise run on with nobody watching.
  box.faults = { stream_hide: { refuse: 'later' } };
  await dialog.getByRole('button', { name: 'Share Screen' }).click();
  await expect(dialog).toBeHidden();
  await expect.poll(() => box.room.displays, 'the class does not see it, and the teacher no more').toEqual([]);
  box.faults = {};

  await preview();
  await page.goBack();
  await expect.poll(() => box.room.displays).toEqual([]);

  await button(page, 'Give Student Control').click();
  await preview();
  // `enterClass` lets the teacher in before the student, so the first device is the teacher's.
  // Only that link is dropped; the student stays connected, and the preview must end nonetheless.
  const [teacher] = box.room.devices.values();
  box.dropLinks(false, teacher);
  await expect(dialog).toBeHidden();
  await expect.poll(() => box.room.displays, 'nobody looks at it any more').toEqual([]);

  await button(page, 'Give Student Control').click();
  await button(page, 'In Room Preview').click();
  await button(student, 'Cancel Option').click();
  await expect(dialog).toBeHidden();
  expect(box.room.displays).toEqual([]);

  await preview();
  // This finds the first order of the test, for the same student. The colleague repeats it with
  // `hidden: false`, so the student is now shown to everybody and the teacher's preview has no
  // purpose any more.
  const order = box.log.find(({ name }) => name === 'display_stream');
  await box.act(box.enter({ name: 'Eve', presenter: true }), 'display_stream', { ...order?.data, hidden: false });
  await expect(dialog, 'a colleague shows the student to the class').toBeHidden();
});

const askForPreview = (page: Page, student: string) =>
  cardOf(page, student).getByRole('button', { name: 'In Room Preview' }).click();

test('a preview that gets no answer can be denied, and ends when it begins after all', async ({ page, box }) => {
  await enterSmallClass(page, box);
  box.hang();
  await askForPreview(page, 'Cora');
  await button(page, 'Deny').click();
  await expect(page.getByRole('dialog')).toBeHidden();
  await box.wake();
  // The list of displays is also empty before the preview begins, so it proves nothing alone.
  // Waiting for `display_none` first makes sure that the client has ended the late preview.
  await expect.poll(() => box.requests).toContain('display_none');
  await expect.poll(() => box.room.displays).toEqual([]);
});

/** Fills a phone's screen with students' cards, so that one lies beneath each button of a dialog. */
async function enterLargeClass(page: Page, box: Box) {
  await enterSmallClass(page, box);
  // Together with Cora and Dan this makes eleven cards. The numbers stop at 9 because 'Eve 1'
  // would also match the card of an 'Eve 10'.
  for (let place = 1; place <= 9; place++) box.enter({ name: `Eve ${place}`, presenter: false });
  await page.setViewportSize(PHONE);
}

/** Expects that the room sees no student, also after everything that the client has asked for until now. */
async function expectNobodyShown(page: Page, box: Box) {
  const shown = () => box.room.displays.map(({ data }) => (data.streamer as { name: string }).name);
  await expect.poll(shown).not.toContain('Cora');
  // Dan's preview serves as a marker. A stray order for Cora might still be on its way when the
  // check above passes, but it was sent before this one. Once Dan is shown, a single look is
  // enough: he must be alone.
  await askForPreview(page, 'Dan');
  await expect.poll(shown).toContain('Dan');
  expect(shown()).toEqual(['Dan']);
}

test('a double press that denies a preview gives control to nobody beneath', async ({ page, box }) => {
  await enterLargeClass(page, box);
  await askForPreview(page, 'Cora');
  await button(page, 'Deny').dblclick({ delay: 20 });
  await expectNobodyShown(page, box);
});

/** Presses a button of a dialog or a panel, and is pressing it again when the dialog closes, as a finger in a hurry does. */
async function tapTwice(page: Page, box: Box, name: string) {
  // Raw touch events are sent because the start and the end of a touch must be separate steps,
  // with the dialog closing in between. Such a session exists only in Chromium.
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  await button(page, name).click({ trial: true }); // the panel may still be sliding in
  // The place is measured once, and both touches use its centre: a button at x = 20 with a width
  // of 100 is touched at 70. The second touch thus hits the same point whatever lies there by
  // then.
  const { x, y, width, height } = (await button(page, name).boundingBox())!;
  const finger = { x: x + width / 2, y: y + height / 2 };
  const touch = () => session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [finger] });
  const release = () => session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  // While the box hangs, the first touch leaves the button disabled and the dialog open. The
  // second touch starts in that state, `wake` lets the dialog close, and the finger is lifted only
  // afterwards. In any other order the release wouldn't meet the cards beneath.
  box.hang();
  await touch();
  await release();
  await expect(button(page, name)).toBeDisabled();
  await touch();
  await box.wake();
  // A button within an `inert` part counts as gone, even if it is still drawn, because it can't be
  // pressed any more.
  await expect(button(page, name).and(page.locator(':not([inert] *)'))).toBeHidden();
  await release();
}

test('a finger that is on a question or a panel when it closes presses nothing beneath', async ({ page, box }) => {
  await enterLargeClass(page, box);
  await cardOf(page, 'Cora').getByRole('button', { name: 'Split Screen' }).click();
  await tapTwice(page, box, 'Top Left');
  await expect(page.getByText('Students in Control (1)')).toBeVisible();
  await button(page, 'Stop All').last().click();
  await tapTwice(page, box, 'Confirm Option');
  await expectNobodyShown(page, box);
  // One order gave Cora her quarter and one is Dan's preview from the line above. A third would
  // mean that a finger has pressed a card beneath.
  expect(box.requests.filter((name) => name === 'display_stream')).toHaveLength(2);
});

test('in a split room a share takes one quarter, without sound', async ({ page, box }) => {
  await enterRoom(page);
  await shareButton(page).hover();
  await page.mouse.down();
  // The button is held for 700 ms, which must open the choice of quarters instead of starting a
  // share on the whole screen.
  await page.waitForTimeout(700);
  await page.mouse.up();
  await expect(button(page, 'Bottom Right')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(shareButton(page), 'where the long press was').toBeFocused();

  // Holding the space bar is a long press, too.
  await page.keyboard.down('Space');
  await page.waitForTimeout(700);
  await page.keyboard.up('Space');
  await expect(button(page, 'Bottom Right')).toBeVisible();
  for (let step = 0; step < 5; step++) await page.keyboard.press('Tab');
  await expect(button(page, 'Bottom Right')).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.getByText('You are sharing on:')).toBeVisible();
  // Exactly one display may exist. The bottom right quarter is screen 4, and the share is muted.
  expect(box.room.displays.map(({ data, screens }) => [screens, data.mute])).toEqual([[[4], true]]);
});

test('the statistics of a stream are drawn while somebody looks', async ({ page, backend, box }) => {
  // The setting is changed before the page enters the room, so that the page finds it switched on
  // from the start.
  await backend.change('organisations', '1', { enable_stream_stats: true });
  await enterRoom(page);
  await shareButton(page).click();
  await page.getByRole('button', { name: /stream stats/i }).click();
  const chart = page.getByRole('img', { name: /stream stats/i });
  await expect(chart).toBeVisible();
  const lines = () =>
    chart.evaluate((canvas: HTMLCanvasElement) => {
      // Leaves out 40 rows at the top and 40 at the bottom. Each pixel takes four bytes: red,
      // green, blue and opacity. Red above 200 with blue below 90 counts as yellow, so (255, 210,
      // 0) counts and white doesn't, as its blue is 255. Without a drawing context the result is
      // 0.
      const { data } = canvas.getContext('2d')?.getImageData(0, 40, canvas.width, canvas.height - 80) ?? { data: [] };
      let yellow = 0;
      for (let at = 0; at < data.length; at += 4) if ((data[at] ?? 0) > 200 && (data[at + 2] ?? 0) < 90) yellow += 1;
      return yellow;
    });
  await expect.poll(lines).toBeGreaterThan(20);
  await button(page, 'Back').last().click();
  await expect.poll(() => box.requests.at(-1)).toBe('stream_stats_unsubscribe');

  // The answer to the subscription is held back by half a second, and the user leaves before it
  // comes. The client must still unsubscribe, or the box would go on sending figures that nobody
  // sees; `followed` confirms that no device follows a stream.
  box.faults = { stream_stats_subscribe: { delay: 500 } };
  await page.getByRole('button', { name: /stream stats/i }).click();
  await expect.poll(() => box.requests.at(-1)).toBe('stream_stats_subscribe');
  await button(page, 'Back').last().click();
  await expect.poll(() => box.requests.at(-1)).toBe('stream_stats_unsubscribe');
  const followed = () => [...box.room.devices.values()].flatMap(({ follows }) => [...follows]);
  await expect.poll(followed).toEqual([]);

  const dana = box.enter({ name: 'Dana', presenter: true });
  await box.act(dana, 'display_stream', { id: dana.id, screens: [1], stream: 'webrtc', version: 4 });
  // The teacher's own share is still running, so the newest display, the last in the list, is
  // Dana's. Opening its address directly loads the page anew, and it must subscribe to that stream
  // and no other.
  const shown = box.room.displays.at(-1)?.id;
  await page.goto(`/home/rooms/room/1/stream-stats/${shown}`);
  await expect.poll(followed).toEqual([shown]);
  await expect(chart).toBeVisible();
});
