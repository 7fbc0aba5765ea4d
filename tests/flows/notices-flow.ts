import { expect, signIn, test } from './client.ts';

test('the word about a failed move outlasts the move', async ({ page }) => {
  await signIn(page);
  await expect(page.getByRole('heading', { name: 'Rooms', exact: true })).toBeVisible();
  await page.goto('/home/rooms/room/nowhere');
  const notice = page.getByText('Something went wrong.');
  // The mouse can't reach a notice that is disappearing, so this checks that the notice stays.
  await notice.hover();
  await page.getByRole('button', { name: 'Close' }).click();
  await expect(notice).toBeHidden();
});
