/*
 * Times how soon a known text shows in the client, against a nearly empty page. A new user gets a
 * fresh context in each round, while the signed-in user keeps one page for all rounds. That is why
 * the empty page is opened twice per round: its first opening is the baseline for new users, its
 * second for signed-in ones. Each page is told which text to watch for before its timed opening.
 */
import type { Browser } from '@playwright/test';
import { signIn } from '../../tests/flows/client.ts';
import { compressed, MOST_SCRIPT_KB, open, watchFor } from '../../tests/flows/first-screen.ts';
import { calmest, CLIENT, inMs, newPage, serveBaseline, startClient, type Result } from './stage.ts';

const ROUNDS = 15;

/**
 * Measures how soon a new user sees the start screen, and a signed-in user the rooms, compared with an empty page. Also
 * measures the size of the start screen's scripts.
 */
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
    // Each round replaces the list, so the size is that of the scripts from the last round.
    scripts = seen.scripts;
    await first.context().close();
  }

  const rooms = await newPage(browser, client.url);
  await signIn(rooms);
  // Sign-in and the first showing of the rooms must be over before the timed openings start, so
  // that they don't count.
  await rooms.getByText('Science Wing').waitFor();
  await watchFor(rooms, 'Science Wing');
  for (let round = 0; round < ROUNDS; round += 1) times.rooms.push((await open(rooms)).time);
  await rooms.context().close();

  const size = await compressed(CLIENT, scripts);
  await baseline.close();
  await client.close();

  // The aim is checked with unrounded times: 400.4 ms against 100 ms prints as 4.00× but misses
  // it.
  const ratio = (what: string, duru: number, empty: number) => ({
    what,
    baseline: `${inMs(empty)}, an empty page`,
    duru: `${inMs(duru)}, ${(duru / empty).toFixed(2)}×`,
    aim: 'at most 4×',
    reached: duru <= 4 * empty,
  });
  return [
    ratio('A new user sees the start screen', calmest(times.first), calmest(times.empty)),
    ratio('A signed-in user sees the rooms', calmest(times.rooms), calmest(times.emptyAgain)),
    {
      what: 'Compressed script of the start screen',
      duru: `${size.toFixed(0)} kB`,
      aim: `at most ${MOST_SCRIPT_KB} kB`,
      reached: size <= MOST_SCRIPT_KB,
    },
  ];
}
