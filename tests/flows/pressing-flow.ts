import type { BrowserContext, Page } from '@playwright/test';
import type { Box } from '../../peers/box/index.ts';
import { button, doubleClick, enterRoom, expect, LAPTOP, middleOf, PHONE, shareButton, test } from './client.ts';

const cards = (page: Page, student: string) =>
  page.getByRole('listitem', { name: 'Give Control' }).filter({ hasText: student });
const grant = (page: Page, student: string) =>
  cards(page, student).first().getByRole('button', { name: 'Grant Control' });

/** The ids of the students whose screens the teacher wants to show to the class. */
const shown = ({ log }: Box) => log.filter(({ name }) => name === 'display_stream').map(({ data }) => data.id);

test('whoever enters while the list of students is open moves nobody’s card', async ({ page, box }) => {
  await enterRoom(page);
  await expect(button(page, 'Give Student Control')).toBeVisible();
  const [dan] = ['Dan', 'Eve'].map((name) => box.enter({ name, presenter: false }));
  await button(page, 'Give Student Control').click();
  const place = await middleOf(grant(page, 'Dan'));
  box.enter({ name: 'Cora', presenter: false });
  await expect(cards(page, 'Cora')).toBeVisible();
  await page.mouse.click(...place);
  await expect.poll(() => shown(box)).toEqual([dan!.id]);
});

for (const [layout, size] of Object.entries({ laptop: LAPTOP, phone: PHONE })) {
  test(`on a ${layout}, a double click on a request gives control to one student`, async ({ page, box }) => {
    await page.setViewportSize(size);
    await enterRoom(page);
    await expect(button(page, 'Give Student Control')).toBeVisible();
    const [cora, dan] = ['Cora', 'Dan'].map((name) => box.enter({ name, presenter: false }));
    await button(page, 'Give Student Control').click();
    for (const student of [cora!, dan!]) await box.act(student, 'control_request');
    await expect(page.getByText('Control Requests (2)')).toBeVisible();
    if (size === PHONE) await button(page, 'Control Requests (2)').click();
    await doubleClick(page, grant(page, 'Cora'), page.getByText('Control Requests (1)'));
    await expect.poll(() => shown(box)).toEqual([cora!.id]);
    await grant(page, 'Dan').click();
    await expect.poll(() => shown(box)).toEqual([cora!.id, dan!.id]);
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

for (const [place, open] of PAUSES) {
  test(`the class stays on the paused picture after a double click on the ${place}`, async ({ page, context, box }) => {
    await enterRoom(page);
    await shareButton(page).click();
    await expect.poll(() => box.room.displays.map(({ data }) => data.ready)).toEqual([true]);
    const shown = await open(page, context);
    const resume = shown.getByRole('button', { name: /^Resume/ });
    await doubleClick(shown, shown.getByRole('button', { name: /^Pause/ }), resume);
    const isFrozen = () => box.room.displays.map(({ data }) => data.frozen);
    await expect.poll(isFrozen).toEqual([true]);
    await resume.click();
    await expect.poll(isFrozen).toEqual([false]);
  });
}
