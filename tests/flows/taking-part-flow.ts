import type { Browser, Page } from '@playwright/test';
import type { Box } from '../../peers/box/index.ts';
import { freeze } from '../../peers/box/subjects/streams/streams.ts';
import {
  anotherPage,
  BEN,
  button,
  CORA,
  dropLink,
  enterRoom,
  expect,
  isInSight,
  openRoom,
  shareButton,
  SMALL_WINDOW,
  test,
} from './client.ts';
import { acknowledge, raiseEmergency, SCIENCE_WING, tellBackend } from './emergencies.ts';

const answer = (page: Page, place: number) => button(page, 'Feedback Answer').nth(place);

/** Enters the room as the teacher on this page, and as the student Ben on a page of his own. */
async function enterWithBen(page: Page, browser: Browser, baseURL: string | undefined) {
  const ben = await anotherPage(browser, baseURL);
  await Promise.all([enterRoom(page), enterRoom(ben, BEN)]);
  return ben;
}

async function choose(page: Page, list: string, option: string) {
  await page.getByRole('combobox', { name: list }).click();
  await page.getByRole('option', { name: option }).click();
}

/** The link drops while a question runs. The client comes back, and the answers open again. */
async function loseLink(page: Page, box: Box) {
  // The client tells the box each time when it opens the answers.
  const opened = () => box.log.filter(({ data, name }) => name === 'poll_active' && data.active).length;
  const before = opened();
  box.faults.handshake = { delay: 2000 };
  box.dropLinks();
  await expect.poll(opened).toBe(before + 1);
  await expect(button(page, 'Stop Feedback')).toBeVisible();
}

/** Resolves with a function that tells whether the page keeps the computer awake, by what it asks for from now on. */
async function watchWakeLocks(page: Page) {
  await page.context().grantPermissions(['screen-wake-lock']);
  await page.evaluate(() => {
    const locks: WakeLockSentinel[] = [];
    const request = navigator.wakeLock.request.bind(navigator.wakeLock);
    navigator.wakeLock.request = async (type) => {
      const lock = await request(type);
      locks.push(lock);
      return lock;
    };
    Object.assign(window, { isAwake: () => locks.some(({ released }) => !released) });
  });
  return () => page.evaluate(() => (window as unknown as { isAwake: () => boolean }).isAwake());
}

async function endPoll(page: Page) {
  await button(page, 'Stop Feedback').click();
  await button(page, 'Confirm Option').click();
  await button(page, 'Start Feedback').click();
}

