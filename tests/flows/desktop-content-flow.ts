/*
 * Plays, saves and deletes content in the desktop client while files are read or written slowly,
 * boxes refuse to play or users change. Files are made in the test's own folder, chosen through
 * the page, and then followed through the queue, the playlists and the backend. Several tests hold
 * the client's file requests, act in the meantime, and let them go to see which result wins. Some
 * run the client twice, so that the second run has to read from the disk what the first has
 * stored.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { addLinks, openContent, pdf, picture, playedBy, titles } from './content.ts';
import { button, chooseFile, enterRoom, expect, logIn, logOut, openRoom, test } from './desktop.ts';

/**
 * Saves what the screen shows under a new name and waits for its heading, which proves that the
 * save is done. `items` has to match the number in that heading, so a PDF counts once per page:
 * three pages saved as "Eruptions" give "Eruptions (3)".
 */
async function save(page: Page, name: string, items = 1) {
  await button(page, 'Save As Playlist').click();
  await page.getByLabel('Playlist Name').fill(name);
  await button(page, 'Save Playlist').click();
  await expect(page.getByRole('heading', { name: `${name} (${items})`, exact: true })).toBeVisible();
}

/**
 * `chooseFile` finds its field by a selector, so the input that the chooser belongs to is moved to
 * the top of the body, where `body > input` matches it. The wait for the chooser starts before the
 * click, or the event could be missed.
 */
async function browse(page: Page, path: string) {
  const chooser = page.waitForEvent('filechooser');
  await button(page, 'Browse Files').last().click();
  await (await chooser).element().evaluate((input) => document.body.prepend(input));
  await chooseFile(page, 'body > input', path);
}

/**
 * Works on the playlist at the end of the list. A test that uses it must pick names that leave its
 * own playlist there.
 */
async function choose(page: Page, option: string) {
  await page.getByLabel('Playlist Options').last().click();
  await button(page, option).click();
}

/**
 * Lets the page read only the beginnings of files, or with "new", write none. Resolves with the function that ends this.
 */
async function holdFiles(page: Page, folder: 'opened' | 'new' = 'opened') {
  // A promise runs its function at once, so `letGo` is already the real one when it is returned.
  // All held requests wait for the same promise, and those that come after the release pass
  // without waiting.
  let letGo = () => {};
  const answer = new Promise<void>((resolve) => (letGo = resolve));
  await page.route(`**/${folder}/*`, async (route) => {
    // A request with a range asks for a part of a file and passes at once. One without a range
    // wants the whole file, or writes it, and waits.
    if (!route.request().headers().range) await answer;
    await route.continue();
  });
  return letGo;
}

