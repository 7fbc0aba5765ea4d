import {
  expect as baseExpect,
  test as base,
  type Browser,
  type Locator,
  type Page,
  type Route,
} from '@playwright/test';
import { PASSWORD, startBackend, type Backend } from '../../peers/backend/index.ts';
import { startBox, type Box, type BoxOptions } from '../../peers/box/index.ts';
import { serveClient } from '../../scripts/serve.mjs';

interface Served {
  url: string;
  close: () => Promise<unknown>;
}

/** The room with the test's box. */
export const ROOM = { id: '1', name: 'Chemistry Lab' };

/** All boxes use the same port, so each box needs an address of its own, also beside another run of the tests. */
const freeAddress = () => ['127', ...Array.from({ length: 3 }, () => 1 + Math.floor(Math.random() * 254))].join('.');

/** The functions with which a box asks the backend who somebody is, and what an emergency says. */
const knownTo = ({ alertOf, personOf: people }: Backend) => ({ alertOf, people });

interface TestFixtures {
  backend: Backend;
  /** The box in `ROOM`. */
  box: Box;
  /** The usual browser, for what needs a real window: the browser of most flows has none. */
  windowBrowser: Browser;
  /** Starts another box in the room with this id. The box ends with the test. */
  addBox: (roomId: string, options?: BoxOptions) => Promise<Box>;
}

interface WorkerFixtures {
  client: Served;
  server: Backend;
}

/**
 * Serves the production build as users get it. Each worker has its own backend, and each test has its own box, whose
 * functions it may replace.
 */
export const test = base.extend<TestFixtures, WorkerFixtures>({
  server: [
    async ({}, use) => {
      const server = await startBackend();
      await use(server);
      await server.close();
    },
    { scope: 'worker' },
  ],
  client: [
    async ({ server: { url } }, use) => {
      const defaultBackends = [{ name: 'Test', url, portal: url, relay: url, sync: url, wildcardCert: false }];
      const client = await serveClient({
        dist: process.env.DURU_DIST ?? 'dist',
        config: { defaultBackends, surveySite: url },
      });
      await use(client);
      await client.close();
    },
    { scope: 'worker' },
  ],
  baseURL: async ({ client }, use) => use(client.url),
  windowBrowser: async ({ launchOptions, playwright }, use) => {
    const browser = await playwright.chromium.launch({ ...launchOptions, executablePath: process.env.CHROMIUM });
    await use(browser);
    await browser.close();
  },
  /** The worker's backend, which is reset for each test. */
  backend: [
    async ({ browser, server }, use) => {
      server.state.reset();
      // A favourite is in the list twice, but most flows look for a room's name and expect it once.
      for (const { favourites } of server.state.data.accounts) favourites.clear();
      // The flow of the development server starts a box at this room's usual address. The others expect none there.
      for (const room of server.state.data.rooms) if (room.id === ROOM.id) room.ip_address = freeAddress();
      server.faults.set();
      server.log.clear();
      await use(server);
      // A page that stays open would look for its room, and enter the one of the next test.
      await Promise.all(browser.contexts().map((context) => context.close()));
    },
    { auto: true },
  ],
  box: async ({ addBox }, use) => {
    const box = await addBox(ROOM.id);
    // Small pictures are enough for most flows, and need far less of the processor.
    box.room.streamOrder = { frame_rate: '15', resolution: '480' };
    await use(box);
  },
  addBox: async ({ backend }, use) => {
    const boxes: Box[] = [];
    await use(async (roomId, options) => {
      const room = backend.state.data.rooms.find(({ id }) => id === roomId);
      if (!room) throw new Error(`There is no room ${roomId}.`);
      const { name, screens } = room;
      const box = await startBox({ ...knownTo(backend), host: freeAddress(), name, screens, ...options });
      room.ip_address = new URL(box.url).hostname;
      boxes.push(box);
      return box;
    });
    await Promise.all(boxes.map((box) => box.close()));
  },
});

export { PASSWORD };

/**
 * Looks several times a second whether what a flow waits for has come. The test driver itself would soon look only once
 * a second, and most flows wait for many things.
 */
const poll: typeof baseExpect.poll = (actual, options) =>
  baseExpect.poll(actual, {
    intervals: [50, 100, 200],
    ...(typeof options === 'string' ? { message: options } : options),
  });
export const expect = Object.assign(baseExpect.configure({}), { poll });

export const AMIRA = 'amira@harbourview.example';
/** Ben is a student. */
export const BEN = 'ben@harbourview.example';
export const CORA = 'cora@harbourview.example';

export async function chooseOrganisation(page: Page, name = 'Harbourview School') {
  await page.goto('/');
  await page.getByRole('button', { name }).click();
}

