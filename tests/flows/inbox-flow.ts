import { anotherPage, BEN, expect, logIn, logOut, signIn, test } from './client.ts';
import { acknowledge, raiseEmergency } from './emergencies.ts';

const mark = '[data-icon-name="unread-messages"]';

test('a message marks the header, is read, and goes; the next user sees only their own', async ({ page, backend }) => {
  await backend.change('organisations', '1', { enable_messages: true });
  await signIn(page);
  await expect(page.locator(mark)).toBeVisible();
  await page.getByRole('button', { name: 'Messages' }).click();
  const reading = page.getByRole('heading', { level: 2 });
  await expect(reading).toHaveText('New displays');
  await expect(page.frameLocator('iframe').getByText('Some rooms have larger displays')).toBeVisible();

  // Only a message that the user has chosen counts as read.
  const cards = page.getByRole('button', { name: 'Select Message' });
  await cards.nth(1).click();
  await expect(reading).toHaveText('Parents’ evening on Thursday');
  await expect(page.locator(mark)).toBeVisible();
  await cards.nth(0).click();
  await expect(page.locator(mark)).toBeHidden();

  const published = { ...backend.state.data.messages[0]!, id: '90', subject: 'Fire drill', opened_at: null };
  backend.state.data.messages.push(published);
  await backend.sync.push('sync:messages');
  await expect(page.locator(mark)).toBeVisible();
  backend.state.data.messages = backend.state.data.messages.filter(({ id }) => id !== '90');
  await backend.sync.push('sync:messages');
  await expect(page.locator(mark)).toBeHidden();

  await page.getByRole('button', { name: 'Sort Messages' }).click();
  await expect(cards.first()).toContainText('Parents’ evening');
  backend.faults.set({ path: 'DELETE messages', status: 500 });
  await page.getByRole('button', { name: 'Delete Message' }).first().click();
  await expect(page.getByText('Message could not be deleted at this time.')).toBeVisible();
  backend.faults.set();
  await page.getByRole('button', { name: 'Delete Message' }).first().click();
  await expect(page.getByText('Message deleted successfully.')).toBeVisible();
  await expect(cards).toHaveCount(1);

  await logOut(page);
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
  backend.faults.set({ path: 'PUT messages/2', delay: 10_000 });
  const cards = page.getByRole('button', { name: 'Select Message' });
  let isAnswered = false;
  const isOpened = page.waitForResponse(/messages\/2$/).then(() => (isAnswered = true));
  await cards.filter({ hasText: 'Parents’ evening' }).click();
  await expect(page.getByRole('heading', { level: 2 })).toHaveText('Parents’ evening on Thursday');
  await cards.filter({ hasText: 'New displays' }).click();
  await expect(page.getByRole('heading', { level: 2 })).toHaveText('New displays');
  expect(isAnswered, 'a message opens before the backend knows of it').toBe(false);
  await cards.filter({ hasText: 'Parents’ evening' }).click();
  await isOpened;
  await expect(page.locator(mark)).toBeHidden();
  await expect(page.getByRole('heading', { level: 2 })).toHaveText('Parents’ evening on Thursday');
});

test('a message that is read stays as it is when a newer one comes, and when the list can’t be loaded', async ({
  page,
  backend,
}) => {
  await backend.change('organisations', '1', { enable_messages: true });
  await signIn(page);
  await page.getByRole('button', { name: 'Messages' }).click();
  // A form in the message would lose its text if the page in this frame were loaded anew.
  const body = page.frameLocator('iframe').locator('body');
  await expect(body).toContainText('Some rooms have larger displays');
  await body.evaluate((element) => (element.id = 'kept'));
  const kept = page.frameLocator('iframe').locator('#kept');

  const [first] = backend.state.data.messages;
  const publish_at = new Date().toISOString();
  backend.state.data.messages.push({ ...first!, id: '90', subject: 'Fire drill', publish_at });
  await backend.sync.push('sync:messages');
  const cards = page.getByRole('button', { name: 'Select Message' });
  await expect(cards.first()).toContainText('Fire drill');
  await expect(kept).toBeVisible();

  backend.faults.set({ path: 'GET messages', status: 500 });
  await backend.sync.push('sync:messages');
  await expect(page.getByText('Unable to load messages.')).toBeVisible();
  await expect(kept).toBeVisible();
  await page.setViewportSize({ width: 390, height: 844 });
  await expect(page.getByText('Unable to load messages.')).toBeHidden();
  await expect(kept).toBeVisible();
  backend.faults.set();
  await page.getByRole('button', { name: 'Back' }).click();
  await expect(cards).toHaveCount(3);
});

test('an alert interrupts a message, but not for good', async ({ page, backend }) => {
  await backend.change('organisations', '1', { enable_messages: true });
  await signIn(page);
  await page.getByRole('button', { name: 'Messages' }).click();
  const frame = page.frameLocator('iframe');
  await frame.locator('body').evaluate((body) => {
    body.insertAdjacentHTML('beforeend', '<textarea></textarea><audio loop></audio>');
    // A second of silence, as a sound file.
    const header = [0x46464952, 8036, 0x45564157, 0x20746d66, 16, 0x10001, 8000, 8000, 0x80001, 0x61746164, 8000];
    const sound = new Blob([new Uint32Array(header), new Uint8Array(8000).fill(128)], { type: 'audio/wav' });
    const audio = body.querySelector('audio')!;
    audio.src = URL.createObjectURL(sound);
    return audio.play();
  });
  const isPaused = () => frame.locator('audio').evaluate((audio: HTMLAudioElement) => audio.paused);
  await frame.locator('textarea').fill('Two of us can help at the');
  expect(await isPaused()).toBe(false);
  await raiseEmergency(backend);
  await expect(acknowledge(page)).toBeEnabled();
  await expect.poll(isPaused).toBe(true);
  await acknowledge(page).click();
  await expect(frame.locator('textarea')).toHaveValue('Two of us can help at the');
  await expect(frame.locator('textarea')).toBeVisible();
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
  await expect(page.getByRole('button', { name: 'Select Message' })).toHaveCount(2);
});
