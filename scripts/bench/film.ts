/*
 * Compares what a short film and one of about 1 GB cost the client's page while a box fetches
 * them. Both films take the same path: a fresh page enters the room and plays the film, and the
 * box's address for it is read over and over. Meanwhile, the memory of the browser's page
 * processes is sampled from outside, and the page itself notes its long tasks. The short film is
 * the baseline for memory, so that only the growth with the film's size counts. The pause is held
 * against a fixed limit.
 */
import { execFileSync } from 'node:child_process';
import { statSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { Browser, CDPSession, Page } from '@playwright/test';
import { startBox, type Box } from '../../peers/box/index.ts';
import { localVideos, playersOf } from '../../peers/box/subjects/content/index.ts';
import { button, enterRoom, ROOM } from '../../tests/flows/client.ts';
import { addFiles, openContent } from '../../tests/flows/content.ts';
import { inMs, median, newPage, startClient, type Result } from './stage.ts';

const HOST = '127.0.0.97';
const MEGABYTE = 1024 * 1024;
const SIZE_BYTES = 1024 * MEGABYTE;
const MOST_MEMORY_MB = 10;
const LONGEST_MS = 50;
const SAMPLE_EVERY_MS = 100;
const LEAST_TIME_MS = 5000;

const SHORT_FILM = fileURLToPath(new URL('../../peers/backend/subjects/media/eruption.webm', import.meta.url));

/** Writes a long film that repeats the short one. With padding instead, players would read the whole file at once. */
function repeatFilm(path: string) {
  // The short film's size is rounded up into the target: with 150,000 bytes, 1,073,741,824 /
  // 150,000 gives 7159. As ffmpeg counts the repeats after the first pass, the film then runs 7160
  // times. The streams are copied, not encoded again.
  const times = Math.ceil(SIZE_BYTES / statSync(SHORT_FILM).size);
  execFileSync('ffmpeg', ['-v', 'error', '-stream_loop', String(times), '-i', SHORT_FILM, '-c', 'copy', path]);
}

/** Returns the memory that the browser's pages and their workers take, in MB. */
async function memory(session: CDPSession) {
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  const pages = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => id);
  // `rss=` prints the sizes without a heading, one for each process and in kB, so 204800 becomes
  // 200 MB. The sum covers all page processes of the browser, not just those of one page.
  const sizes = execFileSync('ps', ['-o', 'rss=', '-p', pages.join()], { encoding: 'utf8' }).trim().split(/\s+/);
  return sizes.reduce((sum, size) => sum + Number(size) / 1024, 0);
}

/** Chooses the film and plays it. The box fetches all of it, and repeats this until `LEAST_TIME_MS` have passed. */
async function play(page: Page, box: Box, path: string) {
  await addFiles(page, path);
  await button(page, 'Play Queue From Start').click();
  const ready = () => box.room.displays.find(({ data }) => data.ready)?.id;
  while (!ready()) await wait(SAMPLE_EVERY_MS);
  const display = ready() ?? '';
  const address = `${box.url}/content/${display}/${playersOf(box.room).get(display)?.current.id}`;
  const begin = performance.now();
  // Runs at least once, and a fetch that has begun is always read to its end. A short film is thus
  // fetched many times, while a long one may pass the limit with its first fetch. The bytes are
  // dropped as they come, so that this process doesn't hold the film.
  do {
    const { body } = await fetch(address);
    await body?.pipeTo(new WritableStream());
  } while (performance.now() - begin < LEAST_TIME_MS);
}

/** Returns what `act` costs the page: the median of its memory, and the longest time for which it was blocked. */
async function cost(browser: Browser, page: Page, act: () => Promise<void>) {
  // Information about processes belongs to the whole browser, so a session for a single page
  // wouldn't do.
  const session = await browser.newBrowserCDPSession();
  await page.evaluate(() => {
    const pauses: number[] = [];
    const keep = (list: PerformanceObserverEntryList) => pauses.push(...list.getEntries().map((one) => one.duration));
    // Browsers report only tasks above 50 ms here. A smooth page leaves the list empty, which is
    // why the maximum below starts from 0.
    new PerformanceObserver(keep).observe({ type: 'longtask' });
    Object.assign(window, { pauses });
  });
  const sizes: number[] = [];
  let isDone = false;
  // Samples beside `act` until `isDone` is set. The last sample may still be under way then, so
  // `sampling` is awaited before the median is taken.
  const sampling = (async () => {
    for (; !isDone; await wait(SAMPLE_EVERY_MS)) sizes.push(await memory(session));
  })();
  await act();
  isDone = true;
  await sampling;
  const pauses = await page.evaluate(() => (window as unknown as { pauses: number[] }).pauses);
  return { longest: Math.max(0, ...pauses), memory: median(sizes) };
}

/** Measures the page while a box plays a film of 1 GB, which it fetches from the user's disk through the page. */
export async function measureFilm(browser: Browser): Promise<Result[]> {
  const folder = await mkdtemp(join(tmpdir(), 'film-'));
  const film = join(folder, 'eruption.webm');
  repeatFilm(film);
  const [client, box] = [await startClient(), await startBox({ host: HOST })];
  // Points the room at the box's address, so that the client connects to this box when it enters
  // the room.
  const room = client.backend.state.data.rooms.find(({ id }) => id === ROOM.id);
  if (room) Object.assign(room, { ip_address: HOST, wildcard_hostname: HOST });

  const measure = async (path: string) => {
    localVideos(box.room).way = 'websockets';
    const page = await newPage(browser, client.url);
    await enterRoom(page);
    await openContent(page);
    const result = await cost(browser, page, () => play(page, box, path));
    // The page must be gone before the next film is measured, because `memory` would count its
    // process, too.
    await page.context().close();
    box.reset();
    return result;
  };
  const short = await measure(SHORT_FILM);
  const long = await measure(film);
  await Promise.all([client.close(), box.close(), rm(folder, { recursive: true })]);

  return [
    {
      what: 'A film of 1 GB is chosen and played: the memory of the page',
      baseline: `${short.memory.toFixed(0)} MB, with a film of 150 kB`,
      duru: `${long.memory.toFixed(0)} MB`,
      aim: `at most ${MOST_MEMORY_MB} MB more`,
      reached: long.memory - short.memory <= MOST_MEMORY_MB,
    },
    {
      what: 'A film of 1 GB is chosen and played: the longest pause',
      baseline: `${inMs(short.longest)}, with a film of 150 kB`,
      duru: inMs(long.longest),
      aim: `at most ${LONGEST_MS} ms`,
      reached: long.longest <= LONGEST_MS,
    },
  ];
}
