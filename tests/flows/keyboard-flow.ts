/*
 * Walks through the client with Tab, Enter, Space and the arrows. `reach` presses Tab from
 * wherever the focus is now until it has the target, and `pressByKey` and `type` build on it. A
 * step that loses the focus thus costs the next one a long way round. `arrive` marks the places
 * where a new screen has to show and axe looks for barriers. Hidden focus and barriers are soft
 * failures: the test fails, but goes on and reports the rest.
 */
import type { Locator, Page } from '@playwright/test';
import { AXE, barriers } from './barriers.ts';
import {
  AMIRA,
  anotherPage,
  BEN,
  button,
  enterRoom,
  expect,
  LAPTOP,
  PASSWORD,
  PHONE,
  ROOM,
  shareButton,
  SMALL_WINDOW,
  test,
} from './client.ts';
import { titles } from './content.ts';
import { raiseEmergency } from './emergencies.ts';

/** The most controls that may lie between two controls which follow each other in a lesson. */
const MOST_STEPS = 60;

/** Runs in the page. Returns what has the focus now, and whether a bar, a menu or another screen hides all of it. */
function look(target: Element) {
  const focused = document.activeElement ?? document.body;
  // An input can be tiny or invisible within its label, so the label's area counts.
  const { height, left, top, width } = (focused.closest('label') ?? focused).getBoundingClientRect();
  // Looks at three points on the diagonal; one in sight is enough. A control 200 wide that begins
  // at 100 is probed at 140, 200 and 260 across.
  const isInSight = [0.2, 0.5, 0.8].some((part) => {
    // This is null for a point outside the window, so a control that is scrolled away counts as
    // hidden.
    const seen = document.elementFromPoint(left + width * part, top + height * part);
    // The point may show a part of the control, such as its icon, or an element around it, such as
    // its label.
    return seen && (focused.contains(seen) || seen.contains(focused));
  });
  // The name serves the messages of failures: the label for screen readers, or else the tag.
  return { isHidden: !isInSight, isThere: focused === target, name: focused.ariaLabel ?? focused.localName };
}

/** Moves the focus to a control as people without a mouse do. */
async function reach(page: Page, target: Locator) {
  await expect(target).toBeEnabled();
  const passed: string[] = [];
  let focus = await target.evaluate(look);
  // Presses nothing if the target has the focus already.
  while (!focus.isThere) {
    passed.push(focus.name);
    // The names passed so far tell where the focus got lost. The sixtieth one fails, so a target
    // may be at most 59 presses away.
    expect(passed.length, `out of reach, behind ${passed.join(', ')}`).toBeLessThan(MOST_STEPS);
    await page.keyboard.press('Tab');
    await expect(target).toBeEnabled(); // a dialog that has changed is disabled for a moment
    focus = await target.evaluate(look);
    expect.soft(focus.isHidden, `${focus.name} has the focus, and nobody sees it`).toBe(false);
  }
}

async function pressByKey(page: Page, target: Locator) {
  await reach(page, target);
  await page.keyboard.press('Enter');
}

async function type(page: Page, target: Locator, text: string) {
  await reach(page, target);
  await page.keyboard.type(text);
}

/** Expects that the element `sign` shows, and that axe finds no barriers. */
async function arrive(page: Page, sign: Locator) {
  await expect(sign).toBeVisible();
  expect.soft(await barriers(page)).toEqual([]);
}

