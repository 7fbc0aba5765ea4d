import type { Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';
import { anotherPage, button, enterRoom, expect, logIn, logOut, openRoom, signIn, test } from './client.ts';
import { addFiles, addLinks, film, openContent, titles } from './content.ts';

const row = (page: Page, name: string) =>
  page.getByRole('listitem').filter({ has: page.getByText(name, { exact: true }) });
const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true });

async function choose(page: Page, name: string, option: string) {
  await row(page, name).getByLabel('Playlist Options').click();
  await button(page, option).click();
}

const stored = ({ state }: Backend, name: string) =>
  state.data.video_playlists.find((playlist) => playlist.name === name)?.video_playlist_items;

test('a playlist is saved, opened on another device and changed there', async ({
  page,
  backend,
  baseURL,
  box,
  browser,
}) => {
  void box;
  await enterRoom(page);
  await openContent(page);
  await addLinks(page, `${backend.url}/media/eruption.webm`, 'https://lava.example/film');
  await button(page, 'Save As Playlist').click();
  const name = page.getByLabel('Playlist Name');
  await name.fill('Volcanoes ');
  await expect(page.getByText('Saving this playlist will overwrite')).toBeVisible();
  await name.fill(' Eruptions');
  await expect(page.getByText('Saving this playlist will overwrite')).toBeHidden();
  // Some backends answer a save with the playlist's id only.
  await page.route('**/video_playlists', async (route) => {
    const { video_playlist } = (await (await route.fetch()).json()) as { video_playlist: { id: string } };
    await route.fulfill({ json: { video_playlist: { id: video_playlist.id } } });
  });
  backend.faults.set({ path: 'GET video_playlists', status: 500 });
  await name.press('Enter');
  await expect(heading(page, 'Eruptions (2)')).toBeVisible();
  backend.faults.set();
  await page.unroute('**/video_playlists');

  const [playlist] = backend.state.data.video_playlists;
  if (playlist) backend.state.data.video_playlists.push({ ...playlist, id: 'old', name: 'Old Lessons' });
  const elsewhere = await anotherPage(browser, baseURL);
  await enterRoom(elsewhere);
  await openContent(elsewhere);
  await row(elsewhere, 'Eruptions').getByLabel('Playlist Item').click();
  await expect(titles(elsewhere)).toHaveText(['How Volcanoes Erupt', 'https://lava.example/film']);
  await button(elsewhere, 'Remove').last().click();

  // The client gives up changes of a playlist only when the user agrees.
  const leaving = [
    () => button(elsewhere, 'Queue').click(),
    () => button(elsewhere, 'Create Playlist').click(),
    () => choose(elsewhere, 'Volcanoes', 'Add to Queue'),
  ];
  for (const leave of leaving) {
    await leave();
    await button(elsewhere, 'Cancel Option').click();
  }
  await choose(elsewhere, 'Old Lessons', 'Delete');
  await button(elsewhere, 'Confirm Action').click();
  await expect(row(elsewhere, 'Old Lessons')).toBeHidden();
  await button(elsewhere, 'Save Playlist Changes').click();
  await button(elsewhere, 'Save Playlist').click();
  await expect(button(elsewhere, 'Save Playlist Changes')).toBeHidden();

  await expect(heading(page, 'Eruptions (1)')).toBeVisible();
  expect(backend.state.data.video_playlists.map((playlist) => playlist.name)).toEqual(['Volcanoes', 'Eruptions']);

  // In a school that plays no links, a playlist keeps its links when it is saved.
  await backend.change('organisations', '1', { enable_video_direct: false });
  await elsewhere.reload();
  await row(elsewhere, 'Volcanoes').getByLabel('Playlist Item').click();
  await expect(titles(elsewhere)).toHaveText(['File not found.']);
  await button(elsewhere, 'Remove').click();
  await button(elsewhere, 'Save Playlist Changes').click();
  await button(elsewhere, 'Save Playlist').click();
  await expect(button(elsewhere, 'Save Playlist Changes')).toBeHidden();
  expect(stored(backend, 'Volcanoes')?.map(({ video_type }) => video_type)).toEqual(['url']);
});

