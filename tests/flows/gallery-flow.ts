/*
 * Tests the widgets by themselves, on a gallery page that a small server delivers from a test
 * build, without a room. One test lets axe look at the page and at whatever its buttons open, on a
 * desktop and on a phone. The others use keys, the mouse and the window's size to check the
 * slider, the select boxes and the dialogs. The tests of one worker share the server, but each
 * loads the page anew.
 */
import { test as base, expect } from '@playwright/test';
import { serveClient } from '../../scripts/serve.mjs';
import { AXE, barriers } from './barriers.ts';
import { button } from './client.ts';

const test = base.extend<object, { gallery: string }>({
  gallery: [
    async ({}, use) => {
      // The gallery has to be built into this folder before the tests run.
      const client = await serveClient({ dist: process.env.DURU_TEST_DIST ?? 'dist-test' });
      // The tests run while `use` waits. The server closes after the last test of the worker.
      await use(`${client.url}/tests/gallery/index.html`);
      await client.close();
    },
    { scope: 'worker' },
  ],
});

/** The buttons that open something, and the buttons that close it. */
const OPENED: [name: string, close: string][] = [
  ['Ask', 'Cancel Option'],
  ['Ask on white', 'Close Dialog'],
  ['Dialog', 'Done'],
  ['Bare dialog', 'Away'],
  ['Notify', 'Close'],
  ['Overlay', 'Close Overlay'],
];

for (const [layout, width, height] of [
  ['desktop', 1280, 800],
  ['phone', 390, 844],
] as const) {
  test(`nothing in the widgets keeps anybody out: ${layout}`, async ({ page, gallery }) => {
    await page.setViewportSize({ width, height });
    // Without motion, nothing is measured while it fades in.
    await page.emulateMedia({ reducedMotion: 'reduce' });
    await page.goto(gallery);
    await expect(page.getByRole('img', { name: 'The icon of notices' })).toBeVisible();
    // Comes after `goto`, because loading a page would drop a script that was added before.
    await page.addScriptTag({ path: AXE });
    expect(await barriers(page)).toEqual([]);

    await page.getByRole('combobox', { name: 'Room' }).click();
    await expect(page.getByRole('listbox')).toBeVisible();
    expect(await barriers(page), 'an open select box').toEqual([]);
    // Closes the list, so that it doesn't cover the buttons that come next.
    await page.keyboard.press('Escape');

    if (layout === 'phone') await button(page, 'As on a phone').click();
    for (const [name, close] of OPENED) {
      await button(page, name).click();
      await expect(button(page, close)).toBeVisible();
      // Takes the pointer off the button, so that axe doesn't measure its colours under the mouse.
      await page.mouse.move(0, 0);
      expect(await barriers(page), name).toEqual([]);
      await button(page, close).click();
      await expect(button(page, close)).toBeHidden();
    }
  });
}

test('keys move a slider, and its owner hears of it', async ({ page, gallery }) => {
  await page.goto(gallery);
  const slider = page.getByRole('slider', { name: 'Level' });
  await slider.focus();
  for (const key of ['ArrowRight', 'ArrowRight', 'PageUp', 'ArrowLeft']) await slider.press(key);
  await expect(slider).toHaveValue('51');
  // The slider could move without telling anybody; this text shows that the value has reached its
  // owner.
  await expect(page.getByRole('status').filter({ hasText: '51' })).toBeVisible();
});

test('a list of choices ends above the window’s bottom', async ({ page, gallery }) => {
  await page.goto(gallery);
  const box = page.getByRole('combobox', { name: 'Room' });
  const distance = 200;
  await box.evaluate((element, wanted) => {
    // Puts the box's lower edge 200 pixels above the window's bottom. With the edge at 900 in a
    // window 720 high, the page scrolls by 380, and the edge comes to 520.
    document.body.scrollBy(0, element.getBoundingClientRect().bottom + wanted - window.innerHeight);
  }, distance);
  await box.click();
  const list = page.getByRole('listbox');
  const place = async () => {
    // While the list has no place yet, `below` is the whole height of the window, so the poll goes
    // on.
    const { y, height } = (await list.boundingBox()) ?? { y: 0, height: 0 };
    return { height, below: (page.viewportSize()?.height ?? 0) - y - height };
  };
  await expect.poll(async () => Math.round((await place()).below)).toBe(10);

  await page.setViewportSize({ width: 1280, height: 1200 });
  // The list stays open while the window grows, so it has to measure its space again without
  // another click.
  await expect.poll(async () => (await place()).height, 'as high as it wants to be').toBe(280);
});

test('a question waits for a press of its own, and keeps the keyboard', async ({ page, gallery }) => {
  await page.goto(gallery);
  const question = page.getByRole('dialog');
  await button(page, 'Ask on white').focus();
  await page.keyboard.down('Enter');
  // The dialog itself gets the focus and not one of its buttons, so a key that is still held down
  // presses none.
  await expect(question).toBeFocused();
  await page.keyboard.down('Enter'); // this is still the same press
  await page.keyboard.up('Enter');

  await page.mouse.click(5, 5);
  await expect(question, 'this one has to be answered').toBeVisible();
  // The fourth Tab comes back to the first button: the focus goes round within the question and
  // never reaches the page behind it.
  for (const name of ['Cancel Option', 'Confirm Option', 'Close Dialog', 'Cancel Option']) {
    await page.keyboard.press('Tab');
    await expect(button(page, name)).toBeFocused();
  }
  await page.keyboard.press('Enter');
  await expect(question).toBeHidden();
  await expect(button(page, 'Ask on white'), 'where the question came from').toBeFocused();
});

test('Escape closes what was opened last', async ({ page, gallery }) => {
  await page.goto(gallery);
  await button(page, 'Dialog').click();
  const list = page.getByRole('listbox');
  await page.getByRole('combobox', { name: 'Display' }).click();
  await expect(list).toBeVisible();
  // The list lies within the dialog. The first Escape may close the list alone, and the second one
  // closes the dialog.
  await page.keyboard.press('Escape');
  await expect(list).toBeHidden();
  await expect(page.getByRole('dialog')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toBeHidden();
});
