import type { Locator, Page } from '@playwright/test';
import type { Box } from '../../peers/box/index.ts';
import { enterRoom, expect, LAPTOP, PHONE, settle, test } from './client.ts';

const button = (page: Page, name: string) => page.getByRole('button', { exact: true, name });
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
  const place = await middleOf(grant(page, 'Dan'));
  await box.act(dan, 'control_request');
  await expect(page.getByText('Control Requests (1)')).toBeVisible();
  await page.mouse.click(...place);
  await settle(page);
  expect(shown(box)).toEqual([]);
  await page.mouse.click(...place);
  await expect.poll(() => shown(box), 'it is Cora’s card that has moved there').toEqual([cora.id]);

  // Eve's request comes below Dan's. His card doesn't move, so a press on it counts at once.
  await box.act(eve, 'control_request');
  await expect(page.getByText('Control Requests (2)')).toBeVisible();
  await page.mouse.click(...(await middleOf(grant(page, 'Dan'))));
  await expect.poll(() => shown(box)).toEqual([cora.id, dan.id]);
});

test('a press counts at once where the list stands still, though a student enters above', async ({ page, box }) => {
  await enterRoom(page);
  await expect(button(page, 'Give Student Control')).toBeVisible();
  const students = Array.from({ length: 30 }, (_, index) => box.enter({ name: `Dan ${index + 10}`, presenter: false }));
  await button(page, 'Give Student Control').click();
  const pressed = grant(page, 'Dan 30');
  await pressed.scrollIntoViewIfNeeded();
  await settle(page);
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
    await settle(page);
    if (size === PHONE) await button(page, 'Control Requests (2)').click();
    const place = await middleOf(grant(page, 'Cora'));
    await page.mouse.click(...place);
    await expect(page.getByText('Control Requests (1)')).toBeVisible();
    await page.mouse.click(...place);
    await settle(page);
    expect(shown(box)).toEqual([cora.id]);
    await page.mouse.click(...place);
    await expect.poll(() => shown(box)).toEqual([cora.id, dan.id]);
  });
}
