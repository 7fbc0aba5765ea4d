import { expect, test } from './client.ts';

test('the host object alone decides which shell’s file is loaded', async ({ page }) => {
  // A part is fetched before it is imported, which the browser may count as two requests.
  const files = new Set<string>();
  page.on('request', (request) => files.add(new URL(request.url()).pathname));
  const shellFiles = () => [...files].filter((file) => /electron|capacitor|chrome/.test(file));
  const school = page.getByRole('button', { name: 'Harbourview School' });

  await page.goto('/');
  await expect(school).toBeVisible();
  expect(shellFiles()).toEqual([]);

  await page.addInitScript(() => {
    const info = { system: 'linux', release: '6.1', architecture: 'x64', environment: {}, packaged: true };
    // The client waits for its secrets when it starts. Nothing else has to answer.
    const secrets = {
      get: () => Promise.resolve(null),
      set: () => Promise.resolve(false),
      remove: () => Promise.resolve(),
    };
    const silent: object = new Proxy(() => {}, { get: () => silent, apply: () => new Promise(() => {}) });
    const duruHost = new Proxy(
      { shell: 'electron', info, secrets },
      { get: (own, name) => Reflect.get(own, name) ?? silent },
    );
    Object.assign(globalThis, { duruHost });
  });
  await page.reload();
  await expect(school).toBeVisible();
  expect(shellFiles()).toEqual([expect.stringContaining('electron')]);
});