test('the class answers each kind of question, and the teacher sees it live', async ({
  page,
  browser,
  baseURL,
  box,
}) => {
  const ben = await enterWithBen(page, browser, baseURL);
  const colleague = box.enter({ name: 'Dana', presenter: true });
  const theirs = [{ answers: [{}, {}], time_limit: null, type: 'yes_no' }];
  await box.act(colleague, 'poll_start', { delay: 0, questions: theirs, type: 'instant', version: 2 });
  await expect(button(page, 'Polls')).toBeEnabled();
  await button(page, 'Assessment').click();

  const kind = button(page, 'Assessment Type');
  await page.setViewportSize(SMALL_WINDOW);
  await kind.first().click();
  await expect.poll(() => kind.last().evaluate(isInSight)).toBe(true);
  await expect(button(page, 'Start Assessment')).toBeInViewport({ ratio: 1 });
  await expect(page.getByRole('combobox', { name: 'Assessment Time Limit' })).toBeInViewport({ ratio: 1 });
  await button(page, 'Assessment Option').nth(1).click();
  await choose(page, 'Assessment Time Limit', '1 Minute');
  await button(page, 'Start Assessment').click();
  await expect(page.getByText('Sorry, a session has already been started in this room.')).toBeVisible();
  // The colleague may have forgotten the question.
  await button(page, 'End It').click();
  await expect.poll(() => box.room.state.instant_poll).toBeNull();

  await button(page, 'Start Assessment').click();
  await page.setViewportSize({ height: 800, width: 1280 });
  await expect(ben.getByLabel('Feedback Timer')).toHaveText(/00:5\d\s+Remaining/);
  await ben.setViewportSize({ height: 560, width: 390 });
  await button(ben, 'Request Control').focus();
  await expect.poll(() => button(ben, 'Request Control').evaluate(isInSight), 'not behind the question').toBe(true);
  await ben.setViewportSize({ height: 800, width: 1280 });
  await answer(ben, 1).click();
  await expect(page.getByText('1 of 1 (100%) participants')).toBeVisible();
  const cora = await anotherPage(browser, baseURL);
  await enterRoom(cora, CORA);
  await expect(answer(cora, 3), 'who comes late is asked, too').toHaveText('D');
  await expect(page.getByText('1 of 2 (50%) participants')).toBeVisible();
  await answer(cora, 3).click();

  const table = page.getByRole('table');
  await expect(table.getByLabel('Poll Response')).toHaveText(['D', 'B']);
  await expect(table).not.toContainText('Ben');
  await button(page, 'Toggle Feedback Results').click();
  await expect(table).toContainText('Ben Okafor');

  await page.reload();
  await expect(page.getByText('2 of 2 (100%) participants'), 'the box keeps the results').toBeVisible();
  await page.getByLabel('Pie Chart').click();
  await expect(page.getByRole('listitem').filter({ hasText: '50.0%' })).toHaveText([/B/, /D/]);
  await answer(cora, 1).click();
  await expect(page.getByRole('img', { name: 'A: 0, B: 2, C: 0, D: 0' })).toBeVisible();
  await endPoll(page);
  await expect(button(ben, 'Feedback Answer')).toHaveCount(0);

  await page.setViewportSize({ height: 360, width: 740 });
  await kind.nth(4).click();
  await button(page, 'Start Assessment').click();
  await expect(button(page, 'Stop Feedback')).toBeInViewport();
  await page.setViewportSize({ height: 800, width: 1280 });
  await ben.setViewportSize(SMALL_WINDOW);
  await expect(button(ben, 'Submit Response')).toBeInViewport({ ratio: 1 });
  await ben.getByLabel('Response Textarea').getByRole('textbox').fill(' It melts ');
  await button(ben, 'Submit Response').click();
  await expect(table).toContainText(' It melts ');
  await endPoll(page);

  await button(page, 'Polls').last().click();
  await choose(page, 'Select Feedback Template', 'How do you feel today?');
  await button(page, 'Start Poll').click();
  // The mouse moves a little during the press, but doesn't drag the picture.
  const upset = ben.getByRole('img', { name: 'Upset' });
  await upset.hover({ position: { x: 4, y: 4 } });
  await ben.mouse.down();
  await upset.hover({ position: { x: 16, y: 4 } });
  await ben.mouse.up();
  await expect(table.getByRole('img', { name: 'Upset' })).toBeVisible();
});

test('a long answer outlives a lost link and an alarm, but not its question', async ({ backend, page, box }) => {
  await enterRoom(page, BEN);
  await expect(button(page, 'Request Control')).toBeVisible();
  const teacher = box.enter({ name: 'Dana', presenter: true });
  const questions = [{ answers: [], time_limit: null, type: 'free_form' }];
  const ask = () => box.act(teacher, 'poll_start', { delay: 0, questions, type: 'instant', version: 2 });
  const text = page.getByLabel('Response Textarea').getByRole('textbox');
  await ask();
  await text.fill('It melts, because');
  box.dropLinks();
  await expect(text).toHaveCount(0);
  await expect(text).toHaveValue('It melts, because');
  const { id } = await raiseEmergency(backend, { room_group_id: SCIENCE_WING });
  await acknowledge(page).click();
  await tellBackend(backend, `emergencies/${id}/cancel`, {});
  await expect(button(page, 'Close Dialog')).toHaveCount(0);
  await openRoom(page);
  await expect(text).toHaveValue('It melts, because');

  await box.act(teacher, 'poll_stop', { type: 'instant' });
  await expect(text).toHaveCount(0);
  await ask();
  await expect(text).toHaveValue('');

  // The next question begins while the student is away.
  await text.fill('It freezes, because');
  await page.goBack();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  await box.act(teacher, 'poll_stop', { type: 'instant' });
  await ask();
  await openRoom(page);
  await expect(text).toHaveValue('');
});

