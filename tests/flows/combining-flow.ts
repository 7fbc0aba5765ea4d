import type { Page, Route } from '@playwright/test';
import { expect, openRoom, PHONE, ROOM, shareButton, signIn, SMALL_WINDOW, test } from './client.ts';

const room = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const combine = (page: Page) => page.getByRole('button', { name: 'Combine Rooms' });

test('two rooms become one while their boxes restart, and two again', async ({ page, backend, box }) => {
  await signIn(page);
  await page.getByText('Science Wing').click();
  await room(page, ROOM.name).click();
  await combine(page).click();
  await expect(page.getByText('Select two or more rooms in a location to combine')).toBeVisible();
  // Other locations can't be opened as long as a room is selected.
  await expect(page.locator('button', { hasText: 'Main Building' })).toBeDisabled();
  await room(page, 'Biology Lab').click();
  // The rooms stay selected when the window changes its size.
  for (const size of [PHONE, SMALL_WINDOW]) await page.setViewportSize(size);

  await backend.change('organisations', '1', { chain_box_limit: 1 });
  await expect(page.getByText('You can only combine up to 1 displays')).toBeVisible();
  await expect(combine(page).last()).toBeDisabled();
  await backend.change('organisations', '1', { chain_box_limit: 10 });
  await combine(page).last().click();

  const name = page.getByPlaceholder('Room Combination Name');
  await expect(name).toHaveValue('Chemistry Lab + Biology Lab');
  backend.faults.set({
    path: 'POST room_combinations',
    status: 422,
    body: { errors: { base: 'One of them is in use.' } },
  });
  await page.getByRole('button', { name: 'Confirm Option' }).click();
  await expect(page.getByText('One of them is in use.')).toBeVisible();

  backend.faults.set();
  backend.log.clear();
  await combine(page).last().click();
  await name.fill('Both of them');
  await page.getByRole('button', { name: 'Confirm Option' }).click();
  await box.restart(4000);
  await expect(page.getByRole('heading', { name: 'Both of them' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Share Screen' })).toBeVisible();
  const sent = backend.log.entries.filter(({ path }) => path.includes('room_combinations'));
  expect(sent.map(({ body }) => body)).toEqual([{ room_combination: { name: 'Both of them', room_ids: ['1', '7'] } }]);

  // The user isn't asked whether to leave a room that no longer exists.
  const [me] = box.room.devices.values();
  if (me) await box.act(me, 'display_widget', { config: { data: { style: 'digital' }, type: 'clock' } });
  await expect(page.getByRole('button', { name: 'Stop All' })).toBeVisible();
  await page.getByRole('button', { name: 'Uncombine Rooms' }).click();
  await page.getByRole('button', { name: 'Confirm Option' }).click();
  await expect(page.getByRole('heading', { exact: true, name: 'Rooms' })).toBeVisible();
  expect(backend.state.data.rooms.some(({ name }) => name === 'Both of them')).toBe(false);
});

test('rooms that are separated slowly don’t take their user out of the next room', async ({ page, box, addBox }) => {
  await addBox('13');
  await signIn(page);
  await openRoom(page, 'Both Labs');
  const held = new Promise<Route>((resolve) => void page.route(/room_combinations/, resolve));
  await page.getByRole('button', { name: 'Uncombine Rooms' }).click();
  await page.getByRole('button', { name: 'Confirm Option' }).click();
  // The first Back closes the question, the second one leaves the room.
  await page.goBack();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await page.goBack();
  await openRoom(page);
  await expect.poll(() => box.room.devices.size).toBe(1);
  await (await held).continue();
  await expect(page.getByText('Uncombined rooms successfully.')).toBeVisible();
  await expect(shareButton(page)).toBeVisible();
  await expect(page).toHaveURL(/room\/1$/);
});
