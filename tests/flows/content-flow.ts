import { mkdir, truncate, writeFile } from 'node:fs/promises';
import type { Page, Route } from '@playwright/test';
import {
  button,
  doubleClick,
  enterRoom,
  expect,
  isInSight,
  LAPTOP,
  openRoom,
  signIn,
  SMALL_WINDOW,
  test,
} from './client.ts';
import {
  addFiles,
  addLinks,
  drag,
  film,
  openContent,
  pasteLinks,
  pdf,
  picture,
  playedBy,
  slides,
  titles,
} from './content.ts';

/** Resolves with the size of a picture, and its colours at some places (0 to 1). */
const look = (page: Page, url: string, places: [number, number][]) =>
  page.evaluate(
    async ([address, spots]) => {
      const image = new Image();
      image.src = address;
      await image.decode();
      const canvas = Object.assign(document.createElement('canvas'), { height: image.height, width: image.width });
      const context = canvas.getContext('2d');
      context?.drawImage(image, 0, 0);
      const colours = spots.map(([x, y]) => {
        const pixel = context?.getImageData(Math.round(x * image.width), Math.round(y * image.height), 1, 1).data;
        return [...(pixel ?? [])].slice(0, 3).map((value) => Math.round(value / 64));
      });
      return { colours, size: [image.width, image.height] };
    },
    [url, places] as const,
  );

/** A picture of one transparent pixel. */
const transparent = {
  name: 'diagram.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNkYAAAAAYAAjCB0C8AAAAASUVORK5CYII=',
    'base64',
  ),
};

test('links, a video, a picture, a document and slides become cards, and play in their order', async ({
  page,
  backend,
  box,
}) => {
  await enterRoom(page);
  await openContent(page);
  const link = `${backend.url}/media/eruption.webm`;
  await addLinks(page, link, 'https://lava.example/film');
  await expect(titles(page)).toHaveText(['How Volcanoes Erupt', 'https://lava.example/film']);

  // While the backend converts the slides, the user already types the next link.
  let convert = () => {};
  const conversion = new Promise<void>((resolve) => (convert = resolve));
  await page.route(/\/documents/, async (route) => {
    await conversion;
    await route.fallback();
  });
  await button(page, 'Add Content Links').click();
  await addFiles(page, [await film(), await picture(4000, 1000), transparent, await pdf(3), await slides()]);
  await button(page, 'Close Dialog').click();
  await button(page, 'Add Content Links').click();
  await page.getByLabel('Media Link Input').fill('https://lava.example/song');
  convert();
  await expect(titles(page)).toHaveText([
    'How Volcanoes Erupt',
    'https://lava.example/film',
    'eruption.webm',
    'timeline.png',
    'diagram.png',
    ...[1, 2, 3].map((number) => `worksheet.pdf (${number})`),
    ...[1, 2, 3].map((number) => `volcanoes.pptx (${number})`),
  ]);

  await button(page, 'Add Media Links').click();
  await expect(titles(page).last()).toHaveText('https://lava.example/song');

  await button(page, 'Play Queue From Start').click();
  await expect.poll(() => playedBy(box)?.remaining).toBe(0);
  const entries = playedBy(box)?.entries ?? [];
  expect(entries.map(({ type }) => type)).toEqual(['url', 'url', 'local', ...Array<string>(8).fill('image'), 'url']);
  const wide = await look(page, entries[3]?.url ?? '', [
    [0.5, 0.2],
    [0.5, 0.5],
    [0.5, 0.8],
  ]);
  expect(wide).toEqual({
    colours: [
      [0, 0, 0],
      [2, 2, 2],
      [0, 0, 0],
    ],
    size: [1920, 1080],
  });
  // Black lines on a transparent background can be read, and the bands beside the picture stay black.
  const { colours } = await look(page, entries[4]?.url ?? '', [
    [0.1, 0.5],
    [0.5, 0.5],
  ]);
  expect(colours).toEqual([
    [0, 0, 0],
    [4, 4, 4],
  ]);
});

test('a click beside the links goes on with the next one, and removes none', async ({ page, box: _box }) => {
  await enterRoom(page);
  await openContent(page);
  const input = page.getByLabel('Media Link Input');
  await pasteLinks(page, 'Film: http://a.example/1.mp4');
  const link = button(page, 'Remove http://a.example/1.mp4');
  await expect(link).toBeVisible();
  await expect(button(page, 'Remove Film:')).toBeHidden();
  await input.blur();
  await page.locator('label', { has: input }).click({ position: { x: 4, y: 4 } });
  await expect(input).toBeFocused();
  await expect(link).toBeVisible();
});