test('a student knows which answer counts', async ({ page, box }) => {
  box.room.set({ access_mode: 'open' });
  await enterRoom(page, BEN);
  await expect(shareButton(page)).toBeEnabled();
  const teacher = box.enter({ name: 'Dana', presenter: true });
  const ask = (type: string, answers: object[]) =>
    box.act(teacher, 'poll_start', {
      delay: 0,
      questions: [{ answers, time_limit: null, type }],
      type: 'instant',
      version: 2,
    });
  const stop = () => box.act(teacher, 'poll_stop', { type: 'instant' });

  await ask('multi_letter', [{}, {}, {}]);
  await answer(page, 1).click();
  await expect(answer(page, 1)).toHaveAttribute('aria-pressed', 'true');
  box.faults.poll_respond = { refuse: 'later' };
  await answer(page, 2).click();
  await expect(page.getByText('an error occurred while trying to submit your response')).toBeVisible();
  await expect(answer(page, 2)).toHaveAttribute('aria-pressed', 'false');
  await expect(answer(page, 1)).toHaveAttribute('aria-pressed', 'true');
  box.faults = {};

  await stop();
  await ask('free_form', []);
  const text = page.getByLabel('Response Textarea').getByRole('textbox');
  const sent = page.getByText('Your answer has been sent.');
  await text.fill('It melts');
  await button(page, 'Submit Response').click();
  await expect(sent).toBeVisible();
  await text.fill('It melts, because');
  await expect(sent).toBeHidden();
});

test('the teacher keeps the answers of an assessment that has ended, until the next one', async ({ page, box }) => {
  await enterRoom(page);
  await button(page, 'Assessment').click();
  await button(page, 'Assessment Type').nth(4).click();
  await button(page, 'Start Assessment').click();
  await expect(button(page, 'Stop Feedback')).toBeVisible();
  // This answer is longer than any client lets a student write.
  await box.act(box.enter({ name: 'Ben', presenter: false }), 'poll_respond', {
    label: 'long'.repeat(500_000),
    version: 2,
  });
  const answer = page.getByLabel('Poll Response');
  await expect(answer).toHaveText(/^(long){2500}$/);

  // The poll ends while the teacher is on another screen.
  await button(page, 'Back').last().click();
  await expect(page).toHaveURL(/room\/1$/);
  await box.act(box.enter({ name: 'Dana', presenter: true }), 'poll_stop', { type: 'instant' });
  await button(page, 'Polls').click();
  await expect(page.getByText('Select a Poll Question:')).toBeVisible();
  await button(page, 'Assessment').last().click();
  await expect(answer).toBeVisible();
  const links = box.room.devices.size;
  box.dropLinks();
  await expect.poll(() => box.room.devices.size).toBe(links);
  await expect(answer).toBeVisible();
  // Somebody who looks at their inbox leaves the room.
  await button(page, 'Back').last().click();
  await page.getByText('Room List').click();
  await openRoom(page);
  await button(page, 'Assessment').click();
  await expect(answer).toBeVisible();
  await button(page, 'Start Feedback').click();
  await expect(button(page, 'Assessment Type').first()).toBeVisible();
});

