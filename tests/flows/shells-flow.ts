import { expect, test } from './client.ts';
import { playDesktop } from './scripted-desktop.ts';

test('the host object alone decides which shell’s file is loaded', async ({ page }) => {
  // A part is fetched before it is imported, which the browser may count as two requests.
  const files = new Set<string>();
  page.on('request', (request) => files.add(new URL(request.url()).pathname));
  const shellFiles = () => [...files].filter((file) => /electron|capacitor|chrome/.test(file));
  const school = page.getByRole('button', { name: 'Harbourview School' });

  await page.goto('/');
  await expect(school).toBeVisible();
  expect(shellFiles()).toEqual([]);

  await playDesktop(page);
  await page.reload();
  await expect(school).toBeVisible();
  expect(shellFiles()).toEqual([expect.stringContaining('electron')]);
});
