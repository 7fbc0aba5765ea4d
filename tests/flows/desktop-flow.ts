import { enterRoom, expect, test } from './desktop.ts';

test('the client runs in a window of its own', async ({ desktop }) => {
  const page = await desktop.start();
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
  expect(await desktop.command('wmctrl', '-l')).toContain('Duru');
  await page.screenshot({ path: '/tmp/duru/desktop-1.png' });
  await enterRoom(page);
  await expect(page.getByRole('button', { name: 'Share Screen' })).toBeVisible();
  await desktop.command('import', '-window', 'root', '/tmp/duru/desktop-2.png');
});