test('a playlist keeps files of other devices, and the queue keeps what a playlist can’t', async ({
  page,
  backend,
  box,
}) => {
  void box;
  await enterRoom(page);
  await openContent(page);
  const [, fileElsewhere] = stored(backend, 'Volcanoes') ?? [];
  await row(page, 'Volcanoes').getByLabel('Playlist Item').click();
  await expect(titles(page)).toHaveText(['How Volcanoes Erupt', 'File not found.']);
  await button(page, 'Add Content Links').click();
  await addFiles(page, [await film()]);
  await expect(titles(page)).toHaveText(['How Volcanoes Erupt', 'File not found.', 'eruption.webm']);
  await button(page, 'Save Playlist Changes').click();
  await expect(page.getByText('Local item has been excluded')).toBeVisible();
  await button(page, 'Save Playlist').click();
  await expect(page.getByText('Your playlist was saved successfully.')).toBeVisible();
  await expect(titles(page)).toHaveCount(3);
  await expect(button(page, 'Save Playlist Changes'), 'the film isn’t saved').toBeVisible();
  expect(stored(backend, 'Volcanoes')).toHaveLength(2);
  expect(stored(backend, 'Volcanoes')?.[1]).toEqual(fileElsewhere);

  // The next user finds neither the playlist nor the queue behind it.
  await logOut(page);
  await logIn(page, 'farah@harbourview.example');
  await openRoom(page);
  await openContent(page);
  await expect(button(page, 'Queue')).toHaveAttribute('aria-current', 'true');
  await expect(page.getByText('Once you save a playlist')).toBeVisible();
});

test('playlists are created, renamed, added, played and deleted, and failures leave them as they were', async ({
  page,
  backend,
  box,
}) => {
  backend.faults.set({ path: 'GET video_playlists', status: 500 });
  await enterRoom(page);
  await openContent(page);
  await expect(page.getByText('Playlists are unavailable')).toBeVisible();
  backend.faults.set();
  await button(page, 'Create Playlist').click();
  const name = page.getByLabel('Playlist Name');
  await name.fill('Earthquakes');
  await name.press('Enter');
  await expect(row(page, 'Earthquakes').getByLabel('Playlist Item')).toHaveAttribute('aria-current', 'true');

  await choose(page, 'Earthquakes', 'Rename');
  await name.fill('Volcanoes');
  await name.press('Enter');
  await expect(page.getByText('A playlist with that name already exists.')).toBeVisible();
  backend.faults.set({ path: 'PUT video_playlists', status: 500 }, { path: 'DELETE video_playlists', status: 500 });
  await name.fill('Tremors');
  await name.press('Enter');
  await expect(page.getByText('Sorry, something went wrong.')).toBeVisible();
  await button(page, 'Cancel Action').click();
  await choose(page, 'Earthquakes', 'Delete');
  await button(page, 'Confirm Action').click();
  await expect(button(page, 'Confirm Action')).toBeHidden();
  backend.faults.set();
  await choose(page, 'Earthquakes', 'Rename');
  await name.fill('Tremors');
  await name.press('Enter');
  await expect(row(page, 'Tremors')).toBeVisible();
  await choose(page, 'Tremors', 'Play Playlist');
  await expect(page.getByText('This playlist has nothing that can be played')).toBeVisible();

  backend.log.clear();
  await Promise.all(Array.from({ length: 100 }, () => backend.sync.push('sync:video-playlists')));
  await choose(page, 'Volcanoes', 'Add to Queue');
  await expect(heading(page, 'Your Queue (2)')).toBeVisible();
  await choose(page, 'Volcanoes', 'Play Playlist');
  await expect(page.getByText('Some files aren’t on this device')).toBeVisible();
  await expect.poll(() => box.room.displays.map(({ data }) => data.playlist_id)).toEqual(['1']);
  await button(page, 'Stop').click();
  await choose(page, 'Tremors', 'Delete');
  await button(page, 'Confirm Action').click();
  await expect(row(page, 'Tremors')).toBeHidden();
  expect(backend.log.requests.filter((request) => request === 'GET video_playlists').length).toBeLessThan(10);
  expect(backend.state.data.video_playlists.map((playlist) => playlist.name)).toEqual(['Volcanoes']);

  await choose(page, 'Volcanoes', 'Rename');
  await name.fill('Eruptions');
  // Whoever selects the name with the mouse may let go beside the dialog.
  await name.hover();
  await page.mouse.down();
  await page.mouse.move(1, 300);
  await page.mouse.up();
  await name.press('Enter');
  await expect.poll(() => stored(backend, 'Eruptions')?.length, 'it keeps its content').toBe(2);
});

test('a link from outside saves its playlist in the place of one with the same name', async ({ page, backend }) => {
  await signIn(page);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  for (const url of ['https://lava.example/one', 'https://lava.example/two']) {
    const wish = { path: '/playlist', params: { name: 'Volcanoes', url } };
    await page.goto(`/?use_link_data=${encodeURIComponent(JSON.stringify(wish))}`);
    await expect(page.getByText('Your playlist was saved successfully.')).toBeVisible();
    expect(stored(backend, 'Volcanoes')).toMatchObject([{ path: url, video_type: 'url' }]);
  }
});
