import { expect, test } from './client.ts';
import { playDesktop } from './scripted-desktop.ts';

test('the host object alone decides which shell’s file is loaded', async ({ page }) => {
  // Other parts of the client are called `desktop`, too. Only the file of a shell sets the name by which applets know
  // the shell.
  const texts: Promise<string>[] = [];
  page.on('response', (response) => texts.push(response.text().catch(() => '')));
  const shells = async () => {
    const loaded = (await Promise.all(texts)).join('\n');
    return ['electron', 'capacitor', 'chrome'].filter((name) => new RegExp(`wrapper:\\s*.${name}`).test(loaded));
  };
  const school = page.getByRole('button', { name: 'Harbourview School' });

  await page.goto('/');
  await expect(school).toBeVisible();
  expect(await shells()).toEqual([]);

  await playDesktop(page);
  await page.reload();
  await expect(school).toBeVisible();
  expect(await shells()).toEqual(['electron']);
});
