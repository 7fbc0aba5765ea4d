import { readFile } from 'node:fs/promises';
import { gzipSync } from 'node:zlib';
import type { Browser, Page } from '@playwright/test';
import { signIn } from '../../tests/flows/client.ts';
import { calmest, CLIENT, inMs, newPage, serveBaseline, startClient, type Result } from './stage.ts';

const ROUNDS = 15;
const MOST_SCRIPT = 350;

interface Seen {
  scripts: string[];
  time: number;
}

/** Notes when the page shows these words, and what scripts it has loaded until then. */
const watchFor = (page: Page, words: string) =>
  page.addInitScript((wanted) => {
    const seen = new Promise((resolve) => {
      const look = () => {
        if (!document.body?.textContent.includes(wanted)) return;
        observer.disconnect();
        const paths = performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname);
        const scripts = paths.filter((path) => path.endsWith('.js'));
        // The frame that shows them ends after its callbacks.
        requestAnimationFrame(() => setTimeout(() => resolve({ scripts, time: performance.now() })));
      };
      const observer = new MutationObserver(look);
      observer.observe(document, { characterData: true, childList: true, subtree: true });
    });
    Object.assign(window, { seen });
  }, words);

async function open(page: Page) {
  await page.goto('/');
  return page.evaluate(() => (window as unknown as { seen: Promise<Seen> }).seen);
}

/** From the address to a screen that can be used, by turns with an empty page. */
export async function measureStart(browser: Browser): Promise<Result[]> {
  const [baseline, client] = [await serveBaseline(), await startClient()];
  const times = { empty: [] as number[], first: [] as number[], emptyAgain: [] as number[], rooms: [] as number[] };
  let scripts: string[] = [];

  for (let round = 0; round < ROUNDS; round += 1) {
    const empty = await newPage(browser, baseline.url);
    await watchFor(empty, 'Nothing here');
    times.empty.push((await open(empty)).time);
    times.emptyAgain.push((await open(empty)).time);
    await empty.context().close();

    const first = await newPage(browser, client.url);
    await watchFor(first, 'Harbourview School');
    const seen = await open(first);
    times.first.push(seen.time);
    scripts = seen.scripts;
    await first.context().close();
  }

  const rooms = await newPage(browser, client.url);
  await signIn(rooms);
  await rooms.getByText('Science Wing').waitFor();
  await watchFor(rooms, 'Science Wing');
  for (let round = 0; round < ROUNDS; round += 1) times.rooms.push((await open(rooms)).time);
  await rooms.context().close();

  const files = await Promise.all([...new Set(scripts)].map((path) => readFile(`${CLIENT}${path}`)));
  const size = files.reduce((sum, file) => sum + gzipSync(file).length, 0) / 1000;
  await baseline.close();
  await client.close();

  const ratio = (what: string, duru: number, empty: number) => ({
    what,
    baseline: `${inMs(empty)}, an empty page`,
    duru: `${inMs(duru)}, ${(duru / empty).toFixed(2)}×`,
    aim: 'at most 2×',
    reached: duru <= 2 * empty,
  });
  return [
    ratio('A new user sees the start screen', calmest(times.first), calmest(times.empty)),
    ratio('A signed-in user sees the rooms', calmest(times.rooms), calmest(times.emptyAgain)),
    {
      what: 'Compressed script of the start screen',
      duru: `${size.toFixed(0)} kB`,
      aim: `at most ${MOST_SCRIPT} kB`,
      reached: size <= MOST_SCRIPT,
    },
  ];
}
