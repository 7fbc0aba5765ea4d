import { test as base, type Page } from '@playwright/test';
import { PASSWORD, startBackend, type Backend } from '../../peers/backend/index.ts';
import { serveClient } from '../../scripts/serve.mjs';

interface Served {
  url: string;
  close: () => Promise<unknown>;
}

/** The production build, served as its users get it, and a backend of its own for each worker. */
export const test = base.extend<{ backend: Backend }, { client: Served; server: Backend }>({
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
      const client = await serveClient({ dist: 'dist', config: { defaultBackends } });
      await use(client);
      await client.close();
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
});

export { expect } from '@playwright/test';
export { PASSWORD };

export const AMIRA = 'amira@harbourview.example';

export async function chooseOrganisation(page: Page, name = 'Harbourview School') {
  await page.goto('/');
  await page.getByRole('button', { name }).click();
}

/** From a fresh browser to the list of rooms. */
export async function signIn(page: Page, email = AMIRA, password = PASSWORD) {
  await chooseOrganisation(page);
  await page.getByRole('button', { name: 'Log In' }).click();
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.getByLabel('Password').press('Enter');
}
