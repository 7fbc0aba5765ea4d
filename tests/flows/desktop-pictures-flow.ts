import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { enterRoom, expect, shareButton, test } from './desktop.ts';

const JPEG = Buffer.from([0xff, 0xd8, 0xff]);

test('screenshots lie among the user’s pictures', async ({ box, desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => box.room.displays[0]?.data.ready).toBe(true);
  await page.getByRole('button', { name: 'Home' }).click();
  await page.getByRole('button', { name: 'Screenshot' }).click();
  await expect(page.getByText('Screenshot saved!')).toBeVisible();
  const folder = join(desktop.folder, 'Pictures', 'Duru');
  const [name = ''] = await readdir(folder);
  expect(name).toMatch(/^chemistry_lab_\d{14}\.jpg$/);
  expect((await readFile(join(folder, name))).subarray(0, 3)).toEqual(JPEG);
});
