import type { BrowserContext, Locator, Page } from '@playwright/test';
import type { Box } from '../../peers/box/index.ts';
import { freeze } from '../../peers/box/subjects/streams/streams.ts';
import { button, enterRoom, expect, LAPTOP, PHONE, press, shareButton, test, untilRead } from './client.ts';

const cards = (page: Page, student: string) =>
  page.getByRole('listitem', { name: 'Give Control' }).filter({ hasText: student });
const grant = (page: Page, student: string) =>
  cards(page, student).first().getByRole('button', { name: 'Grant Control' });

async function middleOf(pressed: Locator) {
  const { x, y, width, height } = (await pressed.boundingBox())!;
  return [x + width / 2, y + height / 2] as const;
}

/** The ids of the students whose screens the teacher wants to show to the class. */
const shown = ({ log }: Box) => log.filter(({ name }) => name === 'display_stream').map(({ data }) => data.id);

async function enterClass(page: Page, box: Box) {
  await enterRoom(page);
  await expect(button(page, 'Give Student Control')).toBeVisible();
  const enter = (name: string) => box.enter({ name, presenter: false });
  const students = { cora: enter('Cora'), dan: enter('Dan'), eve: enter('Eve') };
  await button(page, 'Give Student Control').click();
  return students;
}

test('when the list moves under the finger, the class sees no other student’s screen', async ({ page, box }) => {
  const { cora, dan, eve } = await enterClass(page, box);
  for (const student of [cora, dan]) await box.act(student, 'control_request');
  await expect(page.getByText('Control Requests (2)')).toBeVisible();
  await untilRead(grant(page, 'Cora'));
  const place = await middleOf(grant(page, 'Cora'));
  await box.act(cora, 'control_cancel');
  await expect(page.getByText('Control Requests (1)')).toBeVisible();
  await page.mouse.click(...place);
  await untilRead(grant(page, 'Dan'));
  expect(shown(box)).toEqual([]);
  await page.mouse.click(...place);
  await expect.poll(() => shown(box), 'it is Dan’s card that has moved there').toEqual([dan.id]);

  // Eve's request comes below Cora's. Her card doesn't move, so a press on it counts at once.
  await box.act(cora, 'control_request');
  await untilRead(grant(page, 'Cora'));
  await box.act(eve, 'control_request');
  await expect(page.getByText('Control Requests (2)')).toBeVisible();
  await page.mouse.click(...(await middleOf(grant(page, 'Cora'))));
  await expect.poll(() => shown(box)).toEqual([dan.id, cora.id]);
});

test('a press counts at once where the list stands still, though a student enters above', async ({ page, box }) => {
  await enterRoom(page);
  await expect(button(page, 'Give Student Control')).toBeVisible();
  const students = Array.from({ length: 30 }, (_, index) => box.enter({ name: `Dan ${index + 10}`, presenter: false }));
  await button(page, 'Give Student Control').click();
  const pressed = grant(page, 'Dan 30');
  await pressed.scrollIntoViewIfNeeded();
  await untilRead(pressed);
  const place = await middleOf(pressed);
  box.enter({ name: 'Cora', presenter: false });
  await expect(cards(page, 'Cora')).toBeAttached();
  await page.mouse.click(...place);
  await expect.poll(() => shown(box)).toEqual([students[20]?.id]);
});

for (const [layout, size] of Object.entries({ laptop: LAPTOP, phone: PHONE })) {
  test(`on a ${layout}, a double press on a request gives control to one student`, async ({ page, box }) => {
    await page.setViewportSize(size);
    const { cora, dan } = await enterClass(page, box);
    for (const student of [cora, dan]) await box.act(student, 'control_request');
    // Each request moves the list.
    await expect(page.getByText('Control Requests (2)')).toBeVisible();
    if (size === PHONE) await press(button(page, 'Control Requests (2)'));
    await untilRead(grant(page, 'Cora'));
    const place = await middleOf(grant(page, 'Cora'));
    await page.mouse.click(...place);
    await expect(page.getByText('Control Requests (1)')).toBeVisible();
    await page.mouse.click(...place);
    await untilRead(grant(page, 'Dan'));
    expect(shown(box)).toEqual([cora.id]);
    await page.mouse.click(...place);
    await expect.poll(() => shown(box)).toEqual([cora.id, dan.id]);
  });
}

/**
 * Where a teacher can pause the own share. Each function opens the place, and returns the page with the button. The
 * toolbar has a window of its own.
 */
const PAUSES: [string, (page: Page, context: BrowserContext) => Promise<Page>][] = [
  ['room’s own screen', (page) => Promise.resolve(page)],
  [
    'toolbar',
    async (page, context) => (await Promise.all([context.waitForEvent('page'), button(page, 'Toolbar').click()]))[0],
  ],
  [
    'camera’s screen',
    async (page) => {
      await button(page, 'Share Camera').click();
      await expect(page).toHaveURL(/camera-preview$/);
      const video = page.locator('video');
      await expect.poll(() => video.evaluate((shown: HTMLVideoElement) => shown.videoWidth)).toBeTruthy();
      return page;
    },
  ],
  [
    'whiteboard',
    async (page) => {
      await button(page, 'Whiteboard').click();
      await expect(button(page, 'Stop Presenting')).toBeVisible();
      return page;
    },
  ],
];

/**
 * Presses the button as soon as it means "Resume" and can be pressed. Presses it before, too, if `isDouble` is true.
 * Returns whether one could have read the new name by then, because the room has answered slowly.
 */
const pressWhenTurned = (pressed: Locator, isDouble: boolean) =>
  pressed.evaluate(async (element, pressesTwice) => {
    const { left, top } = element.getBoundingClientRect();
    const press = () => {
      const place = { bubbles: true, cancelable: true, clientX: left + 5, clientY: top + 5, detail: 1 };
      element.dispatchEvent(new PointerEvent('pointerdown', place));
      element.dispatchEvent(new MouseEvent('click', place));
    };
    const until = async (isTrue: () => boolean | undefined) => {
      while (!isTrue()) await new Promise((resolve) => setTimeout(resolve));
      return performance.now();
    };
    if (pressesTwice) press();
    const turned = await until(() => element.ariaLabel?.startsWith('Resume'));
    const isRead = (await until(() => element.matches(':enabled'))) - turned > 500;
    press();
    return isRead;
  }, isDouble);

for (const [place, open] of PAUSES) {
  test(`the class stays on the paused picture after a double press on the ${place}`, async ({ page, context, box }) => {
    await enterRoom(page);
    await shareButton(page).click();
    await expect.poll(() => box.room.displays.map(({ data }) => data.ready)).toEqual([true]);
    const shown = await open(page, context);
    const turning = shown.getByRole('button', { name: /^(Pause|Resume)/ });
    for (const isDouble of [true, false]) {
      await expect(turning).toBeEnabled();
      // For a second after a press, the client takes each change for what the user has wanted.
      await shown.waitForTimeout(1000);
      await untilRead(turning);
      const pressing = pressWhenTurned(turning, isDouble);
      // A colleague is faster.
      if (!isDouble) for (const display of box.room.displays) freeze(box.room, display, true);
      const isRead = await pressing;
      await untilRead(turning);
      const isFrozen = () => box.room.displays.map(({ data }) => data.frozen);
      await expect.poll(isFrozen).toEqual([!isRead]);
      if (!isRead) await turning.click();
      await expect.poll(isFrozen).toEqual([false]);
    }
  });
}
