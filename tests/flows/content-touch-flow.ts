/*
 * Builds a queue from a film, a picture and a PDF of two pages, then reorders, plays, seeks in and
 * saves it on a page of phone size. The steps share one page and one box, and each part starts
 * from the order or the state that the part before it has left. Fingers that move are sent through
 * a DevTools session, because a drag needs a separate start, move and end. Results are read from
 * the page, from the state and the log of the box, and at the end from the backend.
 */
import type { Locator } from '@playwright/test';
import { button, ENLARGED, enterRoom, expect, PHONE, test } from './client.ts';
import { addFiles, addLinks, openContent, pdf, picture, playedBy, titles } from './content.ts';

/** These tests run on a phone with a touch screen. */
test.use({ hasTouch: true, viewport: PHONE });

test('on a phone what is gathered plays, and a finger steers it', async ({ page, backend, box }) => {
  await enterRoom(page);
  await openContent(page);
  await addLinks(page, `${backend.url}/media/eruption.webm`);
  await button(page, 'Add Content Links').click();
  await addFiles(page, [await picture(4000, 1000), await pdf(2)]);
  await expect(titles(page)).toHaveText([
    'How Volcanoes Erupt',
    'timeline.png',
    'worksheet.pdf (1)',
    'worksheet.pdf (2)',
  ]);

  // A finger moves a tile after holding it for a moment, and a row by its handle.
  const session = await page.context().newCDPSession(page);
  const middleOf = async (item: Locator) => {
    const { x, y, width, height } = (await item.boundingBox())!;
    return { x: x + width / 2, y: y + height / 2 };
  };
  // The protocol wants an empty list of points for touchEnd, so the end is sent without a point.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', point?: { x: number; y: number }) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: point ? [point] : [] });
  // `hold` is the time in milliseconds that the finger rests before it moves. With 0, a tile isn't
  // picked up and the list scrolls instead, while a row follows its handle at once.
  const drag = async (item: Locator, place: Locator, hold = 0) => {
    const [from, to] = [await middleOf(item), await middleOf(place)];
    await touch('touchStart', from);
    await page.waitForTimeout(hold);
    // The finger goes 8 pixels past the middle of the target, in the direction of the move. From x
    // 100 to x 300 it ends at 308; where both middles are level, the sign is 0 and nothing is
    // added.
    const [x, y] = [to.x + 8 * Math.sign(to.x - from.x), to.y + 8 * Math.sign(to.y - from.y)];
    for (let step = 1; step <= 20; step++) {
      const part = step / 20;
      await touch('touchMove', { x: from.x + (x - from.x) * part, y: from.y + (y - from.y) * part });
    }
    await page.waitForTimeout(200); // the list makes room only once a frame
    await touch('touchEnd');
  };
  // The drag measures places within the viewport and doesn't scroll by itself, so the tile has to
  // be in view first.
  await titles(page).nth(2).scrollIntoViewIfNeeded();
  // If this moved the tile as well, the next drag would swap the same two back, and the order
  // expected below would not appear.
  await drag(titles(page).nth(2), titles(page).nth(1)); // this only scrolls
  await drag(titles(page).nth(1), titles(page).nth(2), 500);
  await expect(titles(page)).toHaveText([
    'How Volcanoes Erupt',
    'worksheet.pdf (1)',
    'timeline.png',
    'worksheet.pdf (2)',
  ]);
  await button(page, 'List View').tap();
  const handles = page.locator('[data-sortable-handle]');
  await drag(handles.last(), handles.nth(1));
  await expect(titles(page).nth(1)).toHaveText('worksheet.pdf (2)');

  await button(page, 'Play Queue From Start').tap();
  await expect(page.getByLabel('Now Playing')).toHaveText('Playing 1 / 4');
  await expect.poll(() => playedBy(box)?.remaining).toBe(0);
  // Looks the display up anew at each call. Without a display it gives an empty object, so that a
  // poll tries again instead of failing.
  const data = () => box.room.displays[0]?.data ?? {};
  await expect.poll(() => data().playing).toBe(true);
  await button(page, 'Pause').tap();
  await expect(button(page, 'Play')).toBeEnabled();

  // A tablet that is turned on its side shows the queue that plays.
  await page.setViewportSize({ width: 1024, height: 768 });
  const playing = page.getByRole('listitem').getByLabel('preview');
  await expect(playing).toHaveCount(4);
  const order = () => playing.evaluateAll((items) => items.map((item) => (item as HTMLElement).title));
  const before = await order();
  await drag(playing.last(), playing.nth(1)); // this only scrolls
  await drag(playing.last(), playing.nth(1), 500);
  // The last of four goes to the second place, and the two between move back by one. If the drag
  // without a hold had counted too, the order would be 0, 2, 3, 1.
  await expect.poll(order).toEqual([before[0], before[3], before[1], before[2]]);
  await page.setViewportSize(ENLARGED);
  for (const name of ['Stop', 'Privacy Mode', 'Subtitles']) await button(page, name).hover();
  await page.setViewportSize(PHONE);

  const seeks = () => box.log.filter(({ name }) => name === 'video_seek').map((request) => request.data.position);
  const slider = page.getByLabel('VideoSlider');
  const bar = (await slider.boundingBox())!;
  // Turns a share of the width into a point on the bar. The bar is measured once, after the return
  // to the phone's size, so the layout must not change before the last touch.
  const at = (part: number) => ({ x: bar.x + bar.width * part, y: bar.y + bar.height / 2 });
  await page.touchscreen.tap(at(0.75).x, at(0.75).y);
  await expect.poll(() => data().position).toBe(9);
  await touch('touchStart', at(0.75));
  for (const part of [0.6, 0.5, 0.4, 0.25]) await touch('touchMove', at(part));
  await touch('touchEnd');
  await expect.poll(() => data().position).toBe(3);
  // The film lasts 12 seconds by these numbers: 0.75 gives 9 and 0.25 gives 3. The points on the
  // way, such as 0.5, must send no request; the seek follows when the finger lifts.
  expect(seeks()).toEqual([9, 3]);

  await page.getByRole('slider', { name: 'Volume' }).fill('30');
  await expect.poll(() => data().volume).toBe(0.3);
  await page.getByTitle('Queue', { exact: true }).tap();
  await button(page, 'Playlists').tap();
  await page.getByLabel('Playlist Item').tap();
  await expect(titles(page)).toHaveText(['How Volcanoes Erupt', 'File not found.']);
  await button(page, 'Remove').first().tap();
  await button(page, 'Save Playlist Changes').tap();
  await button(page, 'Save Playlist').tap();
  // The button goes away once the save is done. The backend is read just once afterwards, without
  // a poll, so this wait has to come first.
  await expect(button(page, 'Save Playlist Changes')).toHaveCount(0);
  expect(backend.state.data.video_playlists[0]?.video_playlist_items).toMatchObject([{ video_type: 'local' }]);
  await button(page, 'Stop').tap();
  await expect(page.getByLabel('Now Playing')).toHaveCount(0);
});
