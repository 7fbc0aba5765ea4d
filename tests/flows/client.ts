import { test as base, type Browser, type Page } from '@playwright/test';
import { PASSWORD, startBackend, type Backend } from '../../peers/backend/index.ts';
import { startBox, type Box } from '../../peers/box/index.ts';
import { serveClient } from '../../scripts/serve.mjs';

interface Served {
  url: string;
  close: () => Promise<unknown>;
}

/** The room where the worker's box stands. */
export const ROOM = { id: '1', name: 'Chemistry Lab' };

/** The production build, served as its users get it, and peers of its own for each worker. */
export const test = base.extend<{ backend: Backend; box: Box }, { client: Served; server: Backend; device: Box }>({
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
      const client = await serveClient({ dist: process.env.DURU_DIST ?? 'dist', config: { defaultBackends } });
      await use(client);
      await client.close();
    },
    { scope: 'worker' },
  ],
  device: [
    async ({ server }, use) => {
      // All boxes share one port, so each needs an address of its own, also beside another run of the tests.
      const host = ['127', ...[16, 8, 0].map((bits) => (process.pid >> bits) & 255)].join('.');
      const device = await startBox({ host, name: ROOM.name, people: server.personOf });
      await use(device);
      await device.close();
    },
    { scope: 'worker' },
  ],
  baseURL: async ({ client }, use) => use(client.url),
  /** As fresh as on the first day. */
  backend: [
    async ({ server }, use) => {
      server.state.reset();
      server.faults.set();
      server.log.clear();
      await use(server);
    },
    { auto: true },
  ],
  box: async ({ backend, device }, use) => {
    device.reset();
    const room = backend.state.data.rooms.find(({ id }) => id === ROOM.id);
    if (room) room.ip_address = new URL(device.url).hostname;
    await use(device);
  },
});

export { expect } from '@playwright/test';
export { PASSWORD };

export const AMIRA = 'amira@harbourview.example';
/** A student. */
export const BEN = 'ben@harbourview.example';

export async function chooseOrganisation(page: Page, name = 'Harbourview School') {
  await page.goto('/');
  await page.getByRole('button', { name }).click();
}

/** From a fresh browser to the list of rooms. */
export async function signIn(page: Page, email = AMIRA, password = PASSWORD) {
  await chooseOrganisation(page);
  await logIn(page, email, password);
}

/** At the door of the chosen organisation. */
export async function logIn(page: Page, email: string, password = PASSWORD) {
  await page.getByRole('button', { name: 'Log In' }).click();
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.getByLabel('Password').press('Enter');
}

export async function logOut(page: Page) {
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'Log Out' }).click();
}

export const shareButton = (page: Page) => page.getByRole('button', { name: 'Share Screen' });

/** From a fresh browser into the room where the box stands. */
export async function enterRoom(page: Page, email = AMIRA) {
  await signIn(page, email);
  await page.getByLabel('Room Filter').fill(ROOM.name);
  await page.getByRole('button', { name: ROOM.name }).first().dblclick();
}

/** Somebody else, with a browser of their own. */
export async function anotherPage(browser: Browser, baseURL: string | undefined) {
  const context = await browser.newContext({ baseURL, viewport: { width: 1280, height: 800 } });
  return context.newPage();
}
