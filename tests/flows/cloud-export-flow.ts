import type { Page } from '@playwright/test';
import type { Fault } from '../../peers/backend/index.ts';
import { deliver } from '../../peers/backend/subjects/saved-pictures.ts';
import { AMIRA, button, enterRoom, expect, signInAs, test } from './client.ts';

/** Opens the whiteboard and draws a line on it. The page keeps what the client logs in `lines`. */
async function openWhiteboard(page: Page) {
  await page.addInitScript(() => {
    const lines: string[] = [];
    for (const level of ['debug', 'error', 'info', 'log', 'warn'] as const) {
      const write = console[level];
      console[level] = (...values: unknown[]) => {
        lines.push(JSON.stringify(values));
        write(...values);
      };
    }
    Object.assign(window, { lines });
    // Keep the picture that the client makes of the board, to compare it with the picture that arrives.
    const toDataURL = HTMLCanvasElement.prototype.toDataURL;
    HTMLCanvasElement.prototype.toDataURL = function (type, quality) {
      const picture = toDataURL.call(this, type, quality);
      if (type === 'image/jpeg') Object.assign(window, { picture });
      return picture;
    };
  });
  await enterRoom(page);
  await button(page, 'Whiteboard').click();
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
  await button(page, 'Whiteboard Options').click();
  await button(page, `Save to ${service}`).click();
}

/** Links an account on the provider's page, which opens after the press. */
async function link(page: Page, name: string, account = AMIRA) {
  const [popup] = await Promise.all([page.waitForEvent('popup'), button(page, name).click()]);
  await signInAs(popup, account);
}

async function pick(page: Page, list: string, entry: string) {
  await page.getByRole('combobox', { name: list }).click();
  await page.getByRole('option', { name: entry, exact: true }).click();
}

/** The last picture that the client has made of the board. */
const pictureOf = (page: Page) =>
  page.evaluate(() => (window as unknown as { picture?: string }).picture?.replace(/^data:image\/jpeg;base64,/, ''));

test.beforeEach(({ page, box: _box }) => openWhiteboard(page));

/** Collects what others could use in the user's name: codes of providers, and signatures for the storage. */
function collectSecrets(page: Page) {
  const secrets: string[] = [];
  page.on('request', (request) => {
    if (request.url().endsWith('/link')) secrets.push((request.postDataJSON() as { code: string }).code);
  });
  page.on('response', async (response) => {
    if (!response.url().includes('/presigned_url')) return;
    const { fields } = (await response.json()) as { fields: { signature: string } };
    secrets.push(fields.signature);
  });
  return secrets;
}

test('the picture of the board comes to each of the three services as it is', async ({ page, backend }) => {
  const { state } = backend;
  const secrets = collectSecrets(page);
  await choose(page, 'Drive');
  await expect(page.getByText('You are not logged in to Google')).toBeVisible();
  await link(page, 'Log in to Google');
  await expect(page.getByText(`Logged in as ${AMIRA}`)).toBeVisible();
  await button(page, 'Save Google Drive').click();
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
  await button(page, 'Save to OneDrive').click();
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

  expect(secrets).toHaveLength(7);
  const logged = await page.evaluate(() => (window as unknown as { lines: string[] }).lines.join());
  const stored = JSON.stringify(await page.context().storageState({ indexedDB: true }));
  expect(logged).toContain('uploaded to s3');
  expect(secrets.filter((secret) => `${logged}${stored}`.includes(secret))).toEqual([]);
});

test('whatever goes wrong is said, and the same press works once it is mended', async ({ page, backend }) => {
  const { faults } = backend;
  const proxy = 'services/s3-upload-proxy';
  const close = () => button(page, 'Close Dialog').click();
  faults.set({ path: 'users/google/integration/info', status: 500 });
  await choose(page, 'Drive');
  await expect(page.getByRole('dialog').getByText('Sorry, something went wrong')).toBeVisible();
  await close();

  faults.set({ path: 'users/google/integration/link', status: 500 });
  await choose(page, 'Drive');
  await link(page, 'Log in to Google');
  await expect(page.getByRole('alert').getByText('Sorry, something went wrong')).toBeVisible();
  await page.getByRole('button', { name: 'Back', exact: true }).last().click();

  faults.set();
  await choose(page, 'Drive');
  await link(page, 'Log in to Google');
  const notice = page.getByText('Sorry, something went wrong while saving your annotation to Google Drive.');
  const dropLink = async () => {
    await expect.poll(() => backend.log.requests.at(-1)).toBe(`POST ${proxy}`);
    // The browser itself tries again when it loses a connection that it had used before.
    await expect(async () => {
      backend.http.closeAllConnections();
      await expect(notice).toBeVisible({ timeout: 500 });
    }).toPass();
  };
  const failures: [what: string, fault: Fault, whileSaving?: () => Promise<unknown>][] = [
    ['no form', { path: 'users/google/integration/presigned_url', status: 500 }],
    ['another success than the expected one', { path: proxy, status: 200 }],
    ['a refusal', { path: proxy, status: 403 }],
    ['a link that drops', { path: proxy, hang: true }, dropLink],
  ];
  for (const [what, fault, whileSaving] of failures) {
    backend.log.clear();
    faults.set(fault);
    await button(page, 'Save Google Drive').click();
    await whileSaving?.();
    await expect(notice, what).toBeVisible();
    await button(page, 'Close').click();
    await expect(notice).toHaveCount(0);
  }
  faults.set();
  await button(page, 'Save Google Drive').click();
  await expect(page.getByText('Saved your annotation to Google Drive successfully.')).toBeVisible();
});

test('a refused window opens by a press, and whoever closes it is back at the board', async ({ page }) => {
  await page.evaluate(() => {
    const open = window.open.bind(window);
    window.open = () => {
      window.open = open;
      return null;
    };
  });
  await choose(page, 'OneNote');
  await button(page, 'Log in to Microsoft').click();
  const [popup] = await Promise.all([page.waitForEvent('popup'), button(page, 'Log In').click()]);
  await expect(page.getByText('Please wait...')).toBeVisible();
  await popup.close();
  await expect(page.getByText('Please wait...')).toHaveCount(0);
  await expect(page.getByRole('dialog')).toHaveCount(0);

  await choose(page, 'OneNote');
  await link(page, 'Log in to Microsoft', 'Not now');
  await expect(page.getByText('You are not logged in to Microsoft')).toBeVisible();
});

test('an upload that ends late leaves the next dialog alone', async ({ page, backend }) => {
  await choose(page, 'Drive');
  await link(page, 'Log in to Google');
  backend.faults.set({ path: 'users/google/integration/presigned_url', delay: 3000 });
  await button(page, 'Save Google Drive').click();
  const picture = await pictureOf(page);
  await button(page, 'Close Dialog').click();
  await draw(page, 500);
  await choose(page, 'Drive');
  await expect(page.getByText('Saved your annotation to Google Drive successfully.')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Save Google Drive' })).toBeVisible();
  deliver(backend.state);
  expect(backend.state.data.driveFiles.map(({ file }) => file.toString('base64'))).toEqual([picture]);
});