test('the warning about a wrong link covers neither the link nor the button that adds it', async ({
  page,
  box: _box,
}) => {
  await enterRoom(page);
  await openContent(page);
  await addLinks(page, 'http://a.example/1.mp4');
  await button(page, 'Add Content Links').click();
  const input = page.getByLabel('Media Link Input');
  for (const size of [LAPTOP, SMALL_WINDOW]) {
    await page.setViewportSize(size);
    await input.fill('no link');
    await button(page, 'Add Media Links').click();
    await expect(page.getByText('Please input a valid link.')).toBeVisible();
    for (const control of [input, button(page, 'Add Media Links'), button(page, 'Close Dialog')])
      expect(await control.evaluate(isInSight)).toBe(true);
  }
});

test('files of any size and type can be dropped', async ({ page, box: _box }) => {
  await enterRoom(page);
  await openContent(page);
  const files = [test.info().outputPath('lava'), test.info().outputPath('folder')];
  await writeFile(files[0]!, new Uint8Array(4096));
  await mkdir(files[1]!);
  const { x = 0, y = 0 } = (await page.getByRole('group', { name: 'Files' }).boundingBox()) ?? {};
  const session = await page.context().newCDPSession(page);
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items: [], files, dragOperationsMask: 1 };
    await session.send('Input.dispatchDragEvent', { type, x: x + 20, y: y + 20, data });
  }
  await expect(titles(page)).toHaveText(['lava']);
  await expect(page.getByText('Folders can’t be added.')).toBeVisible();
});

test('a wellbeing item plays, and the mode of the video library starts and ends', async ({ page, backend, box }) => {
  await backend.change('organisations', '1', {
    integrations: 'clickview',
    clickview_origin_web: `${backend.url}/catalogue`,
  });
  await enterRoom(page);
  await openContent(page);
  await page.getByLabel('Playlist Item').click();
  await expect(titles(page)).toHaveCount(2);
  await button(page, 'Wellness').last().click();
  await expect(page.getByText('Breathing > 3 min')).toBeVisible();
  await button(page, 'Wellness Video').first().click();
  await expect.poll(() => playedBy(box)?.entries.map(({ title }) => title)).toEqual(['Breathe out']);
  expect(box.room.displays[0]?.data.wellness).toEqual({ id: '1', type: 'headspace' });

  // While something plays, its player covers everything else that could be chosen.
  await expect(page.getByLabel('Now Playing')).toBeVisible();
  await button(page, 'Zuve Radirir').last().click();
  await button(page, 'Stop').click();
  // The playlist that the user has opened is still shown.
  await expect(titles(page)).toHaveCount(2);
  await button(page, 'Queue').click();
  await button(page, 'ClickView').click();
  await expect(page.getByText('Use the controls below')).toBeVisible();
  expect(box.room.displays.map(({ data }) => 'clickview_name' in data)).toEqual([true]);
  const site = page.waitForEvent('popup');
  await button(page, 'ClickView Integration').click();
  expect((await site).url()).toBe(`${backend.url}/catalogue`);

  // A user who comes back to the screen finds the video library's mode as it was, and leaves it without starting the
  // library again.
  const [display] = box.room.displays;
  // A double click leaves only this screen, and not the room, too.
  await doubleClick(page, button(page, 'Back').last(), page.locator('main > :not([inert])').getByText('Room List'));
  await button(page, 'Zuve Radirir').first().click();
  await expect(page.getByText('Use the controls below')).toBeVisible();
  await button(page, 'Video Direct').click();
  await expect(page.getByRole('heading', { name: 'Play Content Directly to the Display' })).toBeVisible();
  expect(box.room.displays.map(({ id }) => id)).toEqual([display?.id]);
});

test('the wellbeing item that was chosen last plays, also when the picture of another one comes later', async ({
  page,
  box,
}) => {
  await enterRoom(page);
  await button(page, 'Wellness').click();
  const held = new Promise<Route>((resolve) => void page.route(/video_thumbnails/, resolve, { times: 1 }));
  const items = page.getByRole('listitem').getByRole('button');
  await items.first().click();
  await items.last().click();
  const picture = await held;
  await expect.poll(() => playedBy(box)?.entries.map(({ title }) => title)).toEqual(['Stretch at the desk']);
  const hasCome = page.waitForResponse(/video_thumbnails/);
  await picture.continue();
  await hasCome;
  await button(page, 'Stop').click();
  await expect(page.getByText('Breathing > 3 min')).toBeVisible();
  expect(box.requests.filter((name) => name === 'display_video')).toHaveLength(1);
});

