/*
 * Times key presses in the client's room search against the bare search function on the same data.
 * For each beginning of a query, the bare search runs first, because the names it finds tell what
 * the client must show before the press counts as done. So the two lists of times stay in step,
 * and subtracting them pair by pair gives what the client adds.
 */
import type { Browser, Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';
import { signIn } from '../../tests/flows/client.ts';
import { inMs, median, newPage, serveBaseline, startClient, type Result } from './stage.ts';

type Search = (rooms: object[], groups: object[], query: string) => { name: string }[];

const QUERIES = ['lab 12', 'hall 70', 'workshop', 'room 999', 'studio 3'];
const FRAME_MS = 1000 / 60;
/**
 * Must match the number of rooms that the client lists for a long result, because the shown names
 * are compared as a whole.
 */
const SHOWN = 20;

/** Prepares the baseline: the same search over the same rooms, on a page where nothing else happens. */
async function openBareSearch(page: Page, { state: { data } }: Backend) {
  await page.goto('/');
  await page.evaluate(
    ({ groups, rooms }) => {
      // Prepared once and outside the timed part, so `find` measures the search alone and the
      // rooms aren't sent again with each query.
      const list = rooms.map((room) => ({ ...room, isRoomCombination: room.type === 'room_combination' }));
      const { searchRooms: search } = window as unknown as { searchRooms: Search };
      const find = (query: string) => {
        const begin = performance.now();
        const found = search(list, groups, query);
        return { names: found.map(({ name }) => name), time: performance.now() - begin };
      };
      Object.assign(window, { find });
    },
    { groups: data.room_groups, rooms: data.rooms },
  );
  return (query: string) =>
    page.evaluate(
      (text) => (window as unknown as { find: (query: string) => { names: string[]; time: number } }).find(text),
      query,
    );
}

/** Presses a key. Returns the time until the screen shows the expected rooms. */
async function pressAndSee(page: Page, key: string, expected: string[]) {
  await page.evaluate((wanted) => {
    const shown = () =>
      [...document.querySelectorAll('[aria-label="Room Group Name"] + span')].map(({ textContent }) => textContent);
    const seen = new Promise((resolve) => {
      const look = (pressed: number) => {
        // The text matches before the frame is painted. The timeout runs after this frame's
        // rendering, so that work counts, too. If the key leaves the list as it was, the first
        // look already matches.
        if (shown().join('\n') !== wanted) requestAnimationFrame(() => look(pressed));
        else setTimeout(() => resolve(performance.now() - pressed));
      };
      // The timestamp of the event and `performance.now()` share a clock, so the time that the key
      // press waits for a busy page is included.
      const begin = ({ timeStamp }: Event) => requestAnimationFrame(() => look(timeStamp));
      addEventListener('keydown', begin, { capture: true, once: true });
    });
    // `evaluate` would wait for a promise that it returns. Stored on the window, it lets the
    // script go on and press the key, and the last call waits for it.
    Object.assign(window, { seen });
  }, expected.join('\n'));
  await page.keyboard.press(key === ' ' ? 'Space' : key);
  return page.evaluate(() => (window as unknown as { seen: Promise<number> }).seen);
}

/** Measures the search while a user types a room's name, in an organisation with 10,000 rooms. */
export async function measureSearch(browser: Browser): Promise<Result[]> {
  const [baseline, client] = [await serveBaseline(), await startClient({ groups: 1000, rooms: 10_000 })];
  const find = await openBareSearch(await newPage(browser, baseline.url), client.backend);
  const page = await newPage(browser, client.url);
  await signIn(page);
  const field = page.getByLabel('Room Filter');
  const bare: number[] = [];
  const whole: number[] = [];
  for (const query of QUERIES) {
    // Each query starts from an empty field, so that the field holds the same text as the bare
    // search gets. For "lab 12" at length 5, that is "lab 1", and the key is "1".
    await field.fill('');
    for (let length = 1; length <= query.length; length += 1) {
      const { names, time } = await find(query.slice(0, length));
      bare.push(time);
      whole.push(await pressAndSee(page, query[length - 1] ?? '', names.slice(0, SHOWN)));
    }
  }
  await baseline.close();
  await client.close();

  // This median of the differences can differ from the difference of the medians: bare 1, 2, 9 and
  // whole 11, 5, 12 give 3 here, but 11 − 2 = 9 there.
  const onTop = median(whole.map((time, index) => time - (bare[index] ?? 0)));
  return [
    {
      what: 'A key press in the search over 10,000 rooms shows its results',
      baseline: `${inMs(median(bare))}, the bare search`,
      duru: `${inMs(median(whole))}, ${inMs(onTop)} on top`,
      aim: 'at most one frame on top (17 ms)',
      reached: onTop <= FRAME_MS,
    },
  ];
}
