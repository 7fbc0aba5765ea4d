import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { addLinks, button, openContent, picture, playedBy, titles } from './content.ts';
import { chooseFile, enterRoom, expect, openRoom, test } from './desktop.ts';

async function save(page: Page, name: string) {
  await button(page, 'Save As Playlist').click();
  await page.getByLabel('Playlist Name').fill(name);
  await page.getByLabel('Playlist Name').press('Enter');
  await expect(page.getByRole('heading', { name: `${name} (1)`, exact: true })).toBeVisible();
}

async function choose(page: Page, option: string) {
  await page.getByLabel('Playlist Options').last().click();
  await button(page, option).click();
}

test('a link plays at once, whatever the queue holds', async ({ backend, box, desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  await openContent(page);
  await addLinks(page, 'https://lava.example/solutions');
  const film = `${backend.url}/media/eruption.webm`;
  const follow = () => desktop.launch({ args: [`duru:/play?url=${encodeURIComponent(film)}`] }).exited;
  await follow();
  await expect(page.getByLabel('Now Playing')).toHaveText('Playing 2 / 2');

  // Older boxes always begin with the first item.
  box.reset({ versions: { display_video: [2, 4] } });
  await follow();
  await expect.poll(() => playedBy(box)?.entries.map(({ url }) => url)).toEqual([film]);
  await expect(titles(page)).toHaveCount(3);
});

test('a picture of a deleted playlist stays in the queue, and in the next playlist', async ({ desktop }) => {
  const path = join(desktop.folder, 'timeline.png');
  await writeFile(path, (await picture(400, 100)).buffer);
  const first = await desktop.start();
  await enterRoom(first);
  await openContent(first);
  const chooser = first.waitForEvent('filechooser');
  await button(first, 'Browse Files').last().click();
  await (await chooser).element().evaluate((input) => document.body.prepend(input));
  await chooseFile(first, 'body > input', path);
  await expect(titles(first)).toHaveText(['timeline.png']);
  await save(first, 'Volcanoes of Italy');
  await desktop.close();

  // The client never deletes a file in the same run in which it has stored it. So the test goes on in a later run.
  const page = await desktop.start();
  await openRoom(page);
  await openContent(page);
  await choose(page, 'Add to Queue');
  await expect(titles(page)).toHaveText(['timeline.png']);
  await choose(page, 'Delete');
  await button(page, 'Confirm Action').click();
  await expect(page.getByText('Volcanoes of Italy')).toBeHidden();
  await save(page, 'Eruptions');
  await expect(titles(page)).toHaveText(['timeline.png']);
});
