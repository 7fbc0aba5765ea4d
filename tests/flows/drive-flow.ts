import type { Page } from '@playwright/test';
import { tokenOf } from '../../peers/backend/subjects/linked-accounts.ts';
import { AMIRA, button, enterRoom, expect, test } from './client.ts';
import { addLinks, openContent, titles } from './content.ts';

const drive = (page: Page) => page.getByRole('region', { name: 'Cloud File Browser' });
const files = (page: Page) => page.getByLabel('Cloud Item');
const file = (page: Page, name: string) => files(page).filter({ hasText: name });

/** Presses a button on the provider's page. The page closes itself, sometimes before the press has ended. */
async function answer(provider: Page, choice: string) {
  const pressed = provider.getByRole('button', { name: choice, exact: true }).click();
  await Promise.all([provider.waitForEvent('close'), pressed.catch(() => undefined)]);
}

/** Signs in, and links Amira's drive to her account. */
async function openDrive(page: Page) {
  await enterRoom(page);
  await openContent(page);
  const opened = page.waitForEvent('popup');
  await button(page, 'Google Drive').click();
  await answer(await opened, AMIRA);
}

async function sendLog(page: Page) {
  await button(page, 'Settings').click();
  await button(page, 'About Duru').click();
  await button(page, 'Send App Logs to Duru').click();
  const ticket = page.getByPlaceholder('Support Ticket Number');
  await ticket.fill('4711');
  await ticket.press('Enter');
}

/** Resolves with everything that the client keeps on this device. */
const kept = (page: Page) =>
  page.evaluate(async () => {
    const settled = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(new Error(request.error?.message));
      });
    const records: unknown[] = [];
    for (const { name = '' } of await indexedDB.databases()) {
      const database = await settled(indexedDB.open(name));
      for (const store of database.objectStoreNames) {
        records.push(await settled(database.transaction(store).objectStore(store).getAll()));
      }
      database.close();
    }
    return JSON.stringify([records, { ...localStorage }, { ...sessionStorage }]);
  });

test('a drive is linked by an answer of the backend alone, and opens only with the right to read it', async ({
  page,
  backend,
  box,
}) => {
  void box;
  await enterRoom(page);
  await openContent(page);
  const opened = page.waitForEvent('popup');
  await button(page, 'Google Drive').click();
  const provider = await opened;
  await provider.getByRole('button').first().waitFor();
  await page.evaluate(() => postMessage({ message: 'google-link', data: { code: 'stolen' } }, '*'));
  await answer(provider, `${AMIRA}, but not its files`);
  // The client has sent only the code of the provider's page to the backend, not the stolen code. It asks the user to
  // log in again, because it may not read the files.
  await expect
    .poll(() => backend.log.entries.filter(({ path }) => path.endsWith('integration/link')).map(({ status }) => status))
    .toEqual([204]);
  await expect(page.getByText('Log in to Google')).toBeVisible();
  await expect(files(page)).toHaveCount(0);
  // The wellbeing content takes the place of the open drive.
  await button(page, 'Wellness').last().click();
  await expect(page.getByText('Breathing > 3 min')).toBeVisible();
  await button(page, 'Zuve Radirir').last().click();
  await drive(page).getByRole('button', { name: 'Back' }).click();
  await expect(page.getByRole('heading', { name: 'Play Content Directly to the Display' })).toBeVisible();
});

