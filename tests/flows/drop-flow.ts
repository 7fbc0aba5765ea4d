/*
 * Plays what happens to a running countdown, a laptop that wakes up and a live announcement when
 * the client loses its link to the box. Each test brings the page into a state, calls `dropLink`,
 * and checks both that the state survives and what the user is told. Much of the proof lies in
 * what must not happen, such as a second sound or a needless notice. What the tests observe, the
 * patched sounds and the page's clock, has to be set up before the page enters the room.
 */
import type { Page } from '@playwright/test';
import { createMediaServer } from '../../shells/desktop/media-server.ts';
import { playerOf, prepareAnnouncement, seesMovement, startButton, takeTurn } from './announcements.ts';
import { BEN, dropLink, enterRoom, expect, ROOM, shareButton, test } from './client.ts';
import { playDesktop } from './scripted-desktop.ts';

const soundsOf = (page: Page) => page.evaluate(() => (window as unknown as { sounds: string[] }).sounds);

/**
 * Call this before the page is opened, because an init script takes effect only with the next
 * navigation. Nothing is played: each call just leaves its source in the list.
 */
const noteSounds = (page: Page) =>
  page.addInitScript(() => {
    const sounds: string[] = [];
    Object.assign(window, { sounds });
    HTMLAudioElement.prototype.play = function () {
      return Promise.resolve(void sounds.push(this.src));
    };
  });

test('a countdown goes on without the link, and its end is heard only where it was started', async ({ page, box }) => {
  await noteSounds(page);
  const colleague = box.enter({ name: 'Farah Quist', presenter: true });
  const endCountdown = async () => {
    // The adjustment takes off five minutes, all that a countdown showing 04:5x still has, so it
    // ends without a wait.
    await box.act(colleague, 'timer_adjust', { adjust_ms: -300_000 });
    await expect.poll(() => box.room.fullState.timer).toMatchObject({ phase: 'end' });
    await expect.poll(() => box.room.fullState.timer).toMatchObject({ phase: 'prestart' });
    await box.act(colleague, 'timer_reset', { duration_ms: 300_000, position: 'top_left' });
  };
  await enterRoom(page);
  await shareButton(page).click();
  await page.getByRole('button', { name: 'Timer', exact: true }).click();
  await page.getByRole('button', { name: 'Start Timer' }).click();
  await expect(page.getByText(/^04:5\d$/)).toBeVisible();
  await dropLink(box);
  await expect(page.getByText(/^04:\d\d$/)).toBeVisible();
  await endCountdown();
  expect(await soundsOf(page)).toEqual([expect.stringContaining('timer-alert')]);

  await page.getByRole('button', { name: 'Timer', exact: true }).click();
  await page.getByRole('button', { name: 'Start Timer' }).click();
  await page.getByRole('button', { name: 'Stop Timer' }).click();
  await box.act(colleague, 'timer_start');
  await expect(page.getByRole('button', { name: 'Timer', exact: true })).toBeDisabled();
  // This time the colleague has started the countdown, so its end must leave the list at the one
  // sound from before.
  await endCountdown();
  await expect(page.getByRole('button', { name: 'Timer', exact: true })).toBeEnabled();
  expect(await soundsOf(page)).toHaveLength(1);
});

test('a laptop that was closed for minutes says in which room it is', async ({ page, box }) => {
  const notice = page.getByText(`You are now connected to ${ROOM.name}.`);
  const isBack = () => expect(page.getByRole('button', { name: 'Request Control' })).toBeVisible();
  await page.clock.install();
  await enterRoom(page, BEN);
  await isBack();
  await dropLink(box);
  await isBack();
  await expect(notice, 'after a short loss').toBeHidden();
  // Timers stand still during a sleep, so the computer hears only afterwards that it has lost the link.
  await page.clock.setSystemTime(Date.now() + 240_000);
  // The clock has just jumped four minutes ahead, so this loss counts as a long one. The loss
  // before it didn't bring up the notice.
  await dropLink(box);
  await expect(notice).toBeVisible();
});

test('a live announcement that was begun in a room goes on without the link', async ({
  addBox,
  baseURL,
  box,
  page,
}) => {
  const other = await addBox('7');
  const endTurn = await takeTurn();
  const { start, stop } = createMediaServer(baseURL ?? '');
  try {
    await page.context().grantPermissions(['camera', 'microphone']);
    await playDesktop(page, { 'mediaServer.start': start, 'mediaServer.stop': stop });
    await enterRoom(page);
    await expect(shareButton(page)).toBeEnabled();
    await prepareAnnouncement(page);
    await startButton(page).click();
    const live = page.getByText('You are live on 2 displays.');
    await expect(live).toBeVisible();
    await expect(page.getByText('Room List'), 'one press would end it in the whole school').toBeHidden();
    await dropLink(box);
    await expect(page.getByRole('button', { name: 'End Video Announcement' })).toBeEnabled();
    await expect(live).toBeVisible();
    await seesMovement(other);

    await page.getByRole('button', { name: 'End Video Announcement' }).click();
    await expect.poll(() => playerOf(other)).toBeUndefined();
  } finally {
    // The turn is handed on only after the media server has stopped, also when an expectation
    // fails.
    await stop();
    endTurn();
  }
});
