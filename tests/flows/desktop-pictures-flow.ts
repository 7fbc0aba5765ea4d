/*
 * Drives the desktop client through saving pictures, then looks on the disk for the files. The
 * first test takes a screenshot in a room and afterwards saves a whiteboard through the system's
 * dialog, which it cancels once and confirms once. The second plays PowerShell's answer and saves
 * through the host API of the page itself.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { DesktopApi } from '../../shells/desktop/api.ts';
import { enterRoom, expect, shareButton, test } from './devices.ts';

/**
 * The bytes that open a JPEG file. Only these are compared, so the picture's content stays
 * unchecked.
 */
const JPEG = Buffer.from([0xff, 0xd8, 0xff]);

test('screenshots lie among the user’s pictures, and drawings where the user wants them', async ({ box, desktop }) => {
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

  await page.getByRole('button', { name: 'Whiteboard', exact: true }).click();
  // `wmctrl -l` prints a line per window. A trailing line break would raise both counts alike, so
  // the difference in `dialogs` stays right.
  const windows = async () => (await desktop.command('wmctrl', '-l')).split('\n').length;
  const before = await windows();
  const dialogs = async () => (await windows()) - before;
  const save = async () => {
    // On a slow machine, the menu closes again while the whiteboard is still opening.
    await expect(async () => {
      await page.getByRole('button', { name: 'Whiteboard Options' }).click();
      await page.getByRole('button', { name: 'Save to Device' }).click({ timeout: 5000 });
    }).toPass();
    await expect.poll(dialogs).toBe(1);
  };
  await save();
  await desktop.command('xdotool', 'key', 'Escape');
  await expect.poll(dialogs).toBe(0);
  // Saving again after Escape shows that a cancelled dialog doesn't block the next one.
  await save();
  await desktop.command('xdotool', 'key', 'alt+s');
  await expect(page.getByText('Saved to device successfully.')).toBeVisible();
  // The folder also holds `Duru` from the screenshot, so the filter picks out the drawing.
  const [board = ''] = (await readdir(join(desktop.folder, 'Pictures'))).filter((file) => file.endsWith('.jpg'));
  expect((await readFile(join(desktop.folder, 'Pictures', board))).subarray(0, 3)).toEqual(JPEG);
});

test('on Windows, screenshots lie where the user has moved the folder for pictures', async ({ desktop }) => {
  const folder = join(desktop.folder, 'OneDrive', 'Bilder für Zürich');
  // The path ends with a carriage return, as Windows ends its lines. The client must drop it to
  // reach `folder`.
  await desktop.script('powershell', [{ args: 'My Pictures', steps: [{ print: `${folder}\r` }, { exit: 0 }] }]);
  const page = await desktop.start({ system: 'windows' });
  await page.evaluate(async () => {
    const { files } = (globalThis as unknown as { duruHost: DesktopApi }).duruHost;
    await fetch(await files.savePicture('a.jpg'), { method: 'PUT', body: 'a picture' });
  });
  expect(await readdir(join(folder, 'Duru'))).toEqual(['a.jpg']);
});
