import type { Locator, Page } from '@playwright/test';
import { AXE, barriers } from './barriers.ts';
import { AMIRA, anotherPage, BEN, enterRoom, expect, PASSWORD, ROOM, test } from './client.ts';
import { raiseEmergency } from './emergencies.ts';

const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' });

/** No screen has more controls between two that follow each other in a lesson. */
const MOST_STEPS = 60;

/** The keyboard is somewhere, in a part that can be seen and used. */
const holdsFocus = (page: Page) =>
  expect
    .poll(() => page.evaluate(() => document.activeElement?.closest('body > *, [inert]')?.matches(':not([inert])')))
    .toBe(true);

/** Goes there as people without a mouse do. */
async function reach(page: Page, target: Locator) {
  await expect(target).toBeEnabled();
  await holdsFocus(page);
  const passed: string[] = [];
  const elsewhere = () =>
    target.evaluate((element) => {
      const focused = document.activeElement;
      return focused === element ? null : (focused?.ariaLabel ?? focused?.localName ?? 'nothing');
    });
  for (let name = await elsewhere(); name !== null; name = await elsewhere()) {
    passed.push(name);
    await page.keyboard.press('Tab');
    expect(passed.length, `out of reach, behind ${passed.join(', ')}`).toBeLessThan(MOST_STEPS);
  }
}

async function press(page: Page, target: Locator) {
  await reach(page, target);
  await page.keyboard.press('Enter');
}

async function type(page: Page, target: Locator, text: string) {
  await reach(page, target);
  await page.keyboard.type(text);
}

/** The press has led here, and took the keyboard with it. */
async function arrive(page: Page, sign: Locator) {
  await expect(sign).toBeVisible();
  await holdsFocus(page);
  expect.soft(await barriers(page)).toEqual([]);
  await holdsFocus(page);
}

test('a whole lesson goes by keyboard alone', async ({ backend, baseURL, box: _box, browser, page }) => {
  test.slow(); // many steps, each looked through by axe
  await page.addInitScript({ path: AXE });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.goto('/');
  await expect(button(page, 'Harbourview School')).toBeVisible();
  await page.keyboard.press('Tab');
  await press(page, button(page, 'Harbourview School'));
  await arrive(page, button(page, 'Log In'));
  await press(page, button(page, 'Log In'));
  await type(page, page.getByLabel('Email'), AMIRA);
  await type(page, page.getByLabel('Password'), PASSWORD);
  await page.keyboard.press('Enter');
  const rooms = page.getByRole('heading', { exact: true, name: 'Rooms' });
  await arrive(page, rooms);

  await type(page, page.getByLabel('Room Filter'), ROOM.name);
  await press(page, button(page, new RegExp(ROOM.name)).first());
  await press(page, button(page, 'Join Room'));
  await arrive(page, button(page, 'Share Screen'));

  await press(page, button(page, 'Share Screen'));
  await arrive(page, page.getByText('You are sharing', { exact: true }));
  await press(page, button(page, 'Timer'));
  await arrive(page, button(page, 'Start Timer'));
  await press(page, button(page, 'Start Timer'));
  await press(page, button(page, 'Stop Timer'));
  await press(page, button(page, 'Close Timer'));
  await expect(button(page, 'Start Timer')).toBeHidden();
  await press(page, button(page, 'Stop'));
  await arrive(page, button(page, 'Share Screen'));

  await press(page, button(page, 'Zuve Radirir').first());
  await arrive(page, page.getByRole('heading', { name: 'Play Content Directly to the Display' }));
  await type(page, page.getByLabel('Media Link Input'), `${backend.url}/media/eruption.webm`);
  await page.keyboard.press('Enter');
  await press(page, button(page, 'Add Media Links'));
  await arrive(page, button(page, 'Play Queue From Start'));
  await press(page, button(page, 'Remove').first());
  await holdsFocus(page);
  await press(page, button(page, 'Back').last());
  await arrive(page, button(page, 'Share Screen'));

  const ben = await anotherPage(browser, baseURL);
  await ben.addInitScript({ path: AXE });
  await enterRoom(ben, BEN);
  await expect(button(ben, 'Request Control')).toBeVisible();
  await press(page, button(page, 'Assessment'));
  await press(page, button(page, 'Assessment Type').first());
  await press(page, button(page, 'Start Assessment'));
  await arrive(page, button(page, 'Stop Feedback'));
  await press(ben, button(ben, 'Feedback Answer').nth(1));
  await expect(page.getByText('1 of 1 (100%) participants')).toBeVisible();
  await press(page, button(page, 'Stop Feedback'));
  await press(page, button(page, 'Confirm Option'));
  await arrive(page, button(page, 'Start Feedback'));
  await expect(button(ben, 'Feedback Answer')).toHaveCount(0);
  await holdsFocus(ben);
  await ben.context().close();
  await press(page, button(page, 'Back').last());
  await arrive(page, button(page, 'Share Screen'));

  await raiseEmergency(backend);
  await arrive(page, button(page, 'Acknowledge'));
  await press(page, button(page, 'Acknowledge'));
  await arrive(page, button(page, 'Trigger Another Emergency'));
  await press(page, button(page, 'Close Dialog'));
  await arrive(page, rooms);
});

test('what a press takes away leaves the keyboard near its place', async ({ backend, box: _box, page }) => {
  await page.addInitScript({ path: AXE });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await backend.change('organisations', '1', { enable_messages: true });
  await enterRoom(page, 'lena@harbourview.example');
  await press(page, button(page, 'Clocks and Timers'));
  await press(page, button(page, 'Timer'));
  await type(page, page.getByLabel('alertMinutes'), '6');
  await press(page, button(page, 'Display Timer'));
  await arrive(page, button(page, 'Stop Pause'));
  await press(page, button(page, 'Stop'));
  await expect(button(page, 'Stop Pause')).toBeHidden();
  await press(page, button(page, 'Back').last());
  await press(page, page.getByRole('button', { description: 'Room List' }));
  await arrive(page, page.getByRole('heading', { exact: true, name: 'Rooms' }));

  await press(page, button(page, 'Messages'));
  const messages = button(page, 'Delete Message');
  await expect(messages).toHaveCount(2);
  await press(page, messages.first());
  await expect(messages).toHaveCount(1);
  await arrive(page, messages);
  await reach(page, messages);

  await press(page, button(page, 'Announcements'));
  await press(page, button(page, 'Add Destination'));
  await press(page, button(page, 'Announcement Groups'));
  await reach(page, page.getByRole('radio', { name: 'All Labs' }));
  await page.keyboard.press('Space');
  await press(page, button(page, /^Add$/));
  await type(page, page.getByPlaceholder('Type your message here...'), 'Clean up, please.');
  await press(page, button(page, 'Send Now'));
  await press(page, button(page, 'Confirm Option'));
  await arrive(page, button(page, 'End Announcement'));
});