for (const [layout, size] of Object.entries({ laptop: LAPTOP, window: SMALL_WINDOW, phone: PHONE })) {
  // `_box` is never used, but naming it makes Playwright set up the box for this test.
  test(`a whole lesson goes by keyboard alone: ${layout}`, async ({ backend, baseURL, box: _box, browser, page }) => {
    test.slow(); // many steps, each looked through by axe
    // An init script runs again after each load, so axe is there on every page that the lesson
    // visits.
    await page.addInitScript({ path: AXE });
    await page.emulateMedia({ reducedMotion: 'reduce' });
    await page.setViewportSize(size);
    await page.goto('/');
    await expect(button(page, 'Harbourview School')).toBeVisible();
    await page.keyboard.press('Tab');
    await arrive(page, button(page, 'Harbourview School'));
    await pressByKey(page, button(page, 'Harbourview School'));
    await arrive(page, button(page, 'Log In'));
    await pressByKey(page, button(page, 'Log In'));
    await type(page, page.getByLabel('Email'), AMIRA);
    await type(page, page.getByLabel('Password'), PASSWORD);
    await page.keyboard.press('Enter');
    const rooms = page.getByLabel('Room Filter');
    await arrive(page, rooms);

    await type(page, page.getByLabel('Room Filter'), ROOM.name);
    await pressByKey(page, button(page, new RegExp(ROOM.name)).first());
    if (size !== PHONE) await pressByKey(page, button(page, 'Join Room')); // on phones one press is enough
    await arrive(page, button(page, 'Share Screen'));

    await pressByKey(page, button(page, 'Share Screen'));
    await arrive(page, page.getByText('You are sharing', { exact: true }));
    await pressByKey(page, button(page, 'Timer'));
    await arrive(page, button(page, 'Start Timer'));
    await pressByKey(page, button(page, 'Start Timer'));
    await pressByKey(page, button(page, 'Stop Timer'));
    await pressByKey(page, button(page, 'Close Timer'));
    await expect(button(page, 'Start Timer')).toBeHidden();
    await pressByKey(page, button(page, 'Stop'));
    await arrive(page, button(page, 'Share Screen'));

    await pressByKey(page, button(page, 'Zuve Radirir').first());
    await arrive(page, page.getByRole('heading', { name: 'Play Content Directly to the Display' }));
    await type(page, page.getByLabel('Media Link Input'), `${backend.url}/media/eruption.webm`);
    await page.keyboard.press('Enter');
    // Typed without `reach`: after Enter, the focus has to wait in an input for the next link.
    await page.keyboard.type('https://lava.example/song');
    await page.keyboard.press('Enter');
    await pressByKey(page, button(page, 'Add Media Links'));
    await arrive(page, button(page, 'Play Queue From Start'));
    await pressByKey(page, button(page, 'List View'));
    // Enter picks the first entry up, the arrow moves it, and the Enter after that puts it down.
    await pressByKey(page, button(page, /re-order/).first());
    // Begins to wait before the key is pressed, since the words are soon gone.
    const heard = page.getByText('Moved to place 2 of 2.').waitFor({ state: 'attached' }); // gone after a second
    await page.keyboard.press('ArrowDown');
    await heard;
    await page.keyboard.press('Enter');
    await expect(titles(page).last()).toHaveText('How Volcanoes Erupt');
    // The film has moved to the second place, so this removes the song.
    await pressByKey(page, button(page, 'Remove').first());
    await expect(titles(page)).toHaveCount(1);
    await pressByKey(page, button(page, 'Play Queue From Start'));
    await arrive(page, page.getByLabel('Now Playing'));
    await pressByKey(page, button(page, 'Stop'));
    await expect(page.getByLabel('Now Playing')).toBeHidden();
    await pressByKey(page, button(page, 'Back').last());
    await arrive(page, button(page, 'Share Screen'));
    // Back returns the focus to the button that had opened the screen. Without that, each visit
    // would send the user through the whole room again.
    await expect(button(page, 'Zuve Radirir')).toBeFocused();

    const ben = await anotherPage(browser, baseURL);
    await ben.addInitScript({ path: AXE });
    await enterRoom(ben, BEN);
    await expect(button(ben, 'Request Control')).toBeVisible();
    await pressByKey(page, button(page, 'Assessment'));
    await pressByKey(page, button(page, 'Assessment Type').first());
    await pressByKey(page, button(page, 'Start Assessment'));
    await arrive(page, button(page, 'Stop Feedback'));
    await pressByKey(ben, button(ben, 'Feedback Answer').nth(1));
    // Ben is the one participant: the user who asks isn't counted.
    await expect(page.getByText('1 of 1 (100%) participants')).toBeVisible();
    await pressByKey(page, button(page, 'Stop Feedback'));
    await pressByKey(page, button(page, 'Confirm Option'));
    await arrive(page, button(page, 'Start Feedback'));
    await expect(button(ben, 'Feedback Answer')).toHaveCount(0);
    await ben.context().close();
    await pressByKey(page, button(page, 'Back').last());
    await arrive(page, button(page, 'Share Screen'));
    await expect(button(page, 'Assessment')).toBeFocused();

    // The alert comes from outside while the focus rests on a button of the room, and the keyboard
    // has to find its way into the dialog.
    await raiseEmergency(backend);
    await arrive(page, button(page, 'Acknowledge'));
    await pressByKey(page, button(page, 'Acknowledge'));
    await arrive(page, button(page, 'Trigger Another Emergency'));
    await pressByKey(page, button(page, 'Close Dialog'));
    await arrive(page, rooms);
  });
}

