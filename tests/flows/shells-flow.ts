import { expect, test } from './client.ts';

test('the host object alone decides which shell’s file is loaded', async ({ page }) => {
  const files: string[] = [];
  page.on('request', (request) => files.push(new URL(request.url()).pathname));
  const shellFiles = () => files.filter((file) => /electron|capacitor|chrome/.test(file));
  const school = page.getByRole('button', { name: 'Harbourview School' });

  await page.goto('/');
  await expect(school).toBeVisible();
  expect(shellFiles()).toEqual([]);

  await page.addInitScript(() => {
    const info = { system: 'linux', architecture: 'x64', environment: {}, packaged: true };
    Object.assign(globalThis, { duruHost: { shell: 'electron', info } });
  });
  await page.reload();
  await expect(school).toBeVisible();
  expect(shellFiles()).toEqual([expect.stringContaining('electron')]);
});