test('a poll pauses an own share, which goes on afterwards', async ({ page, box }) => {
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => box.room.displays.map(({ data }) => data.ready)).toEqual([true]);
  const isFrozen = () => box.room.displays.map(({ data }) => data.frozen);
  await button(page, 'Polls').click();
  await expect(page.getByText('Select a Poll Question:')).toBeVisible();
  expect(isFrozen()).toEqual([true]);
  await button(page, 'Back').last().click();
  await expect.poll(isFrozen).toEqual([false]);
  await expect(page.getByText('Your display has been unpaused.')).toBeVisible();

  // If the teacher has paused the share, it stays paused.
  await button(page, 'Pause').click();
  await expect.poll(isFrozen).toEqual([true]);
  box.log = [];
  for (const screen of ['Polls', 'Assessment']) {
    await button(page, screen).click();
    await expect(page).toHaveURL(/student-/);
    await button(page, 'Back').last().click();
    await expect(page).toHaveURL(/room\/1$/);
  }
  await button(page, 'Resume').click();
  await expect.poll(isFrozen).toEqual([false]);
  expect(box.log.filter(({ name }) => name === 'stream_freeze').map(({ data }) => data.freeze)).toEqual([false]);
});

test('the results of a question show what the class saw then, not what it saw before', async ({ page, box }) => {
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => [...box.room.receivers.values()][0]?.firstFrameAt).toBeTruthy();
  await button(page, 'Assessment').click();
  const picture = button(page, 'Poll Screenshot').getByRole('img');
  const pictures: (string | null)[] = [];
  for (const _ of ['first', 'second']) {
    await button(page, 'Assessment Type').first().click();
    await button(page, 'Start Assessment').click();
    await expect(picture).toBeVisible();
    pictures.push(await picture.getAttribute('src'));
    // The browser's test picture moves on when the share does.
    for (const display of box.room.displays) freeze(box.room, display, false);
    const { frames = 0 } = [...box.room.receivers.values()][0] ?? {};
    await expect.poll(() => [...box.room.receivers.values()][0]?.frames).toBeGreaterThan(frames + 5);
    await endPoll(page);
  }
  expect(pictures[0]).not.toBe(pictures[1]);
});

test('one pause covers all questions and a lost link, and ends with the answers', async ({ page, box }) => {
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => box.room.displays.map(({ data }) => data.ready)).toEqual([true]);
  const isFrozen = () => box.room.displays.map(({ data }) => data.frozen);

  await button(page, 'Assessment').click();
  await expect(button(page, 'Assessment Type').first()).toBeVisible();
  await button(page, 'Polls').last().click();
  await expect(page.getByText('Select a Poll Question:')).toBeVisible();
  expect(isFrozen()).toEqual([true]);
  await button(page, 'Back').last().click();
  await expect.poll(isFrozen).toEqual([false]);
  await page.goBack();
  await expect(page.getByText('Select a Poll Question:')).toBeVisible();
  await expect.poll(isFrozen, 'the browser leads to the questions, too').toEqual([true]);

  await button(page, 'Assessment').last().click();
  await button(page, 'Assessment Type').first().click();
  await button(page, 'Start Assessment').click();
  await expect(button(page, 'Stop Feedback')).toBeVisible();
  await loseLink(page, box);
  expect(isFrozen()).toEqual([true]);
  await button(page, 'Back').last().click();
  await expect.poll(isFrozen).toEqual([false]);

  // The notice that the share goes on may lie above these buttons for a moment.
  await button(page, 'Assessment').click();
  await button(page, 'Pause Sharing').press('Enter');
  await expect.poll(isFrozen).toEqual([true]);
  await button(page, 'Stop Feedback').press('Enter');
  await button(page, 'Confirm Option').click();
  await expect(button(page, 'Start Feedback')).toBeVisible();
  await button(page, 'Back').last().click();
  await expect.poll(isFrozen, 'the button belongs to the answers').toEqual([false]);
  await page.goBack();
  await expect(button(page, 'Start Feedback')).toBeVisible();
  await expect.poll(isFrozen, 'the browser leads to the answers, too').toEqual([true]);
});

test('the class sees no second question being prepared', async ({ page, box }) => {
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => box.room.displays.map(({ data }) => data.ready)).toEqual([true]);
  const isFrozen = () => box.room.displays.map(({ data }) => data.frozen);
  await button(page, 'Assessment').click();
  await button(page, 'Assessment Type').first().click();
  await button(page, 'Start Assessment').click();
  await button(page, 'Resume Sharing').click();
  await expect.poll(isFrozen).toEqual([false]);
  await endPoll(page);
  await expect.poll(isFrozen).toEqual([true]);
});