test('what a press takes away leaves the keyboard near its place', async ({ backend, box: _box, page }) => {
  await page.addInitScript({ path: AXE });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await backend.change('organisations', '1', { enable_messages: true });
  await enterRoom(page, 'lena@harbourview.example');
  await pressByKey(page, button(page, 'Clocks and Timers'));
  await pressByKey(page, button(page, 'Timer'));
  await type(page, page.getByLabel('alertMinutes'), '6');
  await pressByKey(page, button(page, 'Display Timer'));
  await arrive(page, button(page, 'Stop Pause'));
  await pressByKey(page, button(page, 'Stop'));
  await expect(button(page, 'Stop Pause')).toBeHidden();
  await pressByKey(page, button(page, 'Back').last());
  await pressByKey(page, page.getByRole('button', { description: 'Room List' }));
  await arrive(page, page.getByRole('heading', { exact: true, name: 'Rooms' }));

  await pressByKey(page, button(page, 'Messages'));
  // The locator is looked up anew at each use, so after the deletion it means the one button that
  // is left.
  const messages = button(page, 'Delete Message');
  await expect(messages).toHaveCount(2);
  await pressByKey(page, messages.first());
  await expect(messages).toHaveCount(1);
  await arrive(page, messages);
  // Starts from where the deletion has left the focus.
  await reach(page, messages);

  await pressByKey(page, button(page, 'Announcements'));
  await pressByKey(page, button(page, 'Add Destination'));
  await pressByKey(page, button(page, 'Announcement Groups'));
  await reach(page, page.getByRole('radio', { name: 'All Labs' }));
  // Space chooses a radio button; Enter wouldn't.
  await page.keyboard.press('Space');
  // The pattern keeps out `Add Destination`, which begins with the same word.
  await pressByKey(page, button(page, /^Add$/));
  await type(page, page.getByPlaceholder('Type your message here...'), 'Clean up, please.');
  await pressByKey(page, button(page, 'Send Now'));
  await pressByKey(page, button(page, 'Confirm Option'));
  await arrive(page, button(page, 'End Announcement'));
});

test('after Pause, Enter lets the same share go on', async ({ page, box }) => {
  await enterRoom(page);
  await shareButton(page).focus();
  await page.keyboard.press('Enter');
  await expect.poll(() => box.room.displays.map(({ data }) => data.ready)).toEqual([true]);
  // The box may not have noted `frozen` before the first pause, so a missing value counts as
  // false.
  const isFrozen = () => box.room.displays.map(({ data }) => data.frozen ?? false);
  await button(page, 'Pause').focus();
  // The focus isn't set again between the two presses. One button changes its name from Pause to
  // Resume and back and has to keep the focus. The list with one value shows that no second share
  // has begun.
  for (const paused of [true, false]) {
    await page.keyboard.press('Enter');
    await expect.poll(isFrozen).toEqual([paused]);
    await expect(button(page, paused ? 'Resume' : 'Pause')).toBeFocused();
  }
});
