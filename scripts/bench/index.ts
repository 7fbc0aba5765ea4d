/*
 * Runs the measurements named on the command line, or all of them, and prints each result with its
 * baseline and aim. The pages are built first, then one browser is launched and handed to each
 * measurement in turn.
 */
import type { Browser } from '@playwright/test';
import { measureFilm } from './film.ts';
import { measureLists } from './lists.ts';
import { measurePushes } from './pushes.ts';
import { measureSearch } from './search.ts';
import { measureShare } from './share.ts';
import { buildPages, launch, type Result } from './stage.ts';
import { measureStart } from './start.ts';
import { measureStyles } from './styles.ts';
import { measureWhiteboard } from './whiteboard.ts';

const MEASUREMENTS: Record<string, (browser: Browser) => Promise<Result[]>> = {
  start: measureStart,
  lists: measureLists,
  search: measureSearch,
  styles: measureStyles,
  share: measureShare,
  pushes: measurePushes,
  film: measureFilm,
  whiteboard: measureWhiteboard,
};

// For example, `npm run bench search share` runs only these two measurements.
const wanted = process.argv.slice(2);
const names = wanted.length > 0 ? wanted : Object.keys(MEASUREMENTS);

await buildPages();
const browser = await launch();
// One measurement ends before the next begins, so that they don't compete for the processor. A
// name that isn't in the table is passed over without output.
for (const name of names) {
  for (const { aim, baseline = '–', duru, reached, what } of (await MEASUREMENTS[name]?.(browser)) ?? []) {
    console.log(
      `${reached ? '✓' : '✗'} ${what}\n    Duru      ${duru}\n    baseline  ${baseline}\n    aim       ${aim}`,
    );
  }
}
await browser.close();
process.exit();