/** The size of the page on an ordinary school laptop. */
export const LAPTOP = { width: 1366, height: 625 };
/** About the size of the desktop application's window when it opens for the first time. */
export const SMALL_WINDOW = { width: 960, height: 645 };
export const PHONE = { width: 390, height: 844 };
/** The size that is left for a page on a school laptop when it is enlarged to 200 %. */
export const ZOOMED = { width: 683, height: 312 };
/** The size that is left for a page when it is enlarged to 400 %. */
export const ENLARGED = { width: 320, height: 256 };

/** Runs in the page. Returns whether the user can see the whole element without scrolling, and nothing covers it. */
export function isInSight(element: Element) {
  const { bottom, left, top, width } = element.getBoundingClientRect();
  return [top + 1, bottom - 1].every((y) => element.contains(document.elementFromPoint(left + width / 2, y)));
}

/** Goes from a fresh browser to the list of rooms. */
export async function signIn(page: Page, email = AMIRA, password = PASSWORD) {
  await chooseOrganisation(page);
  await logIn(page, email, password);
}

/** Logs in when an organisation has already been chosen. */
export async function logIn(page: Page, email: string, password = PASSWORD) {
  await page.getByRole('button', { name: 'Log In', exact: true }).click();
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.getByLabel('Password').press('Enter');
}

/** Logs in as a guest, on the page that asks for the guest code. */
export async function logInAsGuest(page: Page, code: string, name: string) {
  await page.getByLabel('Guest Code').fill(code);
  await page.getByLabel('Guest Name').fill(name);
  await page.getByLabel('Guest Name').press('Enter');
}

/** Logs out. */
export async function logOut(page: Page) {
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'Log Out' }).click();
}

/** Signs in on a provider's page. The page may close before the test driver hears that the button was pressed. */
export const signInAs = (popup: Page, person: string) =>
  Promise.all([
    popup.waitForEvent('close'),
    popup
      .getByRole('button', { name: person, exact: true })
      .click()
      .catch(() => {}),
  ]);

/** The button with this name. A pattern may match only a part of the name. */
export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' });

/** The button with this name that came last, for example in the dialog that covers another one of its kind. */
export const lastButton = (page: Page, name: string | RegExp) => button(page, name).last();

export async function middleOf(pressed: Locator) {
  const { x, y, width, height } = (await pressed.boundingBox())!;
  return [x + width / 2, y + height / 2] as const;
}

/** Double-clicks a button. The second click comes as soon as the first one has changed what is there. */
export async function doubleClick(page: Page, pressed: Locator, changed: Locator) {
  await page.mouse.click(...(await middleOf(pressed)));
  await changed.and(page.locator(':enabled, :not(button)')).waitFor();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
}

/**
 * From now on, the page believes that its user looks at another window. Resolves with a function that lists the notices
 * of the system since then.
 */
export async function lookAway(page: Page) {
  await page.evaluate(() => {
    const notices: (string | undefined)[] = [];
    Object.assign(window, { notices });
    document.hasFocus = () => false;
    Object.defineProperty(Notification, 'permission', { value: 'granted' });
    ServiceWorkerRegistration.prototype.showNotification = (_, options) => {
      notices.push(options?.body);
      return Promise.resolve();
    };
  });
  return () => page.evaluate(() => (window as unknown as { notices: string[] }).notices);
}

/** Stands for a server that has lost a part of the client, or a filter that blocks it. */
export const lose = (page: Page, part: string, answer = (route: Route) => route.abort()) =>
  // The name is followed by eight letters, which change with the content.
  page.route(new RegExp(`/assets/${part}-.{8}\\.`), answer);

export const shareButton = (page: Page) => page.getByRole('button', { name: 'Share Screen' });

/** Goes from a fresh browser into the room with the box. */
export async function enterRoom(page: Page, email = AMIRA) {
  await signIn(page, email);
  await openRoom(page);
}

/** Opens a room from the list of rooms. */
export async function openRoom(page: Page, name = ROOM.name) {
  await page.getByLabel('Room Filter').fill(name);
  await page.getByRole('button', { name }).first().dblclick();
}

/** How many pictures have reached this box. Of several shares, the one with the most counts. */
export const frames = (box: Box) => Math.max(0, ...[...box.room.receivers.values()].map((receiver) => receiver.frames));

/** Ends all connections to the room as a change of the access point does, and waits until the clients are back. */
export async function dropLink(box: Box, clients = 1) {
  const handshakes = () => box.requests.filter((name) => name === 'handshake').length;
  const before = handshakes();
  box.dropLinks();
  await expect.poll(handshakes).toBeGreaterThanOrEqual(before + clients);
}

/** Opens a page for another user, with a browser of their own. */
export async function anotherPage(browser: Browser, baseURL: string | undefined) {
  const context = await browser.newContext({ baseURL, viewport: { width: 1280, height: 800 } });
  return context.newPage();
}
