import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import type { DesktopApi } from '../../shells/desktop/api.ts';
import { enterRoom, expect, openRoom, press, shareButton, test } from './devices.ts';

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
  const windows = async () => (await desktop.command('wmctrl', '-l')).split('\n').length;
  const before = await windows();
  const dialogs = async () => (await windows()) - before;
  const save = async () => {
    // On a slow machine, the menu closes again while the whiteboard is still opening.
    await expect(async () => {
      await press(page.getByRole('button', { name: 'Whiteboard Options' }));
      await page.getByRole('button', { name: 'Save to Device' }).click({ timeout: 5000 });
    }).toPass();
    await expect.poll(dialogs).toBe(1);
  };
  await save();
  await desktop.command('xdotool', 'key', 'Escape');
  await expect.poll(dialogs).toBe(0);
  await save();
  await desktop.command('xdotool', 'key', 'alt+s');
  await expect(page.getByText('Saved to device successfully.')).toBeVisible();
  const [board = ''] = (await readdir(join(desktop.folder, 'Pictures'))).filter((file) => file.endsWith('.jpg'));
  expect((await readFile(join(desktop.folder, 'Pictures', board))).subarray(0, 3)).toEqual(JPEG);
});

test('on Windows, screenshots lie where the user has moved the folder for pictures', async ({ desktop }) => {
  const folder = join(desktop.folder, 'OneDrive', 'Bilder für Zürich');
  await desktop.script('powershell', [{ args: 'My Pictures', steps: [{ print: `${folder}\r` }, { exit: 0 }] }]);
  const page = await desktop.start({ system: 'windows' });
  await page.evaluate(async () => {
    const { files } = (globalThis as unknown as { duruHost: DesktopApi }).duruHost;
    await fetch(await files.savePicture('a.jpg'), { method: 'PUT', body: 'a picture' });
  });
  expect(await readdir(join(folder, 'Duru'))).toEqual(['a.jpg']);
});

for (const application of ['desktop application', 'packaged application'] as const) {
  test(`drawings outlast the end of the ${application}`, async ({ backend, chromebook, desktop }) => {
    const isPackaged = application === 'packaged application';
    // For users who get alerts, the window's X only hides the window.
    await backend.change('organisations', '1', { enable_device_alerts: false });
    const start = () => (isPackaged ? chromebook.start('chromebook') : desktop.start());
    const openBoard = async (page: Page) => {
      await page.getByRole('button', { name: 'Whiteboard', exact: true }).click();
      await page.locator('canvas').nth(1).waitFor();
    };
    const isDrawnOn = (page: Page) =>
      page
        .locator('canvas')
        .first()
        .evaluate((canvas: HTMLCanvasElement) => {
          const { data = [] } = canvas.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height) ?? {};
          return data.some((value) => value < 100);
        });
    const first = await start();
    await enterRoom(first);
    await openBoard(first);
    expect(await isDrawnOn(first)).toBe(false);
    if (isPackaged) {
      await first.mouse.move(200, 200);
      await first.mouse.down();
      await first.mouse.move(400, 300, { steps: 5 });
      await first.mouse.up();
    } else {
      // The application ends while its user still writes.
      await first.getByRole('button', { name: 'Whiteboard Insert Text' }).click();
      await first.mouse.click(300, 300);
      await first.keyboard.type('Lava');
    }
    await expect.poll(() => isDrawnOn(first)).toBe(true);
    if (isPackaged) {
      await first.getByRole('button', { name: 'Back', exact: true }).last().click();
      const isClosed = first.waitForEvent('close');
      await first.getByRole('button', { name: 'Close Window' }).click();
      await isClosed;
    }
    await desktop.close();

    const page = await start();
    await openRoom(page);
    await openBoard(page);
    await expect.poll(() => isDrawnOn(page)).toBe(true);
  });
}
