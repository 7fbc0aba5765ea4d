/*
 * Two browser tests change the size of the window while somebody is at work, and check that
 * nothing entered gets lost and nothing breaks. The first takes one page through the room search,
 * the link list and the timer, and turns it where a field is filled but not yet submitted. The
 * second first replaces the page's text nodes, so that the client has to redraw a page whose nodes
 * are no longer its own.
 */
import {
  button,
  ENLARGED,
  enterRoom,
  expect,
  isInSight,
  LAPTOP,
  openRoom,
  PHONE,
  shareButton,
  signIn,
  SMALL_WINDOW,
  test,
} from './client.ts';
import { openContent } from './content.ts';

const WIDE = { width: 1024, height: 768 };
const UPRIGHT = { width: 768, height: 1024 };

test('a tablet that is turned keeps what was entered: a search, links, a timer', async ({ page, box }) => {
  void box;
  await page.setViewportSize(WIDE);
  await signIn(page);
  const search = page.getByLabel('Room Filter');
  await search.fill('Lab');
  const room = page.getByRole('button', { name: 'Chemistry Lab' });
  await expect(room).toBeVisible();
  await page.setViewportSize(UPRIGHT);
  await expect(search).toHaveValue('Lab');
  await expect(room).toBeVisible();
  await page.setViewportSize(WIDE);
  await expect(search).toHaveValue('Lab');

  await openRoom(page);
  await openContent(page);
  const link = page.getByLabel('Media Link Input');
  await link.fill('https://films.example/one');
  await link.press('Enter');
  // The first link is entered and the second is only half typed, so the turn has to keep both a
  // finished entry and a draft.
  await link.fill('https://films.example/tw');
  await button(page, 'Create Playlist').click();
  await page.getByLabel('Playlist Name').fill('Geology');
  await page.setViewportSize(UPRIGHT);
  await expect(page.getByLabel('Playlist Name')).toHaveValue('Geology');
  await button(page, 'Cancel Action').click();
  await expect(button(page, 'Remove https://films.example/one')).toBeVisible();
  await expect(link).toHaveValue('https://films.example/tw');
  await button(page, 'Back').last().click();

  await button(page, 'Clocks and Timers').click();
  await button(page, 'Timer').click();
  await page.getByLabel('Timer Name').fill('Experiment');
  await page.getByLabel('alertMinutes').fill('25');
  await page.setViewportSize(WIDE);
  await expect(page.getByLabel('Timer Name')).toHaveValue('Experiment');
  await expect(page.getByLabel('alertMinutes')).toHaveValue('25');

  const lastField = page.getByRole('combobox', { name: 'Audio Alert' });
  for (const size of [LAPTOP, SMALL_WINDOW]) {
    await page.setViewportSize(size);
    // A ratio of 1 asks for the whole button inside the window, but says nothing about what lies
    // under it, so the last field is checked as well.
    await expect(button(page, 'Display Timer')).toBeInViewport({ ratio: 1 });
    await expect.poll(() => lastField.evaluate(isInSight), 'the button covers no field').toBe(true);
  }
  await button(page, 'Display Timer').click();
  for (const size of [SMALL_WINDOW, PHONE]) {
    await page.setViewportSize(size);
    for (const name of ['Display Timer', 'Stop', 'Stop Pause'])
      await expect(button(page, name)).toBeInViewport({ ratio: 1 });
  }
  await page.setViewportSize(ENLARGED);
  // Hovering scrolls a control into view and waits until it receives the pointer, so a control
  // that stays covered fails here.
  for (const control of [page.getByLabel('Timer Name'), button(page, 'Stop')]) await control.hover();
});

test('a page that the browser has translated goes on when its window gets another width', async ({ page, box }) => {
  const errors: string[] = [];
  page.on('pageerror', ({ message }) => errors.push(message));
  await enterRoom(page);
  await expect.poll(() => box.room.devices.size).toBe(1);
  await expect(shareButton(page)).toBeEnabled();
  // As browsers do it: each text makes way for elements with the translation.
  await page.evaluate(() => {
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    // The texts are collected before any is replaced, because a replaced node would leave the
    // walker outside the tree.
    const texts: Text[] = [];
    while (walker.nextNode()) if (walker.currentNode.nodeValue?.trim()) texts.push(walker.currentNode as Text);
    for (const text of texts) {
      const font = document.createElement('font');
      font.textContent = `~${text.data}`;
      text.replaceWith(font);
    }
  });
  await page.setViewportSize(PHONE);
  await expect(page.getByText('~Favourite')).toBeHidden();
  await page.setViewportSize(LAPTOP);
  // The exact text without the tilde shows that the client has drawn this element anew.
  await expect(page.getByText('Favourite', { exact: true })).toBeVisible();
  expect(errors).toEqual([]);
});