test('a wellbeing item that isn’t played costs nothing that was gathered', async ({ page, addBox }) => {
  const box = await addBox('2');
  await signIn(page);
  await openRoom(page, 'Lecture Theatre');
  await openContent(page);
  await addLinks(page, 'https://lava.example/film');
  await button(page, 'Wellness').last().click();
  await button(page, 'Wellness Video').first().click();
  await button(page, 'Close Overlay').click();
  await button(page, 'Zuve Radirir').last().click();
  await expect(titles(page)).toHaveText(['https://lava.example/film']);
  expect(box.requests).not.toContain('display_video');

  box.faults = { display_video: { refuse: 'parameters' } };
  await button(page, 'Wellness').last().click();
  await button(page, 'Wellness Video').first().click();
  await button(page, 'Gallery').click();
  await button(page, 'Confirm Selected Display').click();
  await expect(page.getByText('there was an error playing your videos')).toBeVisible();
  await button(page, 'Zuve Radirir').last().click();
  await expect(titles(page)).toHaveText(['https://lava.example/film']);
});

test('in a room with two displays the user chooses one, and the play begins where it should', async ({
  page,
  addBox,
}) => {
  const box = await addBox('2');
  await signIn(page);
  await openRoom(page, 'Lecture Theatre');
  await openContent(page);
  await page.getByLabel('Playlist Item').click();
  await expect(titles(page)).toHaveText(['How Volcanoes Erupt', 'File not found.']);
  await button(page, 'Add Content Links').click();
  await addFiles(page, [await picture(400, 100)]);
  await expect(titles(page)).toHaveCount(3);

  // The client doesn't send items that can't be played, so the box counts the picture as its second item.
  const playThis = async () => {
    await page.getByLabel('Video Card Options').last().click();
    await button(page, 'Play This').click();
  };
  await playThis();
  await button(page, 'Close Overlay').click();
  expect(box.requests).not.toContain('display_video');
  await playThis();
  await button(page, 'Gallery').click();
  await button(page, 'Confirm Selected Display').click();
  await expect(page.getByLabel('Now Playing')).toHaveText('Playing 2 / 2');
  expect(box.log.find(({ name }) => name === 'display_video')?.data.queue_position).toBe(1);
  expect(box.room.displays.map(({ screens }) => screens)).toEqual([[2]]);
});

test('cards are moved in the grid and in the list, and removed', async ({ page, box }) => {
  void box;
  await enterRoom(page);
  await openContent(page);
  // The first link is dragged from a page.
  const link = '<a href="https://lava.example/1" style="position: fixed; z-index: 99">Lava</a>';
  await page.evaluate((html) => document.body.insertAdjacentHTML('afterbegin', html), link);
  const field = page.getByLabel('Media Link Input');
  await page.locator('body > a').dragTo(field);
  await expect(field).toHaveValue('https://lava.example/1');
  await field.press('Enter');
  await addLinks(page, 'https://lava.example/2', 'https://lava.example/3');
  const order = (...numbers: number[]) =>
    expect(titles(page)).toHaveText(numbers.map((number) => `https://lava.example/${number}`));
  await drag(page, titles(page).first(), titles(page).last());
  await order(2, 3, 1);
  await expect(button(page, 'Play Queue From Current')).toBeDisabled(); // a drag doesn't choose an item
  await button(page, 'List View').click();
  const handles = page.locator('[data-sortable-handle]');
  await drag(page, handles.last(), handles.first());
  await order(1, 2, 3);
  await button(page, 'Remove').nth(1).click();
  await order(1, 3);
  await expect(page.getByLabel('Video Card Index')).toHaveText(['1', '2']);
  // The screen closes before the dragged card has come to rest.
  await drag(page, handles.last(), handles.first());
  await page.getByRole('region', { name: 'Content' }).getByRole('button', { name: 'Back' }).click();
  await page.waitForTimeout(1000);
  await button(page, 'Zuve Radirir').first().click();
  await expect(titles(page)).toHaveCount(2);
});

test('the queue takes 200 items, and says once that this is the end', async ({ page, box }) => {
  void box;
  await enterRoom(page);
  await openContent(page);
  const links = Array.from({ length: 203 }, (_one, index) => `https://lava.example/${index + 1}`);
  await pasteLinks(page, links.join(' '));
  await button(page, 'Add Media Links').click();
  await expect(page.getByRole('heading', { name: 'Your Queue (200)' })).toBeVisible();
  await expect(page.getByText('Queue limit reached.')).toHaveCount(1);
  await expect(titles(page).last()).toHaveText('https://lava.example/200');
  await expect(button(page, 'Add Content Links')).toBeDisabled();
});

