import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer, type AddressInfo } from 'node:net';
import type { Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';
import type { Box } from '../../peers/box/index.ts';
import { localVideos, playersOf } from '../../peers/box/subjects/content/index.ts';
import {
  anotherPage,
  BEN,
  button,
  doubleClick,
  enterRoom,
  expect,
  openRoom,
  ROOM,
  shareButton,
  signIn,
  test,
} from './client.ts';
import { addFiles, addLinks, drag, film, openContent, picture, titles } from './content.ts';

/** The browser must accept the certificates that boxes make themselves. */
test.use({ ignoreHTTPSErrors: true });

const playerOf = ({ room }: Box) => [...playersOf(room).values()].at(-1);

const dataOf = ({ room }: Box) => room.displays.find(({ type }) => type === 'video')?.data ?? {};

async function playFilm(page: Page) {
  await openContent(page);
  await addFiles(page, [await film()]);
  await button(page, 'Play Queue From Start').click();
}

/** Browsers send films to the box's host name, and no server knows the names of these boxes. */
function letBrowserFindBox({ state }: Backend) {
  const room = state.data.rooms.find(({ id }) => id === ROOM.id);
  if (room) room.wildcard_hostname = room.ip_address;
}

const sha256 = (data: Uint8Array) => createHash('sha256').update(data).digest('hex');

test('a box fetches a film from the disk through the tunnel, byte for byte and in parts', async ({
  page,
  backend,
  box,
}) => {
  localVideos(box.room).way = 'websockets';
  letBrowserFindBox(backend);
  await enterRoom(page);
  await playFilm(page);
  await expect.poll(() => dataOf(box).ready).toBe(true);
  expect(Math.round(Number(dataOf(box).duration))).toBe(12);

  const { buffer: bytes } = await film();
  const address = `${box.url}/content/${box.room.displays[0]?.id}/${playerOf(box)?.current.id}`;
  const fetchPart = async (range?: string) => {
    const response = await fetch(address, { headers: range ? { Range: range } : {} });
    return { status: response.status, hash: sha256(new Uint8Array(await response.arrayBuffer())) };
  };
  expect(await fetchPart()).toEqual({ status: 200, hash: sha256(bytes) });
  expect(await fetchPart('bytes=1000-')).toEqual({ status: 206, hash: sha256(bytes.subarray(1000)) });
  expect(await fetchPart('bytes=1000-70999')).toEqual({ status: 206, hash: sha256(bytes.subarray(1000, 71_000)) });
  expect((await fetchPart(`bytes=${bytes.length}-`)).status).toBe(416);
});

test('a film from the disk plays over WebRTC: the box pauses it, moves it and hears its end', async ({ page, box }) => {
  await enterRoom(page);
  await playFilm(page);
  await expect.poll(() => dataOf(box).ready).toBe(true);
  expect(dataOf(box)).toMatchObject({ duration: 12, playing: true });
  const receiver = box.room.receivers.get(box.room.displays[0]?.id ?? '');
  const frames = () => receiver?.frames ?? 0;
  const before = frames();
  await expect.poll(frames).toBeGreaterThan(before + 10);
  expect(receiver?.hasAudio).toBe(true);

  await button(page, 'Pause').click();
  await expect(button(page, 'Play')).toBeVisible();
  // When the film pauses, the client tells the box the position in whole seconds.
  await expect.poll(() => Number.isInteger(dataOf(box).position)).toBe(true);
  await button(page, 'Play').click();
  const slider = page.getByLabel('VideoSlider');
  await slider.press('End');
  await expect.poll(() => dataOf(box).playing).toBe(false);
  await expect(slider).toHaveValue('12');
});

test('a film in 4K is sent in Full HD, which cheap laptops can do', async ({ page, box }) => {
  await enterRoom(page);
  await openContent(page);
  const buffer = await readFile(new URL('teal-4k.webm', import.meta.url));
  await addFiles(page, [{ name: 'teal-4k.webm', mimeType: 'video/webm', buffer }]);
  await button(page, 'Play Queue From Start').click();
  await expect.poll(() => [...box.room.receivers.values()][0]?.lastFrame?.height).toBe(1080);
});

test('whose network keeps films from the display hears what to do', async ({ page, backend, box }) => {
  letBrowserFindBox(backend);
  // As behind a firewall, nothing answers at this port.
  const silent = createServer().listen(0, new URL(box.url).hostname);
  await once(silent, 'listening');
  const { port } = silent.address() as AddressInfo;
  Object.assign(localVideos(box.room), { way: 'websockets', wrongPort: port });
  await enterRoom(page);
  await playFilm(page);
  await expect(page.getByText(`Your network may block port ${port}.`)).toBeVisible();
  silent.close();
});

test('where a browser can’t capture a film, its picture also moves while nobody sees the page', async ({
  page,
  box,
}) => {
  await page.addInitScript(() => Reflect.deleteProperty(HTMLMediaElement.prototype, 'captureStream'));
  await enterRoom(page);
  await playFilm(page);
  const frames = () => box.room.receivers.get(box.room.displays[0]?.id ?? '')?.frames ?? 0;
  await expect.poll(frames).toBeGreaterThan(0);
  // Browsers give no animation frames to a tab behind another one.
  await page.evaluate(() => Object.assign(window, { requestAnimationFrame: () => 0 }));
  const before = frames();
  await expect.poll(frames).toBeGreaterThan(before + 30);
});

test('a film from the disk ends an own share on another display, which is free then', async ({ page, addBox }) => {
  const box = await addBox('2');
  await signIn(page);
  await openRoom(page, 'Lecture Theatre');
  const chooseDisplay = async (name: string) => {
    await button(page, name).click();
    await button(page, 'Confirm Selected Display').click();
    // The panel is on the page until it has slid out.
    await expect(button(page, 'Confirm Selected Display')).toHaveCount(0);
  };
  await shareButton(page).click();
  await chooseDisplay('Front');
  await expect(page.getByText('You are sharing on:')).toBeVisible();
  await playFilm(page);
  await chooseDisplay('Gallery');
  await expect.poll(() => dataOf(box).playing).toBe(true);
  // If the client didn't end the share, the box would keep its last picture for half a minute.
  const shown = () => box.room.displays.map(({ screens, type }) => [type, screens]);
  await expect.poll(shown, { timeout: 10_000 }).toEqual([['video', [2]]]);
});

test('one film plays on two displays, and a film that can’t be played is left out on its own', async ({
  page,
  addBox,
}) => {
  const box = await addBox('2');
  await signIn(page);
  await openRoom(page, 'Lecture Theatre');
  await openContent(page);
  const broken = async (name: string) => ({ ...(await film(name)), buffer: (await film()).buffer.subarray(0, 4200) });
  const files = [await film(), await broken('broken.webm'), await picture(300, 200), await broken('worse.webm')];
  await addFiles(page, files);
  await expect(titles(page)).toHaveCount(4);

  const on = (screen: number) => box.room.displays.find(({ screens }) => screens.includes(screen));
  for (const [index, name] of ['Front', 'Gallery'].entries()) {
    await button(page, 'Play Queue From Start').click();
    await button(page, name).click();
    await button(page, 'Confirm Selected Display').click();
    await expect.poll(() => on(index + 1)?.data.playing).toBe(true);
    if (index === 0) await page.getByTitle('Queue', { exact: true }).click();
  }
  // Each display plays its film to the end, and goes on with the next item that can be played.
  await expect(page.getByText('Sorry, "broken.webm" can’t be played.').first()).toBeVisible();
  for (const screen of [1, 2]) await expect.poll(() => on(screen)?.data.title).toBe('timeline.png');

  await button(page, 'Next').click();
  await expect.poll(() => on(2)).toBeUndefined();
  expect(on(1)?.data.title).toBe('timeline.png');
});

test('a sound from the disk plays, too', async ({ page, box }) => {
  await enterRoom(page);
  await openContent(page);
  const [rate, seconds] = [8000, 60];
  const wave = Buffer.alloc(44 + rate * seconds, 128);
  wave.write('RIFF');
  wave.writeUInt32LE(wave.length - 8, 4);
  wave.write('WAVEfmt ', 8);
  wave.writeUInt32LE(16, 16);
  // These fields describe one channel of uncompressed bytes.
  for (const [place, value] of [
    [20, 1],
    [22, 1],
    [32, 1],
    [34, 8],
  ] as const)
    wave.writeUInt16LE(value, place);
  for (const place of [24, 28]) wave.writeUInt32LE(rate, place);
  wave.write('data', 36);
  wave.writeUInt32LE(rate * seconds, 40);
  await addFiles(page, [{ name: 'rumble.wav', mimeType: 'audio/wav', buffer: wave }]);
  await button(page, 'Play Queue From Start').click();
  await expect.poll(() => dataOf(box)).toMatchObject({ duration: seconds, playing: true, title: 'rumble.wav' });
});

test('teachers steer what plays, and everybody sees what the box says', async ({
  page,
  backend,
  baseURL,
  box,
  browser,
}) => {
  const student = await anotherPage(browser, baseURL);
  await enterRoom(student, BEN);
  const colleague = await anotherPage(browser, baseURL);
  await enterRoom(colleague);
  await enterRoom(page);
  await openContent(page);
  await addLinks(page, ...['one', 'two', 'three'].map((name) => `${backend.url}/media/eruption.webm?${name}`));
  await button(page, 'Play Queue From Start').click();
  await expect(page.getByLabel('Now Playing')).toHaveText('Playing 1 / 3');
  await expect(button(page, 'Previous')).toBeDisabled();
  await button(page, 'Pause').click(); // the film could end before the others have looked

  // A student who has started nothing gets no player, but another teacher does.
  await button(colleague, 'Zuve Radirir').first().click();
  await button(colleague, 'Next').click();
  await expect(page.getByLabel('Now Playing')).toHaveText('Playing 2 / 3');
  await expect(student.getByLabel('Now Playing')).toHaveCount(0);

  await button(page, 'Pause').click();
  await expect(button(colleague, 'Play')).toBeEnabled();
  const seeks = () => box.log.filter(({ name }) => name === 'video_seek').length;
  await page.getByLabel('VideoSlider').press('End');
  await expect.poll(() => dataOf(box).position).toBe(12);
  expect(seeks()).toBe(1);

  /** In a browser, no button leads to the small player. */
  const openSmallPlayer = () => {
    const display = box.room.displays[0]?.id ?? '';
    const address = page.url().replace(/direct-video.*/, `play-content-toolbar/${display}`);
    return page.evaluate((to) => {
      history.pushState(null, '', to);
      dispatchEvent(new PopStateEvent('popstate'));
    }, address);
  };
  await openSmallPlayer();
  await button(page, 'Previous').click();
  await expect(colleague.getByLabel('Now Playing')).toHaveText('Playing 1 / 3');
  await button(page, 'Stop').click();
  await expect.poll(() => box.room.displays).toEqual([]);

  await button(page, 'Play Queue From Start').click();
  await expect(colleague.getByLabel('Now Playing')).toBeVisible();

  await button(page, 'Pause').click(); // the next film would have another address
  await openSmallPlayer();
  await button(colleague, 'Stop').click();
  await expect.poll(() => box.room.displays).toEqual([]);
  await button(page, 'Stop').click();
  await expect(button(page, 'Play Queue From Start')).toBeVisible();
});

test('the bar runs with the film between two reports of the box, and stays where the user puts it', async ({
  page,
  backend,
  box,
}) => {
  await enterRoom(page);
  await openContent(page);
  await addLinks(page, `${backend.url}/media/eruption.webm`);
  await button(page, 'Play Queue From Start').click();
  const slider = page.getByLabel('VideoSlider');
  const shown = async () => Number(await slider.inputValue());
  /** Compares with the position before and after, because the film goes on while the test reads the bar. */
  const isWithinASecond = async () => {
    const before = Number(dataOf(box).position);
    const seconds = await shown();
    return seconds >= before - 1 && seconds <= Number(dataOf(box).position) + 1;
  };
  await expect.poll(() => dataOf(box).playing).toBe(true);
  const seeks = () => box.log.filter(({ name }) => name === 'video_seek').map(({ data }) => data.position);

  // The box sends no position meanwhile, so the client has to count by itself.
  await expect.poll(shown, { timeout: 12_000 }).toBeGreaterThanOrEqual(9);
  await expect.poll(isWithinASecond, { timeout: 2000 }).toBe(true);

  box.faults = { video_seek: { delay: 1000 } };
  const bar = await slider.boundingBox();
  if (!bar) throw new Error('there is no bar');
  const middle = bar.y + bar.height / 2;
  await page.mouse.move(bar.x + bar.width * 0.5, middle);
  await page.mouse.down();
  for (const place of [0.4, 0.3, 0.2]) await page.mouse.move(bar.x + bar.width * place, middle);
  await page.mouse.up();
  const wanted = await shown();
  expect(wanted).toBeLessThan(4);
  await expect.poll(seeks).toEqual([wanted]);
  expect(await shown()).toBe(wanted);
  await expect.poll(isWithinASecond).toBe(true);

  await slider.press('ArrowRight');
  await expect.poll(seeks).toHaveLength(2);
  await button(page, 'Subtitles').click();
  await expect.poll(() => dataOf(box).subtitles).toBe(true);
});

test('a film that ends while its bar is held doesn’t stop the bar of the next one', async ({ page, box }) => {
  await enterRoom(page);
  await openContent(page);
  await addFiles(page, [await film(), await picture(300, 200)]);
  await expect(titles(page)).toHaveCount(2);
  await button(page, 'Play Queue From Start').click();
  await expect.poll(() => dataOf(box).playing).toBe(true);
  const slider = page.getByLabel('VideoSlider');
  const bar = await slider.boundingBox();
  if (!bar) throw new Error('there is no bar');
  await page.mouse.move(bar.x + bar.width * 0.5, bar.y + bar.height / 2);
  await page.mouse.down();
  await page.mouse.move(bar.x + bar.width * 0.9, bar.y + bar.height / 2);
  await expect(slider).toHaveValue('11');
  playerOf(box)?.turnTo(1);
  await expect(slider).toBeHidden();
  await page.mouse.up();
  await button(page, 'Previous').click();
  await expect.poll(() => dataOf(box).playing).toBe(true);
  await expect(slider).toHaveValue(/^\d$/);
});

test('the playing queue is reordered and shortened, and a refusal of the box is said', async ({
  page,
  backend,
  box,
}) => {
  await enterRoom(page);
  await openContent(page);
  await addLinks(page, ...['one', 'two', 'three'].map((name) => `${backend.url}/media/eruption.webm?${name}`));
  await button(page, 'Play Queue From Start').click();
  const order = () => playerOf(box)?.queue.entries.map(({ url }) => url.split('?')[1]);
  await button(page, 'Pause').click();
  // Look only at the queue that plays. The queue that the user has gathered is behind the player.
  const playing = page.getByRole('listitem').filter({ has: page.getByLabel('preview') });
  const removals = playing.getByRole('button', { name: 'Remove' });
  await expect(removals).toHaveCount(2);
  await drag(page, playing.last(), playing.nth(1));
  await expect.poll(order).toEqual(['one', 'three', 'two']);
  // The second click of a double click hits the next item, which has moved there.
  await doubleClick(page, removals.first(), playing.and(page.locator(':nth-child(2):last-child')));
  await expect.poll(order).toEqual(['one', 'two']);
  await expect(removals).toHaveCount(1);

  box.faults = { video_remove: { refuse: 'parameters' } };
  await removals.click();
  await expect(page.getByText('Sorry, something went wrong.')).toBeVisible();
  await expect(removals).toHaveCount(1);
});

test('what the box refuses to move is shown where it is', async ({ page, box }) => {
  await enterRoom(page);
  await openContent(page);
  await addFiles(page, [await film('first.webm'), await film('second.webm')]);
  await button(page, 'Play Queue From Start').click();
  await button(page, 'Pause').click();
  await expect(button(page, 'Play')).toBeVisible();
  const slider = page.getByLabel('VideoSlider');
  const position = await slider.inputValue();

  box.faults = { video_move: { refuse: 'parameters' }, video_seek: { refuse: 'parameters' } };
  await slider.press('End');
  await expect(slider).toHaveValue(position);
  const items = page.getByLabel('preview');
  await drag(page, items.last(), items.first());
  await expect(page.getByText('Sorry, something went wrong.')).toBeVisible();
  await expect(items.first()).toHaveAttribute('title', 'first.webm');
});
