/*
 * Walks through changes of screen and of window size in a real browser, and checks what must
 * outlast them: full screen between the camera preview and the whiteboard, a student's preview,
 * and words put into a message. Each test gets a page of its own and a simulated box or backend as
 * fixtures. It acts through the page's buttons, then reads either the page or the box's room,
 * which shows what really arrived there.
 */
import type { Page } from '@playwright/test';
import { AMIRA, anotherPage, BEN, enterRoom, expect, lastButton, signIn, test } from './client.ts';

const WIDE = { width: 1024, height: 768 };
const UPRIGHT = { width: 768, height: 1024 };

/**
 * Gives one sample of the moment. The tests poll it where a change is still on its way, and read
 * it once where full screen must already hold.
 */
const isFullscreen = (page: Page) => page.evaluate(() => document.fullscreenElement !== null);

test('full screen lasts from one screen to the next that needs it, and no longer', async ({ page, box }) => {
  await enterRoom(page);
  await lastButton(page, 'Share Camera').click();
  await page.waitForURL(/camera-preview/);
  // Until a receiver exists, `?? 0` keeps the poll going. Several frames show that the camera's
  // stream is running before the test moves on.
  await expect.poll(() => [...box.room.receivers.values()][0]?.frames ?? 0).toBeGreaterThan(5);
  await expect.poll(() => isFullscreen(page)).toBe(true);
  await lastButton(page, 'Annotate').click();
  await page.locator('canvas').nth(1).waitFor();
  // The camera's screen has ended some time ago. The whiteboard still fills the screen.
  await expect(lastButton(page, 'Shrink Window')).toBeVisible();
  expect(await isFullscreen(page)).toBe(true);
  await lastButton(page, 'Back').click();
  await page.waitForURL(/camera-preview/);
  expect(await isFullscreen(page)).toBe(true);
  await lastButton(page, 'Back').click();
  await expect(lastButton(page, 'Share Screen')).toBeVisible();
  await expect.poll(() => isFullscreen(page)).toBe(false);
});

test('a student leaves full screen with the classroom stream', async ({ page, box }) => {
  await enterRoom(page, BEN);
  await expect(lastButton(page, 'Request Control')).toBeVisible();
  await box.act(box.enter({ name: 'Dana', presenter: true }), 'livestream_configure', { allow_all: true });
  await lastButton(page, 'Classroom Stream').click();
  await lastButton(page, 'Fullscreen').click();
  await expect.poll(() => isFullscreen(page)).toBe(true);
  await lastButton(page, 'Back').click();
  await expect.poll(() => isFullscreen(page)).toBe(false);
});

test('a tablet that is turned keeps the preview of a student’s screen', async ({ page, browser, baseURL, box }) => {
  await page.setViewportSize(UPRIGHT);
  await enterRoom(page);
  const student = await anotherPage(browser, baseURL);
  await enterRoom(student, BEN);
  await lastButton(page, 'Give Student Control').click();
  await lastButton(page, 'In Room Preview').click();
  await lastButton(student, 'Confirm Option').click();
  const preview = page.getByRole('dialog', { name: 'Preview Stream Dialog' });
  await expect(preview.getByRole('img')).toBeVisible();
  const [display] = box.room.displays;
  // The page starts upright, so this order makes two real turns and ends where it began.
  for (const size of [WIDE, UPRIGHT]) {
    await page.setViewportSize(size);
    await expect(preview.getByRole('img')).toBeVisible();
  }
  await preview.getByRole('button', { name: 'Share Screen' }).click();
  await expect.poll(() => display?.data.hidden, 'the student’s first share goes on').toBe(false);
  // A turn that started the share again could leave a second display in the room. The list must
  // still hold just the one from before the turns.
  expect(box.room.displays).toEqual([display]);
});

test('a tablet that is turned keeps what was entered into a message', async ({ page, backend }) => {
  await backend.change('organisations', '1', { enable_messages: true });
  await page.setViewportSize(WIDE);
  await signIn(page, AMIRA);
  await lastButton(page, 'Messages').click();
  const message = page.frameLocator('iframe').locator('body');
  // On a narrow page, a message covers the list only if the user has chosen it.
  await page.getByRole('button', { name: 'Select Message' }).first().click();
  await expect(message).toContainText('Some rooms have larger displays');
  // The words go straight into the frame's DOM, so a frame that is filled anew from the stored
  // message would come without them.
  await message.evaluate((body) => body.append(' I will come.'));
  for (const size of [UPRIGHT, WIDE]) {
    await page.setViewportSize(size);
    // Roles are looked up among visible elements, so 0 fits a list that is covered and hidden as
    // well as one that is gone.
    await expect(page.getByRole('button', { name: 'Select Message' })).toHaveCount(size === WIDE ? 2 : 0);
    await expect(message).toContainText('I will come.');
  }
});