test('130 files are paged through; a video and a document of the drive play, and no log holds its token', async ({
  page,
  backend,
  box,
}) => {
  await openDrive(page);
  await expect(files(page)).toHaveCount(20);

  const first = () => files(page).first().innerText();
  const turn = async (name: string, count = 1) => {
    const seen: string[] = [];
    for (let done = 0; done < count; done++) {
      await button(page, name).last().click();
      await expect(files(page).first()).toBeVisible();
      seen.push(await first());
    }
    return seen;
  };
  const top = await first();
  const forth = await turn('Next', 6);
  await expect(files(page)).toHaveCount(10);
  await expect(button(page, 'Next')).toBeDisabled();
  expect(await turn('Back', 6)).toEqual([...forth.slice(0, -1).reverse(), top]);
  await expect(button(page, 'Back').last()).toBeDisabled();

  // "Select All" means the files of this page.
  const selected = async () => parseInt(await page.getByText(/\d+ items? Selected/).innerText());
  await page.getByRole('checkbox', { name: 'Select All' }).click();
  const onFirstPage = await selected();
  await turn('Next');
  await page.getByRole('checkbox', { name: 'Select All' }).click();
  await expect.poll(selected).toBeGreaterThan(onFirstPage);
  await page.getByRole('checkbox', { name: 'Unselect All' }).click();
  await expect.poll(selected).toBe(onFirstPage);
  await turn('Back');
  await page.getByRole('checkbox', { name: 'Unselect All' }).click();

  // As in other programs, a double click selects, too.
  await file(page, 'Krakatoa 1883.webm').dblclick();
  await file(page, 'Eruption Diary.pdf').click();
  backend.faults.set({ path: 'GET users/google/integration/drive_items', status: 503 });
  await button(page, 'Next').last().click();
  await expect(page.getByText('Sorry, something went wrong')).toBeVisible();
  backend.faults.set();
  await button(page, 'Try Again').click();
  await expect(files(page)).toHaveCount(20);
  await page.getByPlaceholder('Search for an item...').fill('no such file');
  await expect(page.getByText('No Supported Files Found')).toBeVisible();
  await expect(page.getByText('2 items Selected')).toBeVisible();
  // A tablet that is turned keeps the open drive and what is selected there.
  await page.setViewportSize({ width: 600, height: 900 });
  await expect(page.getByPlaceholder('Search for an item...')).toHaveValue('no such file');
  await expect(page.getByText('2 items Selected')).toBeVisible();
  await button(page, 'Add to Queue').click();
  const pages = [1, 2, 3].map((number) => `Eruption Diary.pdf (${number})`);
  await expect(titles(page)).toHaveText(['Krakatoa 1883.webm', ...pages]);

  await button(page, 'Play Queue From Start').click();
  const display = () => box.room.displays[0]?.data;
  await expect.poll(() => display()?.ready).toBe(true);
  expect(display()).toMatchObject({ queue_length: 4, title: 'Krakatoa 1883.webm' });
  await button(page, 'Next').click();
  await expect.poll(() => display()?.title).toBe('Eruption Diary.pdf');
  await button(page, 'Stop').click();

  const token = tokenOf({ email: AMIRA, scopes: [] });
  await button(page, 'Save As Playlist').click();
  await page.getByLabel('Playlist Name').fill('Krakatoa');
  await button(page, 'Save Playlist').click();
  await expect(page.getByText('Your playlist was saved')).toBeVisible();
  expect(JSON.stringify(backend.state.data.video_playlists)).not.toContain(token);
  // In a browser, playlists can't keep the pages of documents. The client therefore leaves the queue as it is.
  await expect(titles(page)).toHaveCount(4);
  const records = await kept(page);
  expect([records.includes('Harbourview School'), records.includes(token)]).toEqual([true, false]);

  await button(page, 'Add Content Links').click();
  await button(page, 'Google Drive').click();
  await button(page, 'Sign Out').click();
  await expect(page.getByText('will unlink the Google Drive videos')).toBeVisible();
  await button(page, 'Confirm Option').click();
  await expect(titles(page)).toHaveText(pages);

  await sendLog(page);
  await expect.poll(() => backend.state.data.feedbacks).toHaveLength(1);
  const log = JSON.stringify(backend.state.data.feedbacks);
  // Don't compare the whole log: a failure would print it.
  expect([log.includes('display_video'), log.includes(token)]).toEqual([true, false]);
});

