/*
 * Times the client with a long list of rooms: how soon the list appears with and without its copy
 * on the device, how soon a search reacts, and how long it takes to store a change of the session.
 * The times are taken inside the page, on the page's own clock. Each round loads the page with the
 * stored list, presses a key, collects the noted changes, then deletes the stored list and loads
 * the page again.
 */
import type { Browser, Page } from '@playwright/test';
import { signIn } from '../../tests/flows/client.ts';
import { calmest, inMs, median, newPage, startClient, type Result } from './stage.ts';

const ROOMS = 5000;
const ROUNDS = 9;
const SMALL_CHANGE_MS = 5;
const FIRST_KEY_MS = 50;

const GROUPS = 'main li';
const RESULTS = '[aria-label="Room Group Name"]';

/** Notes how long the client takes to store each change of the session data. */
const watchChanges = (page: Page) =>
  page.addInitScript(() => {
    // The originals are kept before they are replaced. The replacements call them, and would
    // otherwise call themselves without end.
    const { stringify } = JSON;
    const { setItem } = Storage.prototype;
    const changes: number[] = [];
    let last = { text: '', time: 0 };
    const timed = <Value>(work: () => Value) => {
      const begin = performance.now();
      return { value: work(), time: performance.now() - begin };
    };
    JSON.stringify = ((...input: Parameters<typeof stringify>) => {
      const { time, value } = timed(() => stringify(...input));
      last = { text: value, time };
      return value;
    }) as typeof stringify;
    // This is a `function`, not an arrow function, because `this` must be the storage that the
    // page calls it on.
    Storage.prototype.setItem = function (key, text) {
      const { time } = timed(() => setItem.call(this, key, text));
      // Counts a change only if the stored text is the one that was turned into JSON last, and
      // holds the session's key. Its time is the sum of both steps: 1.2 ms for the JSON and 0.8 ms
      // for storing give 2 ms.
      if (text === last.text && text.includes('"authenticated"')) changes.push(time + last.time);
    };
    Object.assign(window, { changes });
  });

/** Opens the client. Returns the time until the screen shows the first groups of rooms. */
async function openList(page: Page) {
  // "commit" returns as soon as the new document begins, so that the search for the groups starts
  // before the page has finished loading.
  await page.goto('/', { waitUntil: 'commit' });
  return page.evaluate(
    (groups) =>
      new Promise<number>((resolve) => {
        const look = () => {
          // The check runs before a frame is painted. The timeout lets the browser paint it first,
          // as far as it can. `performance.now()` counts from the start of the navigation, so it
          // is the whole waiting time.
          if (document.querySelector(groups)) setTimeout(() => resolve(performance.now()));
          else requestAnimationFrame(look);
        };
        look();
      }),
    GROUPS,
  );
}

/** Deletes the lists that are stored on the device. The user stays signed in. */
const dropLists = (page: Page) =>
  page.evaluate(
    () =>
      new Promise((resolve, reject) => {
        const opening = indexedDB.open('duru_lists');
        opening.onerror = reject;
        opening.onsuccess = () => {
          const clearing = opening.result.transaction('texts', 'readwrite').objectStore('texts').clear();
          clearing.onsuccess = resolve;
        };
      }),
  );

/** Presses the first key in the search. Returns the time until the screen shows the results. */
async function pressFirstKey(page: Page) {
  await page.getByLabel('Room Filter').focus();
  await page.evaluate((results) => {
    // The promise is made before the key is pressed, and kept on `window` without waiting for it.
    // It could never resolve if this call waited, as the key comes only afterwards.
    const seen = new Promise((resolve) => {
      const look = (pressed: number) => {
        if (document.querySelector(results)) setTimeout(() => resolve(performance.now() - pressed));
        else requestAnimationFrame(() => look(pressed));
      };
      // The event's time stamp is on the same clock as `performance.now()`. Counting from there
      // includes the time for which the key press waited for a busy page.
      addEventListener('keydown', ({ timeStamp }) => look(timeStamp), { capture: true, once: true });
    });
    Object.assign(window, { seen });
  }, RESULTS);
  await page.keyboard.press('a');
  return page.evaluate(() => (window as unknown as { seen: Promise<number> }).seen);
}

/** Measures a returning user of an organisation with 5,000 rooms, whose list is stored on the device. */
export async function measureLists(browser: Browser): Promise<Result[]> {
  const client = await startClient({ groups: 500, rooms: ROOMS });
  const page = await newPage(browser, client.url);
  // The script affects only documents that load after this, so it must be added before the client
  // is opened.
  await watchChanges(page);
  await signIn(page);
  await page.locator(GROUPS).first().waitFor();
  const times = { stored: [] as number[], fetched: [] as number[], change: [] as number[], key: [] as number[] };
  for (let round = 0; round < ROUNDS; round += 1) {
    await page.waitForTimeout(1500);
    times.stored.push(await openList(page));
    await page.waitForTimeout(1500);
    times.key.push(await pressFirstKey(page));
    // Each load starts an empty list of changes, so this must be read before the next `openList`.
    // No change is counted twice for the same reason.
    times.change.push(...(await page.evaluate(() => (window as unknown as { changes: number[] }).changes)));
    await dropLists(page);
    times.fetched.push(await openList(page));
  }
  await client.close();

  return [
    {
      what: `A returning user sees the list of ${ROOMS} rooms`,
      baseline: `${inMs(calmest(times.fetched))}, without a stored list`,
      duru: inMs(calmest(times.stored)),
      aim: 'at least as soon',
      reached: calmest(times.stored) <= calmest(times.fetched),
    },
    {
      what: 'A change of the session beside that list is stored',
      duru: inMs(median(times.change)),
      aim: `under ${SMALL_CHANGE_MS} ms`,
      reached: median(times.change) < SMALL_CHANGE_MS,
    },
    {
      what: `The first key press in the search over ${ROOMS} rooms shows its results`,
      duru: inMs(calmest(times.key)),
      aim: `under ${FIRST_KEY_MS} ms`,
      reached: calmest(times.key) < FIRST_KEY_MS,
    },
  ];
}