test('a link plays at once, whatever the queue holds', async ({ backend, box, desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  await openContent(page);
  await addLinks(page, 'https://lava.example/solutions');
  const film = `${backend.url}/media/eruption.webm`;
  // Starts the program a second time with the link. That process ends once it has handed the link
  // on, while the window of the first one stays and plays it.
  const follow = () => desktop.launch({ args: [`duru:/play?url=${encodeURIComponent(film)}`] }).exited;
  await follow();
  await expect(page.getByLabel('Now Playing')).toHaveText('Playing 2 / 2');

  // Older boxes always begin with the first item.
  box.reset({ versions: { display_video: [2, 4] } });
  await follow();
  await expect.poll(() => playedBy(box)?.entries.map(({ url }) => url)).toEqual([film]);
  // The same link followed twice makes two items, which with the first link gives three. The box
  // above got one entry, though the queue on the page keeps the rest.
  await expect(titles(page)).toHaveCount(3);
});

test('on a slow computer, the newest of two links plays, and a file that is being converted stays', async ({
  backend,
  box,
  desktop,
}) => {
  const path = join(desktop.folder, 'book.pdf');
  await writeFile(path, (await pdf(1)).buffer);
  const page = await desktop.start();
  await enterRoom(page);
  await openContent(page);
  const convert = await holdFiles(page);
  await browse(page, path);
  await expect(page.getByRole('heading', { name: 'Your Queue (1)' })).toBeVisible();

  const session = await page.context().newCDPSession(page);
  // Slows the page's processor to a sixth. This comes after the queue is set up, so that just the
  // links are handled slowly.
  await session.send('Emulation.setCPUThrottlingRate', { rate: 6 });
  // The first film is still being started when the second link comes.
  box.faults.display_video = { delay: 10_000 };
  // The name in the query makes two different links to the same film.
  for (const name of ['first', 'second']) {
    const film = `${backend.url}/media/eruption.webm?${name}`;
    await desktop.launch({ args: [`duru:/play?url=${encodeURIComponent(film)}`] }).exited;
  }
  // The queue holds three items, but the file that is still being converted has nothing to play
  // yet. So the second link is number 2 of 2, not of 3.
  await expect(page.getByLabel('Now Playing')).toHaveText('Playing 2 / 2');
  await expect(page.getByText('Sorry')).toBeHidden();
  await expect(page.getByText('Your Queue (3)')).toHaveCount(1);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  convert();
  // Proves that the held file wasn't lost when the links took over: its title appears after the
  // release.
  await expect(titles(page).filter({ hasText: 'book.pdf' })).not.toHaveCount(0);
});

test('a picture of a deleted playlist stays in the queue, and in the next playlist', async ({ desktop }) => {
  const path = join(desktop.folder, 'timeline.png');
  await writeFile(path, (await picture(400, 100)).buffer);
  const first = await desktop.start();
  await enterRoom(first);
  await openContent(first);
  await browse(first, path);
  await expect(titles(first)).toHaveText(['timeline.png']);
  await save(first, 'Volcanoes of Italy');
  await desktop.close();

  // The client never deletes a file in the same run in which it has stored it. So the test goes on in a later run.
  const page = await desktop.start();
  await openRoom(page);
  await openContent(page);
  await choose(page, 'Add to Queue');
  await expect(titles(page)).toHaveText(['timeline.png']);
  // From here on, the queue alone still needs the stored picture. If the deletion took the file
  // with it, the next playlist would have nothing to save.
  await choose(page, 'Delete');
  await button(page, 'Confirm Action').click();
  await expect(page.getByText('Volcanoes of Italy')).toBeHidden();
  await save(page, 'Eruptions');
  await expect(titles(page)).toHaveText(['timeline.png']);
});

test('a playlist that is deleted while it is read stays whole, in the queue and in the next playlist', async ({
  box,
  desktop,
}) => {
  const pages = ['book.pdf (1)', 'book.pdf (2)', 'book.pdf (3)'];
  const path = join(desktop.folder, 'book.pdf');
  await writeFile(path, (await pdf(pages.length)).buffer);
  const first = await desktop.start();
  await enterRoom(first);
  await openContent(first);
  await browse(first, path);
  await expect(titles(first)).toHaveText(pages);
  await save(first, 'Volcanoes of Italy', pages.length);
  await desktop.close();

  const page = await desktop.start();
  await openRoom(page);
  await openContent(page);
  // The disk answers only when the playlist is gone.
  const read = await holdFiles(page);
  // The refusal keeps the player from taking the place of the queue, so that the same steps can
  // run a second time.
  box.faults.display_video = { refuse: 'parameters' };
  // Whoever leaves a playlist that is still being read waits for it no longer.
  const playlist = page.getByLabel('Playlist Item').last();
  // The requests of both rounds add up in the box: 1 after the first and 2 after the second. The
  // number shows that the other playlist was really sent in each round.
  for (let times = 1; times <= 2; times += 1) {
    await playlist.click();
    await expect(page.getByText('Loading Playlist...')).toBeVisible();
    // Another playlist is read faster. Until this one is read, too, the user must not save it.
    await page.getByLabel('Playlist Options').first().click();
    await button(page, 'Play Playlist').click();
    await expect.poll(() => box.requests.filter((name) => name === 'display_video')).toHaveLength(times);
    await expect(page.getByText('Loading Playlist...')).toBeVisible();
    await button(page, 'Queue').click();
    await expect(page.getByText('Loading Playlist...')).toBeHidden();
  }
  // The reading for the queue starts here and is held. The playlist is deleted before the files
  // arrive, so the queue must finish from what it has already begun to read.
  await choose(page, 'Add to Queue');
  await choose(page, 'Delete');
  await button(page, 'Confirm Action').click();
  await expect(page.getByText('Deleted playlist successfully.')).toBeVisible();
  // Must stay behind the notice about the deletion. Released earlier, the files could arrive in
  // time, and the test would pass without the case it is for.
  read();
  await expect(titles(page)).toHaveText(pages);
  await save(page, 'Eruptions', pages.length);
  await expect(titles(page)).toHaveText(pages);
});

test('a playlist waits for its files, but not for one that is removed', async ({ backend, desktop }) => {
  const path = join(desktop.folder, 'book.pdf');
  await writeFile(path, (await pdf(2)).buffer);
  const page = await desktop.start();
  await enterRoom(page);
  await openContent(page);
  const read = await holdFiles(page);
  await browse(page, path);
  await button(page, 'Save As Playlist').click();
  await page.getByLabel('Playlist Name').fill('Volcanoes');
  await expect(page.getByText('A file is still being processed.')).toBeVisible();
  await expect(button(page, 'Save Playlist')).toBeDisabled();
  read();
  // The click waits until the button is enabled, which happens once the file has been read into
  // its two pages.
  await button(page, 'Save Playlist').click();
  await expect(page.getByRole('heading', { name: 'Volcanoes (2)', exact: true })).toBeVisible();

  // The first hold has been let go and would stop nothing more. Playwright asks the newest route
  // first, so this one takes over.
  const readLate = await holdFiles(page);
  await button(page, 'Add Content Links').click();
  await browse(page, path);
  await button(page, 'Close Dialog').click();
  // The notice about the save covers the buttons.
  await button(page, 'Close').click();
  await button(page, 'Save Playlist Changes').click();
  await expect(button(page, 'Save Playlist')).toBeDisabled();
  await button(page, 'Cancel Action').click();
  await button(page, 'Remove').last().click();
  // The removed file is still held at this point. The save has to finish before `readLate` is
  // called, which shows that it no longer waits for it.
  await button(page, 'Save Playlist Changes').click();
  await button(page, 'Save Playlist').click();
  await expect(button(page, 'Save Playlist Changes')).toBeHidden();
  readLate();
  await expect(button(page, 'Close')).toBeHidden(); // the notice about the second save

  // On a full disk, nothing of this list can be saved.
  await page.route('**/new/*', (route) => route.fulfill({ status: 507 }));
  const photo = join(desktop.folder, 'timeline.png');
  await writeFile(photo, (await picture(400, 100)).buffer);
  await button(page, 'Queue').click();
  await browse(page, photo);
  await button(page, 'Save As Playlist').click();
  await page.getByLabel('Playlist Name').fill('Volcanoes');
  await button(page, 'Save Playlist').click();
  await expect(page.getByText('Your playlist was not saved.')).toBeVisible();
  // The refused save used a name that exists already. The backend must still hold that one
  // playlist with its two pages, without a second record or a changed number of items.
  expect(
    backend.state.data.video_playlists.map(({ name, video_playlist_items: items }) => [name, items.length]),
  ).toEqual([['Volcanoes', 2]]);

  // A link needs no room on the disk, so it is saved without the picture.
  await button(page, 'Close').click();
  await button(page, 'Add Content Links').click();
  await addLinks(page, 'https://lava.example/song');
  await button(page, 'Save As Playlist').click();
  await page.getByLabel('Playlist Name').fill('A Song');
  await button(page, 'Save Playlist').click();
  await expect(page.getByText('not all items could be added')).toBeVisible();
});

test('a playlist that is read slowly plays, and is saved whole', async ({ backend, box, desktop }) => {
  // Later lookups go through this object, so they see what the backend holds at that time.
  const { data } = backend.state;
  const path = join(desktop.folder, 'book.pdf');
  await writeFile(path, (await pdf(2)).buffer);
  const first = await desktop.start();
  await enterRoom(first);
  await openContent(first);
  await browse(first, path);
  await expect(titles(first)).toHaveCount(2);
  await save(first, 'World', 2);
  await desktop.close();

  const page = await desktop.start();
  await openRoom(page);
  await openContent(page);
  const read = await holdFiles(page);
  // Without this refusal, the player would take the place of the queue.
  box.faults.display_video = { refuse: 'parameters' };
  // While a playlist waits to be played, another one is saved.
  await choose(page, 'Play Playlist');
  await addLinks(page, 'https://lava.example/song');
  // The song is saved while "World" still waits for its files. The single item in the heading
  // shows that the pages of the waiting playlist didn't slip into this one.
  await save(page, 'A Song');

  // "World" still stands last after "A Song" is saved, so this opens the playlist that is being
  // read.
  await page.getByLabel('Playlist Item').last().click();
  await expect(page.getByText('Loading Playlist...')).toBeVisible();
  // Leaving the screen and coming back must not end the reading. The playlist is still loading
  // afterwards, and nothing can be added to it until it is whole.
  await button(page, 'Back').last().click();
  await button(page, 'Zuve Radirir').first().click();
  await expect(page.getByText('Loading Playlist...')).toBeVisible();
  await expect(button(page, 'Add Content Links')).toBeDisabled();
  read();
  await expect(page.getByRole('heading', { name: 'World (2)', exact: true })).toBeVisible();
  // It plays, although its user has left this screen for a moment.
  await expect.poll(() => box.requests).toContain('display_video');
  // The notice about the refusal covers the buttons.
  await button(page, 'Close').click();

  await button(page, 'Add Content Links').click();
  await addLinks(page, 'https://lava.example/own');
  await button(page, 'Save Playlist Changes').click();
  await button(page, 'Save Playlist').click();
  await expect(button(page, 'Save Playlist Changes')).toBeHidden();
  const world = data.video_playlists.find(({ name }) => name === 'World');
  // The two pages of the PDF are stored as pictures, and the added link follows them. A save from
  // a half-read playlist would lack one or both of the pictures.
  expect(world?.video_playlist_items.map(({ video_type }) => video_type)).toEqual(['image', 'image', 'url']);
});

test('a slow save keeps its name when another playlist opens, and is none of the next user’s', async ({
  backend,
  desktop,
}) => {
  const { data } = backend.state;
  // Searches at each call, and gives undefined while no playlist has that name.
  const itemsOf = (name: string) => data.video_playlists.find((one) => one.name === name)?.video_playlist_items;
  // A copy, because the backend may change its own objects in place. Compared with itself, a
  // changed list would still look equal.
  const volcanoes = structuredClone(itemsOf('Volcanoes'));
  const page = await desktop.start();
  await enterRoom(page);
  await openContent(page);
  /** Adds a picture and saves the queue. The disk takes the picture only when the returned function is called. */
  const saveSlowly = async (name: string, width: number) => {
    const path = join(desktop.folder, `${name}.png`);
    await writeFile(path, (await picture(width, 100)).buffer);
    await browse(page, path);
    await expect(titles(page)).toHaveText([`${name}.png`]);
    // The hold begins when the picture is already in the queue and before the save, so it is the
    // save's writing that waits.
    const write = await holdFiles(page, 'new');
    await button(page, 'Save As Playlist').click();
    await page.getByLabel('Playlist Name').fill(name);
    await button(page, 'Save Playlist').click();
    // This closes the dialog but doesn't stop the save. It goes on behind the screen and ends when
    // the returned function is called.
    await button(page, 'Cancel Action').click();
    return write;
  };

  const writeFirst = await saveSlowly('Eruptions', 400);
  await page.getByLabel('Playlist Item').first().click();
  await expect(page.getByRole('heading', { name: 'Volcanoes (2)' })).toBeVisible();
  // The save ends while "Volcanoes" is open. Its result must go to "Eruptions", the name it began
  // with, and leave the items of the open playlist as they were.
  writeFirst();
  await expect(page.getByLabel('Playlist Item')).toHaveText(['Eruptions', 'Volcanoes']);
  expect(itemsOf('Volcanoes')).toEqual(volcanoes);

  // The helper expects its own picture to be the sole title, so the queue has to be empty before
  // it runs again.
  await button(page, 'Queue').click();
  await button(page, 'Remove All').click();
  await button(page, 'Clear Queue').click();
  const writeSecond = await saveSlowly('Lava', 300);
  await logOut(page);
  await logIn(page, 'farah@harbourview.example');
  await openRoom(page);
  // The first user's write is released when the second user is already in the room, so the old
  // save would end in the wrong session if it went on.
  writeSecond();
  await openContent(page);
  await addLinks(page, 'https://lava.example/song');
  await save(page, 'Songs');
  // Something that must not happen gives no sign to wait for. Saving "Songs" first gives the old
  // save time to show up, and proves that the new user can still save.
  expect(itemsOf('Lava')).toBeUndefined();
});
