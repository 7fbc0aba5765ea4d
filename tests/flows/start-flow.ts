/*
 * Checks how the client starts: the size of its scripts, older browsers, several tabs at once, and
 * files or settings that can't be had. Most tests prepare the trouble first, with a route that
 * aborts or rewrites a response or with a script that runs ahead of the page, and then open the
 * page. Where something is to be lost, the test also waits until it really is, because a start
 * without any trouble would pass as well.
 */
import type { Page } from '@playwright/test';
import { BEN, enterRoom, expect, shareButton, signIn, test } from './client.ts';
import { addFiles, openContent, pdf, titles } from './content.ts';
import { compressed, MOST_SCRIPT_KB, open, watchFor } from './first-screen.ts';

test('the first screen carries only what it needs', async ({ page }) => {
  await watchFor(page, 'Harbourview School');
  const { scripts } = await open(page);
  // `DURU_DIST` names the folder of the build to measure, with `dist` as the default. It should
  // hold the same build that the page has loaded, since the scripts are looked up there.
  const size = await compressed(process.env.DURU_DIST ?? 'dist', scripts);
  expect(size).toBeLessThan(MOST_SCRIPT_KB);
  // If the size is smaller than the framework alone, the test has missed the scripts.
  expect(size).toBeGreaterThan(100);
});

/** Removes functions that browsers have got since 2023. */
function forgetNewFunctions() {
  // The prototype that all built-in iterators share has no name of its own in older browsers. Two
  // steps up from an array's iterator lead to it. Deleting the global `Iterator` alone would leave
  // its methods in place.
  const iterator = Object.getPrototypeOf(Object.getPrototypeOf([].values())) as object;
  // The list stands inside the function because the function is sent to the page and the workers
  // as source text, where nothing else from this module exists.
  const newFunctions: [owner: object, names: string[]][] = [
    [globalThis, ['Iterator']],
    [AbortSignal, ['any']],
    [Array, ['fromAsync']],
    [Array.prototype, ['toReversed', 'toSorted', 'toSpliced', 'with']],
    [iterator, ['drop', 'every', 'filter', 'find', 'flatMap', 'forEach', 'map', 'reduce', 'some', 'take', 'toArray']],
    [Map, ['groupBy']],
    [Map.prototype, ['getOrInsert', 'getOrInsertComputed']],
    [Math, ['sumPrecise']],
    [Object, ['groupBy']],
    [Promise, ['try', 'withResolvers']],
    [Set.prototype, ['difference', 'intersection', 'isSubsetOf', 'union']],
    [Uint8Array, ['fromBase64', 'fromHex']],
    [Uint8Array.prototype, ['toBase64', 'toHex']],
    [URL, ['canParse', 'parse']],
  ];
  // `Reflect.deleteProperty` doesn't throw for a property that is missing, so the list may name
  // functions that the test browser doesn't have yet.
  for (const [owner, names] of newFunctions) for (const name of names) Reflect.deleteProperty(owner, name);
}

test('a browser of 2022 shares its screen and opens a document', async ({ page, box }) => {
  await page.addInitScript(forgetNewFunctions);
  // Takes away the choice of codecs as well, so sharing must work with the browser's own order.
  await page.addInitScript(() => Reflect.deleteProperty(RTCRtpTransceiver.prototype, 'setCodecPreferences'));
  // Init scripts run in pages but not in workers. So the same function is put in front of the
  // workers' code while it is being delivered.
  await page.route(/worker.*\.js$/, async (route) => {
    const response = await route.fetch();
    const script = await response.text();
    // Small scripts of the page hold the workers' addresses. They must leave the page the functions that it has got since.
    const isWorker = !script.includes('import.meta');
    await route.fulfill({ response, body: isWorker ? `(${String(forgetNewFunctions)})();${script}` : script });
  });
  await enterRoom(page);
  await shareButton(page).click();
  // Exactly one display, and it is ready. The comparison with a whole list would also fail if the
  // client had started a second one.
  await expect.poll(() => box.room.displays.map(({ data }) => data.ready)).toEqual([true]);
  await openContent(page);
  await addFiles(page, [await pdf(2)]);
  await expect(titles(page)).toHaveText(['worksheet.pdf (1)', 'worksheet.pdf (2)']);
});

test('a second tab waits, and takes over without a reload', async ({ context }) => {
  const first = await context.newPage();
  await first.goto('/');
  // This dialog is part of the running client, so it serves as the sign that a tab has really
  // started and not merely shown a notice.
  await expect(first.locator('#settingsDialogMobile')).toBeAttached();

  const second = await context.newPage();
  await second.goto('/');
  const notice = second.getByText('can only be run in a single tab');
  await expect(notice).toBeVisible();
  // A mark on `window` is lost with its document. If it is still there at the end, the tab took
  // over without a reload.
  await second.evaluate(() => Object.assign(window, { sameDocument: true }));

  await first.close();
  await expect(second.locator('#settingsDialogMobile')).toBeAttached();
  await expect(notice).toBeHidden();
  expect(await second.evaluate(() => 'sameDocument' in window)).toBe(true);
});