test('a document of 150 pages plays, and until it does the button shows that it begins', async ({ page, box }) => {
  test.slow();
  // A busy computer takes minutes for so many pages.
  const patient = { timeout: 280_000 };
  await enterRoom(page);
  await openContent(page);
  await addFiles(page, [await pdf(150, 'volcanoes.pdf', { text: 'Lava, ash and pumice. '.repeat(65) })]);
  await expect(titles(page)).toHaveCount(150, patient);
  const play = button(page, 'Play Queue From Start');
  const begins = expect(play).toHaveAttribute('aria-busy', 'true');
  await play.click();
  await begins;
  await expect(page.getByLabel('Now Playing')).toHaveText('Playing 1 / 150', patient);
  await expect.poll(() => playedBy(box)?.remaining, patient).toBe(0);
  const { entries = [] } = playedBy(box) ?? {};
  expect(entries.every(({ thumbnail_url, url }) => url && thumbnail_url)).toBe(true);
  // The previews of all pages come in one message, which is larger than a megabyte.
  expect(entries.map(({ thumbnail_url }) => thumbnail_url).join('').length).toBeGreaterThan(1_000_000);
});

test('a broken file becomes a card that says so, and what is removed while it is converted never comes', async ({
  page,
  backend,
  box,
}) => {
  box.room.set({ portrait_mode: true });
  backend.faults.set({ path: 'documents', delay: 4000 });
  await enterRoom(page);
  await openContent(page);
  const broken = { name: 'torn.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.7 and nothing more') };
  const pages = page.waitForResponse(/\/pages\//);
  await addFiles(page, [await slides(), broken, await picture(4000, 1000)]);
  await button(page, 'Remove').first().click();
  await expect(titles(page)).toHaveText(['timeline.png', "We couldn't upload your file. Please try again!"]);
  await pages;
  // A damaged page doesn't keep the other pages out of the queue.
  await button(page, 'Add Content Links').click();
  await addFiles(page, [await pdf(3, 'scanned.pdf', { damaged: 2 })]);
  await expect(titles(page)).toHaveCount(4);
  for (const _page of [1, 3]) await button(page, 'Remove').last().click();
  await button(page, 'Play Queue From Start').click();
  await expect.poll(() => playedBy(box)?.remaining).toBe(0);
  expect(playedBy(box)?.entries.map(({ title }) => title)).toEqual(['timeline.png']);
  // Upright displays get upright pictures.
  const upright = await look(page, playedBy(box)?.entries[0]?.url ?? '', [
    [0.5, 0.4],
    [0.5, 0.45],
    [0.5, 0.55],
    [0.5, 0.6],
  ]);
  expect(upright).toEqual({
    colours: [
      [0, 0, 0],
      [2, 2, 2],
      [2, 2, 2],
      [0, 0, 0],
    ],
    size: [1080, 1920],
  });
});

test('files that are too large leave no cards; unsupported ones are named', async ({ page, box: _box }, info) => {
  const files = ['atlas.pdf', 'encyclopedia.pdf'].map((name) => info.outputPath(name));
  for (const path of files) {
    await writeFile(path, '%PDF-1.7');
    await truncate(path, 101 * 1024 * 1024); // takes no room on the disk
  }
  await enterRoom(page);
  await openContent(page);
  await addFiles(page, files);
  await expect(page.getByText('Sorry, some of your files were too large.')).toBeVisible();
  await expect(titles(page)).toHaveCount(0);
  const photo = Buffer.concat([Buffer.from('\0\0\0\x18ftypheic'), Buffer.alloc(5000)]);
  await addFiles(page, [{ name: 'IMG_0042.HEIC', mimeType: 'image/heic', buffer: photo }]);
  await expect(page.getByText('Sorry, "IMG_0042.HEIC" is not supported.')).toBeVisible();
});

test('a link from outside plays its video as soon as its user is in a room', async ({ page, backend, box }) => {
  await signIn(page);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  const wish = { path: '/play', params: { url: `${backend.url}/media/eruption.webm` } };
  await page.goto(`/?use_link_data=${encodeURIComponent(JSON.stringify(wish))}`);
  await openRoom(page);
  await expect(page.getByLabel('Now Playing')).toHaveText('Playing 1 / 1');
  expect(playedBy(box)?.entries).toMatchObject([{ url: wish.params.url }]);
});
