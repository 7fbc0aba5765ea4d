import { test as base } from '@playwright/test';
import { serveClient } from '../../scripts/serve.mjs';

interface Served {
  url: string;
  close: () => Promise<unknown>;
}

/** The production build, served as its users get it. */
export const test = base.extend<object, { client: Served }>({
  client: [
    async ({}, use) => {
      const client = await serveClient({ dist: 'dist' });
      await use(client);
      await client.close();
    },
    { scope: 'worker' },
  ],
  baseURL: async ({ client }, use) => use(client.url),
});

export { expect } from '@playwright/test';