test('a second tab stands in the room only when the first has closed', async ({ page, box }) => {
  const askForControl = (tab: Page) => tab.getByRole('button', { name: 'Request Control' });
  await enterRoom(page, BEN);
  await expect(askForControl(page)).toBeVisible();

  const second = await page.context().newPage();
  await second.goto(page.url());
  await expect(second.getByText('can only be run in a single tab')).toBeVisible();
  // If the second tab were in the room, its network would never be idle: a request would always wait for the box.
  await second.waitForLoadState('networkidle');
  // The first tab alone is in the room, although the second has the room's address.
  expect(box.room.devices.size).toBe(1);

  await page.close();
  await expect(askForControl(second)).toBeVisible();
  // Polled, because for a moment the box may still count the closed tab or not yet the new one.
  await expect.poll(() => box.room.devices.size).toBe(1);
});

test('a page without its configuration says so, on the screen and in the log', async ({ page, client }) => {
  const told: string[] = [];
  page.on('console', (message) => told.push(message.text()));
  // Fits only the start page itself, so scripts and styles are delivered as usual and the client
  // gets far enough to complain.
  await page.route(`${client.url}/`, async (route) => {
    const response = await route.fetch();
    const html = (await response.text()).replace(/<meta name="duru\/config\/environment"[^>]*>/, '');
    await route.fulfill({ response, body: html });
  });
  await page.goto('/');
  const reason = 'Could not read config from meta tag with name "duru/config/environment".';
  await expect(page.getByRole('alert')).toHaveText(reason);
  // The log must hold the same reason as the screen. The listener was set before the page opened,
  // so it can't have missed the line.
  expect(told.some((line) => line.startsWith('[uncaught]') && line.includes(reason))).toBe(true);
});

test('a language that can’t be fetched is stood in for by another, and without any there is still a word', async ({
  client,
  page,
}) => {
  const missing = page.getByText('Missing translation');
  // The first choice of language fails. The British spelling in the next check shows that the
  // other one has taken its place.
  await page.route(/\/en-us-/, (route) => route.abort());
  await page.goto('/');
  await expect(page.getByText('one of these organisations')).toBeVisible();
  await expect(missing).toHaveCount(0);

  // The earlier route still holds, so now both languages are missing and the client must have
  // words of its own.
  await page.route(/\/en-gb-/, (route) => route.abort());
  await page.reload();
  await expect(page.getByText('Check your internet connection.')).toBeVisible();
  await expect(missing).toHaveCount(0);

  // A whole school may be waiting for the server, so each client asks it with pauses.
  const asked: number[] = [];
  // From here on the start page can't be fetched either. Each attempt leaves its time, so the
  // pauses can be measured.
  await page.route(`${client.url}/`, (route) => {
    asked.push(Date.now());
    return route.abort();
  });
  await expect.poll(() => asked.length, { timeout: 10_000 }).toBeGreaterThan(1);
  const [first = 0, second = 0] = asked;
  // At least two attempts are needed to measure a pause, and it must be longer than half a second.
  expect(second - first).toBeGreaterThan(500);
});

test('a start that loses what only the log needs has no uncaught errors', async ({ page }) => {
  const errors: string[] = [];
  page.on('pageerror', ({ message }) => errors.push(message));
  // Without this setting, the client would not load the library for debug output.
  await page.addInitScript(() => localStorage.setItem('debug', '*'));
  await page.route(/\/browser-/, (route) => route.abort());
  // The wait begins before the page opens. Awaiting it later makes sure that the file was asked
  // for and lost; otherwise an empty list of errors would mean nothing.
  const lost = page.waitForEvent('requestfailed');
  await page.goto('/');
  await lost;
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
  expect(errors).toEqual([]);
});

test('an address that nobody knows leads to the start', async ({ page }) => {
  await page.goto('/rooms/12?from=bookmark');
  // The whole address is compared, so the query must be gone, too.
  await expect(page).toHaveURL('/select-org');
});

test('a browser that lets nobody recognise it is registered all the same, always as the same client', async ({
  page,
  backend,
}) => {
  // Fails the request in the way that an extension for blocking content does.
  await page.route(/\/fp\./, (route) => route.abort('blockedbyclient'));
  const blocked = page.waitForEvent('requestfailed');
  await signIn(page);
  await blocked;
  // Reads the log anew on each call, so the same function serves for polling and for the final
  // comparison.
  const ids = () =>
    backend.log.entries
      .filter(({ path }) => path === 'events/update_client')
      .map(({ body }) => (body as { client: { hardware_id: string } }).client.hardware_id);
  await expect.poll(() => ids().length).toBeGreaterThan(0);
  // The device may have been registered twice by now, so count again after the reload.
  await page.reload();
  // Counted after the reload has begun, so one more entry means that the client has registered
  // again and had to find its id a second time.
  const before = ids().length;
  await expect.poll(() => ids().length).toBeGreaterThan(before);
  // One distinct value among all registrations, before and after the reload. A client that drew a
  // new id at each start would give two.
  expect(new Set(ids()).size).toBe(1);
});

test('log lines carry the classes’ own names in the minified build', async ({ page }) => {
  const told: string[] = [];
  page.on('console', (message) => told.push(message.text()));
  await page.goto('/');
  // A minifier shortens class names, so a label taken from a renamed class would no longer match
  // here. The lines appear at different times during the start, so each name is polled for, and it
  // is also the message if it never comes.
  for (const name of ['PlatformService', 'StorageService', 'TabLockService', 'Application']) {
    await expect.poll(() => told.some((line) => line.startsWith(`[${name}]`)), name).toBe(true);
  }
});