test('answers that open by themselves pause the share', async ({ page, box }) => {
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => box.room.displays.map(({ data }) => data.ready)).toEqual([true]);
  const isFrozen = () => box.room.displays.map(({ data }) => data.frozen);
  const [laptop] = box.room.devices.values();
  const phone = Object.assign(box.enter({ name: 'Amira', presenter: true }), { userId: laptop?.userId });
  const questions = [{ answers: [{}, {}], time_limit: null, type: 'yes_no' }];
  const ask = () => box.act(phone, 'poll_start', { delay: 0, questions, type: 'instant', version: 2 });
  const hide = (isHidden: boolean) =>
    page.evaluate((value) => Object.defineProperty(document, 'hidden', { configurable: true, value }), isHidden);

  // Behind the slides, nobody would end the pause.
  await hide(true);
  await ask();
  box.room.tellAll('notice', { topic: 'stream_error' });
  await expect(page.getByText('Your stream disconnected unexpectedly')).toBeVisible();
  expect(isFrozen()).toEqual([false]);
  await box.act(phone, 'poll_stop', { type: 'instant' });
  await hide(false);

  await ask();
  await expect(button(page, 'Stop Feedback')).toBeVisible();
  expect(isFrozen()).toEqual([true]);
});

test('a share that is paused for a poll too late goes on', async ({ page, box }) => {
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => box.room.displays.map(({ data }) => data.ready)).toEqual([true]);
  box.hang();
  await button(page, 'Polls').click();
  await expect.poll(() => box.requests.at(-1)).toBe('stream_freeze');
  await button(page, 'Clocks and Timers').click();
  await expect(page.getByText('Stopwatch')).toBeVisible();
  await box.wake();
  await expect(page.getByText('Your display has been unpaused.')).toBeVisible();
  expect(box.room.displays.map(({ data }) => data.frozen)).toEqual([false]);
  await expect(page.getByText('Stopwatch'), 'no poll opens').toBeVisible();
});

test('a timer, a stopwatch and a clock run on the display, and others see them', async ({
  page,
  browser,
  baseURL,
  box,
}) => {
  const ben = await enterWithBen(page, browser, baseURL);
  await ben.setViewportSize({ height: 844, width: 390 });
  await box.act(box.enter({ name: 'Dana', presenter: true }), 'set_access_mode', { access_mode: 'open' });
  await button(ben, 'Clocks and Timers').click();
  const display = await browser.newPage();
  await display.goto(box.url);
  const time = display.locator('.widget time');

  await button(page, 'Clocks and Timers').click();
  await button(page, 'Timer').click();
  await expect(button(page, 'Display Timer')).toBeDisabled();
  const minutes = page.getByLabel('alertMinutes');
  await minutes.pressSequentially('70');
  await expect(minutes).toHaveValue('7');
  await minutes.click();
  await page.keyboard.type('6');
  await expect(minutes).toHaveValue('6');
  await button(page, 'Decrease Minutes').click();
  await page.getByLabel('Timer Name').fill('Clear your bench');
  await button(page, 'Display Timer').click();
  await expect(time).toHaveText(/00:04:5\d/);
  await expect(page.getByText('You are displaying a timer called "Clear your bench"')).toBeVisible();
  await expect(minutes).toHaveValue('00');
  await button(page, 'Stop Pause').press('Enter');
  await expect(button(page, 'Start Resume')).toHaveText('Resume');
  await expect(button(page, 'Start Resume'), 'the keyboard stays where it is').toBeFocused();

  await expect(ben.getByText('Amira Stone is displaying a timer')).toBeVisible();
  await expect(button(ben, 'Start Resume')).toBeDisabled();
  await button(page, 'Stop').click();
  await expect(button(ben, 'Stop')).toBeHidden();

  await button(ben, 'Stopwatch').click();
  await button(ben, 'Display Stopwatch').click();
  await button(ben, 'Start Resume').click();
  await button(ben, 'Lap').click();
  await expect(display.getByRole('listitem')).toHaveText(/^1\s+00:0/);
  await button(page, 'Stop Pause').click();
  await button(page, 'Reset').click();
  await expect(time).toHaveText('00:00.00');

  const isAwake = await watchWakeLocks(page);
  await button(page, 'Clock').click();
  await button(page, 'Hybrid Clock').click();
  await button(page, 'Display Clock').click();
  await expect(time).toHaveText(/^\d\d:\d\d:\d\d$/);
  // A computer that falls asleep leaves the room, and takes its clock along.
  await expect.poll(isAwake).toBe(true);

  // The clock would end when the user leaves the room, so the client asks each time.
  const question = page.getByText('Leaving the room will stop any currently running clocks');
  await page.goBack();
  await expect(page).toHaveURL(/room\/1$/);
  await page.goBack();
  await expect(question).toBeVisible();
  await button(page, 'Cancel Option').click();
  await expect(page).toHaveURL(/room\/1$/);
  await page.goBack();
  await expect(question).toBeVisible();
  await button(page, 'Confirm Option').click();
  await expect(time).toBeHidden();
  await expect.poll(isAwake).toBe(false);
});

