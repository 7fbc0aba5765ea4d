import type { Page } from '@playwright/test';
import { enterRoom, expect, test } from './client.ts';
import { addFiles, addLinks, button, film, openContent, pdf, picture, playedBy, slides, titles } from './content.ts';

/** The size of a picture, and its colour at some places (0 to 1). */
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

  await button(page, 'Add Content Links').click();
  await addFiles(page, [await film(), await picture(4000, 1000), await pdf(3), await slides()]);
  await expect(titles(page)).toHaveText([
    'How Volcanoes Erupt',
    'https://lava.example/film',
    'eruption.webm',
    'timeline.png',
    ...[1, 2, 3].map((number) => `worksheet.pdf (${number})`),
    ...[1, 2, 3].map((number) => `volcanoes.pptx (${number})`),
  ]);

  await button(page, 'Play Queue From Start').click();
  await expect.poll(() => playedBy(box)?.remaining).toBe(0);
  const entries = playedBy(box)?.entries ?? [];
  expect(entries.map(({ type }) => type)).toEqual(['url', 'url', 'local', ...Array<string>(7).fill('image')]);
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
});

test('a wellbeing item plays, and the mode of the video library starts and ends', async ({ page, backend, box }) => {
  await backend.change('organisations', '1', {
    integrations: 'clickview',
    clickview_origin_web: `${backend.url}/catalogue`,
  });
  await enterRoom(page);
  await button(page, 'Wellness').click();
  await expect(page.getByText('Breathing > 3 min')).toBeVisible();
  await button(page, 'Wellness Video').first().click();
  await expect.poll(() => playedBy(box)?.entries.map(({ title }) => title)).toEqual(['Breathe out']);
  expect(box.room.displays[0]?.data.wellness).toEqual({ id: '1', type: 'headspace' });

  // Whatever plays has its player above everything else that could be chosen.
  await button(page, 'Zuve Radirir').last().click();
  await button(page, 'Stop').click();
  await button(page, 'ClickView').click();
  await expect(page.getByText('Use the controls below')).toBeVisible();
  expect(box.room.displays.map(({ data }) => 'clickview_name' in data)).toEqual([true]);
  const site = page.waitForEvent('popup');
  await button(page, 'ClickView Integration').click();
  expect((await site).url()).toBe(`${backend.url}/catalogue`);
  await button(page, 'Video Direct').click();
  await expect(page.getByRole('heading', { name: 'Play Content Directly to the Display' })).toBeVisible();
});