test('a drive that has changed its token still gives films and documents, also from playlists', async ({
  page,
  backend,
  box,
}) => {
  await openDrive(page);
  const changeToken = () => {
    for (const { links } of backend.state.data.accounts) {
      const account = links.get('google');
      if (account) account.renewals = (account.renewals ?? 0) + 1;
    }
  };
  const play = async (name: string) => {
    changeToken();
    await button(page, name).click();
    await expect.poll(() => box.room.displays[0]?.data).toMatchObject({ ready: true, title: 'Krakatoa 1883.webm' });
    await button(page, 'Stop').click();
    await expect.poll(() => box.room.displays).toEqual([]);
  };
  await file(page, 'Field Trip 001.jpg').click();
  changeToken();
  await button(page, 'Add to Queue').click();
  await expect(titles(page)).toHaveText(['Field Trip 001.jpg']);
  await button(page, 'Remove All').click();
  await button(page, 'Clear Queue').click();

  await button(page, 'Google Drive').click();
  await file(page, 'Krakatoa 1883.webm').click();
  await button(page, 'Add to Queue').click();
  await play('Play Queue From Start');
  await button(page, 'Save As Playlist').click();
  await page.getByLabel('Playlist Name').fill('Krakatoa');
  await button(page, 'Save Playlist').click();
  await expect(page.getByRole('heading', { name: 'Krakatoa (1)' })).toBeVisible();
  await play('Play Queue From Start');
  await page.getByLabel('Playlist Options').first().click();
  await play('Play Playlist');

  // Without an answer, the client tries the token that it has.
  backend.faults.set({ path: 'GET users/google/integration/drive_items', delay: 60_000 });
  const plays = () => box.requests.filter((name) => name === 'display_video').length;
  const before = plays();
  await button(page, 'Play Queue From Start').click();
  await expect.poll(plays).toBe(before + 1);
});

test('what comes late from the drive joins the queue that it was chosen for', async ({ page, backend, box }) => {
  void box;
  await openDrive(page);
  await file(page, 'Eruption Diary.pdf').click();
  await file(page, 'Field Trip 001.jpg').click();
  backend.faults.set({ path: 'GET drive/', delay: 3000 });
  await button(page, 'Add to Queue').click();
  await expect(page.getByText('Your Queue (2)')).toBeVisible();
  await page.getByLabel('Playlist Item').filter({ hasText: 'Volcanoes' }).click();
  await expect(page.getByText('Volcanoes (2)')).toBeVisible();
  await button(page, 'Queue').click();
  const pages = [1, 2, 3].map((number) => `Eruption Diary.pdf (${number})`);
  await expect(titles(page)).toHaveText([...pages, 'Field Trip 001.jpg']);

  // What doesn't come at all is told in one notice.
  backend.faults.set({ path: 'GET drive/', status: 503 });
  await button(page, 'Add Content Links').click();
  await button(page, 'Google Drive').click();
  await page.getByRole('checkbox', { name: 'Select All' }).click();
  await button(page, 'Add to Queue').click();
  await expect(page.getByText(/could not be added/)).toHaveText([/^Sorry, \d+ files/]);
});

test('a playlist has the films of the drive at once, and its queue keeps what comes later', async ({
  page,
  backend,
  box,
}) => {
  void box;
  await enterRoom(page);
  await openContent(page);
  await addLinks(page, 'https://lava.example/film');
  await button(page, 'Add Content Links').click();
  const opened = page.waitForEvent('popup');
  await button(page, 'Google Drive').click();
  await answer(await opened, AMIRA);
  await file(page, 'Krakatoa 1883.webm').click();
  await file(page, 'Field Trip 001.jpg').click();
  await expect(page.getByText('2 items Selected')).toBeVisible();
  backend.faults.set({ path: 'GET users/google/integration/drive_items', delay: 3000 });
  await button(page, 'Add to Queue').click();
  await expect(page.getByText('Your Queue (3)')).toBeVisible();
  await button(page, 'Save As Playlist').click();
  await page.getByLabel('Playlist Name').fill('Lava');
  await button(page, 'Save Playlist').click();
  await expect(page.getByText('Your playlist was saved')).toBeVisible();
  const playlist = backend.state.data.video_playlists.find(({ name }) => name === 'Lava');
  expect(playlist?.video_playlist_items.map((item) => item.video_sub_type)).toContain('google_drive');
  await expect(titles(page)).toHaveText(['https://lava.example/film', 'Krakatoa 1883.webm', 'Field Trip 001.jpg']);

  // A school that plays no links still offers the drive, so its films stay in the playlist.
  await backend.change('organisations', '1', { enable_video_direct: false });
  await page.reload();
  await page.getByLabel('Playlist Item').filter({ hasText: 'Lava' }).click();
  await expect(titles(page)).toHaveText(['Krakatoa 1883.webm']);
});