test('a message reaches everybody, opens web pages only, and is gone when withdrawn', async ({
  page,
  browser,
  baseURL,
  box,
}) => {
  const ben = await enterWithBen(page, browser, baseURL);
  const compose = async () => {
    await button(page, 'Message Class').click();
    await button(page, 'New Message').click();
  };
  const message = page.getByLabel('Message', { exact: true });
  const text = 'Read http://127.0.0.1:1/salts and\njavascript:alert(1)';
  await compose();
  await message.fill(text);
  // A student who comes back later isn't told of a message that is already there.
  await dropLink(box, 2);
  await expect(message).toBeHidden();
  await compose();
  await expect(message).toHaveValue(text);
  await button(page, 'Send Message').click();
  await expect(page.getByText('Your message has been shared with the class.')).toBeVisible();

  await button(ben, 'View Message').click();
  const dialog = ben.getByRole('dialog');
  await expect(dialog.getByRole('button', { name: 'Open Link' })).toHaveText(['http://127.0.0.1:1/salts']);
  const [opened] = await Promise.all([ben.context().waitForEvent('page'), button(ben, 'Open Link').click()]);
  await opened.close();
  await expect(button(ben, 'New Message')).toBeHidden();
  await button(page, 'Clear').click();
  await expect(dialog).toContainText('There is currently no class message available.');

  // With an older box, teachers share links instead of messages. The client opens only links to web pages.
  box.reset({ profile: 'old' });
  await expect(button(page, 'Share Link')).toBeVisible();
  await expect(
    page.getByRole('button', { name: /^(Zuve Radirir|Play Video|Wellness)/ }),
    'it plays no queue',
  ).toHaveCount(0);
  await button(page, 'Share Link').click();
  await page.getByRole('textbox', { name: 'Share Link' }).fill('javascript:alert(1)');
  await expect(button(ben, 'Share Link')).toBeVisible();
  await button(page, 'Send Link').click();
  await expect(page.getByText('Your link has been shared.')).toBeVisible();
  await button(ben, 'View Link').click();
  await button(ben, 'Open Link').click();
  expect(ben.context().pages()).toHaveLength(1);
  await page.getByRole('textbox', { name: 'Share Link' }).fill('Salts: http://127.0.0.1:1/salts');
  await button(page, 'Send Link').click();
  await expect(button(ben, 'Open Link')).toHaveText('Salts: http://127.0.0.1:1/salts');
  const [shared] = await Promise.all([ben.context().waitForEvent('page'), button(ben, 'Open Link').click()]);
  await shared.close();
  await button(page, 'Clear Link').click();
  await expect(ben.getByText('There is currently no shared link available.')).toBeVisible();
});
