import type { Page } from '@playwright/test';
import { deliver } from '../../peers/backend/subjects/saved-pictures.ts';
import { AMIRA, enterRoom, expect, test } from './client.ts';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** With a line on it, so that no two boards give the same picture. */
async function openWhiteboard(page: Page) {
  // Keeps what the client makes of the board, to compare it with what arrives.
  await page.addInitScript(() => {
    const toDataURL = HTMLCanvasElement.prototype.toDataURL;
    HTMLCanvasElement.prototype.toDataURL = function (type, quality) {
      const picture = toDataURL.call(this, type, quality);
      if (type === 'image/jpeg') Object.assign(window, { picture });
      return picture;
    };
  });
  await enterRoom(page);
  await press(page, 'Whiteboard');
  await page.locator('canvas').nth(1).waitFor();
  await draw(page, 300);
}

async function draw(page: Page, height: number) {
  await page.mouse.move(300, height);
  await page.mouse.down();
  await page.mouse.move(700, height, { steps: 4 });
  await page.mouse.up();
}

async function choose(page: Page, service: 'Drive' | 'OneDrive' | 'OneNote') {
  await press(page, 'Whiteboard Options');
  await press(page, `Save to ${service}`);
}

/** On the provider's page, which opens after the press. */
async function link(page: Page, button: string, account = AMIRA) {
  const [popup] = await Promise.all([page.waitForEvent('popup'), press(page, button)]);
  await popup.getByRole('button', { name: account, exact: true }).click();
}

async function pick(page: Page, list: string, entry: string) {
  await page.getByRole('combobox', { name: list }).click();
  await page.getByRole('option', { name: entry, exact: true }).click();
}

/** The picture that the client took of its board last. */
const pictureOf = (page: Page) =>
  page.evaluate(() => (window as unknown as { picture?: string }).picture?.replace(/^data:image\/jpeg;base64,/, ''));

test.beforeEach(({ page, box: _box }) => openWhiteboard(page));

test('the picture of the board comes to each of the three services as it is', async ({ page, backend }) => {
  const { state } = backend;
  await choose(page, 'Drive');
  await expect(page.getByText('You are not logged in to Google')).toBeVisible();
  await link(page, 'Log in to Google');
  await expect(page.getByText(`Logged in as ${AMIRA}`)).toBeVisible();
  await press(page, 'Save Google Drive');
  await expect(page.getByText('Saved your annotation to Google Drive successfully.')).toBeVisible();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  deliver(state);
  expect(state.data.driveFiles).toMatchObject([{ email: AMIRA, service: 'drive' }]);
  expect(state.data.driveFiles[0]?.name).toMatch(/^chemistry_lab_\d{14}\.jpg$/);
  expect(state.data.driveFiles[0]?.file.toString('base64')).toBe(await pictureOf(page));

  await draw(page, 400);
  await choose(page, 'OneDrive');
  await link(page, 'Log in to Microsoft', `${AMIRA}, but not its files`);
  await expect(page.getByText('Duru needs access to your OneDrive')).toBeVisible();
  await link(page, 'Authorise');
  await press(page, 'Save to OneDrive');
  await expect(page.getByText('Saved your annotation to OneDrive successfully.')).toBeVisible();
  deliver(state);
  expect(state.data.driveFiles[1]).toMatchObject({ email: AMIRA, service: 'onedrive' });
  expect(state.data.driveFiles[1]?.file.toString('base64')).toBe(await pictureOf(page));

  await draw(page, 500);
  await choose(page, 'OneNote');
  await link(page, 'Authorise');
  const save = page.getByRole('button', { name: 'Save to OneNote', exact: true });
  await pick(page, 'Notebook', 'Chemistry 9b');
  await pick(page, 'Section', 'Atoms');
  await expect(save).toBeDisabled();
  await pick(page, 'Page', 'Which are metals?');
  await save.click();
  await expect(page.getByText('Saved your annotation to OneNote successfully.')).toBeVisible();
  deliver(state);
  const [chemistry] = state.data.notebooks;
  expect(chemistry?.sections[0]?.pages[1]?.pictures.map((picture) => picture.toString('base64'))).toEqual([
    await pictureOf(page),
  ]);
});
