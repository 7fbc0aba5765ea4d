/*
 * Follows messages from the backend to the mark in the header, the list of cards and the message
 * that is open. The tests change the backend's data or its faults and then watch how the page
 * keeps up. Messages are switched on for the organisation before anybody signs in. A new message
 * reaches the page through a push, which comes after the change of the data.
 */
import { anotherPage, BEN, expect, logIn, logOut, signIn, test } from './client.ts';

const mark = '[data-icon-name="unread-messages"]';

test('a message marks the header, is read, and goes; the next user sees only their own', async ({ page, backend }) => {
  await backend.change('organisations', '1', { enable_messages: true });
  await signIn(page);
  await expect(page.locator(mark)).toBeVisible();
  await page.getByRole('button', { name: 'Messages' }).click();
  const reading = page.getByRole('heading', { level: 2 });
  // The first message is open without a click, and the mark stays until its card is chosen.
  await expect(reading).toHaveText('New displays');
  await expect(page.frameLocator('iframe').getByText('Some rooms have larger displays')).toBeVisible();

  // Only a message that the user has chosen counts as read.
  const cards = page.getByRole('button', { name: 'Select Message' });
  await cards.nth(1).click();
  await expect(reading).toHaveText('Parents’ evening on Thursday');
  await expect(page.locator(mark)).toBeVisible();
  await cards.nth(0).click();
  await expect(page.locator(mark)).toBeHidden();

  // A copy of a message that is there already, but with its own id and not yet opened, so it
  // brings the mark back.
  const published = { ...backend.state.data.messages[0]!, id: '90', subject: 'Fire drill', opened_at: null };
  backend.state.data.messages.push(published);
  await backend.sync.push('sync:messages');
  await expect(page.locator(mark)).toBeVisible();
  backend.state.data.messages = backend.state.data.messages.filter(({ id }) => id !== '90');
  // The push carries no message. It makes the client look at the backend's list again, so the list
  // has to change first.
  await backend.sync.push('sync:messages');
  await expect(page.locator(mark)).toBeHidden();

  await page.getByRole('button', { name: 'Sort Messages' }).click();
  await expect(cards.first()).toContainText('Parents’ evening');
  // The card has to survive the failed attempt, since the second one presses the first button
  // again and leaves one card of two.
  backend.faults.set({ path: 'DELETE messages', status: 500 });
  await page.getByRole('button', { name: 'Delete Message' }).first().click();
  await expect(page.getByText('Message could not be deleted at this time.')).toBeVisible();
  backend.faults.set();
  await page.getByRole('button', { name: 'Delete Message' }).first().click();
  await expect(page.getByText('Message deleted successfully.')).toBeVisible();
  await expect(cards).toHaveCount(1);

  await logOut(page);
  // Ben's own messages can't load, so anything shown now would be left over from the user before.
  backend.faults.set({ path: 'GET messages', status: 500 });
  await logIn(page, BEN);
  await page.getByRole('button', { name: 'Messages' }).click();
  await expect(page.getByText('Unable to load messages.')).toBeVisible();
  await expect(page.locator(mark)).toBeHidden();
});

test('a slow or failed request neither swaps the message that is read nor closes the inbox', async ({
  page,
  backend,
}) => {
  await backend.change('organisations', '1', { enable_messages: true });
  backend.faults.set({ path: 'GET messages', status: 500 });
  await signIn(page);
  await page.getByRole('button', { name: 'Messages' }).click();
  await expect(page.getByText('Unable to load messages.')).toBeVisible();
  // Nothing is pressed to load the list again: the client has to recover by itself before the
  // cards can be found.
  backend.faults.set({ path: 'PUT messages/2', delay: 10_000 });
  const cards = page.getByRole('button', { name: 'Select Message' });
  let isAnswered = false;
  // Listens before the click and notes when the answer comes, ten seconds late.
  const isOpened = page.waitForResponse(/messages\/2$/).then(() => (isAnswered = true));
  await cards.filter({ hasText: 'Parents’ evening' }).click();
  await expect(page.getByRole('heading', { level: 2 })).toHaveText('Parents’ evening on Thursday');
  await cards.filter({ hasText: 'New displays' }).click();
  await expect(page.getByRole('heading', { level: 2 })).toHaveText('New displays');
  // Both messages have been opened by now, so neither waited for the answer.
  expect(isAnswered, 'a message opens before the backend knows of it').toBe(false);
  await cards.filter({ hasText: 'Parents’ evening' }).click();
  await isOpened;
  await expect(page.locator(mark)).toBeHidden();
  // The late answer may mark its message as read, but may not change which one is open.
  await expect(page.getByRole('heading', { level: 2 })).toHaveText('Parents’ evening on Thursday');
});

test('on phones a message takes the place of the list', async ({ browser, baseURL, backend }) => {
  await backend.change('organisations', '1', { enable_messages: true });
  const page = await anotherPage(browser, baseURL);
  await page.setViewportSize({ width: 390, height: 844 });
  await signIn(page);
  await page.getByRole('button', { name: 'Messages' }).click();
  await page.getByRole('button', { name: 'Select Message' }).first().click();
  await expect(page.getByRole('heading', { name: 'New displays' })).toBeVisible();
  await page.getByRole('button', { name: 'Back' }).click();
  // Both cards are there again after Back.
  await expect(page.getByRole('button', { name: 'Select Message' })).toHaveCount(2);
});
