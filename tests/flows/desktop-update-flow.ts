/*
 * Follows an update from the silent download to the installation, with a scripted updater and a
 * canned answer about versions. The page's clock is moved by hand, and the recorded calls of the
 * updater show which orders the client gave. A new script counts for later starts of the updater,
 * so it has to be in place before the clock moves on or the button is clicked.
 */
import type { DesktopApi } from '../../shells/desktop/api.ts';
import { expect, logIn, AMIRA, reload, test } from './desktop.ts';

const HALF_HOUR_MS = 1_800_000;
const HOUR_MS = 2 * HALF_HOUR_MS;

test('an update downloads soon after the start, and is installed when its user wants it', async ({
  backend,
  desktop,
}) => {
  // A check that exits with 1 leaves the Update button hidden. The later script lets it exit with
  // 0, and the button appears.
  await desktop.script('updater', [{ steps: [{ exit: 0 }] }, { args: '^/justcheck', steps: [{ exit: 1 }] }]);
  const answer = { update_available: true, outdated_level: 'recommended', message: 'Version 9 is out.' };
  backend.faults.set({ path: 'versions/client', status: 200, body: answer });
  const page = await desktop.start({ system: 'windows' });
  // Timers that the client sets from here on follow the page's false clock, so this comes before
  // the login.
  await page.clock.install();
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await logIn(page, AMIRA);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  await expect(page.getByText('Version 9 is out.')).toBeVisible();
  const orders = async () => (await desktop.calls('updater')).map(({ args = [] }) => args[0]);
  /** Moves the clock of the page forward, again and again, until the client starts the updater with this order. */
  const wait = (time: number, order: string) =>
    expect
      .poll(async () => {
        await page.clock.fastForward(time);
        return orders();
      })
      .toContain(order);

  await expect.poll(orders).toEqual(['/set']);
  // A computer that is shut down every day needs its update, too.
  await page.clock.fastForward(HALF_HOUR_MS);
  await expect.poll(orders).toContain('/silentcritical');
  const address = `${backend.url}/api/v1/versions/advanced_installer_configuration?organisation_id=1`;
  expect((await desktop.calls('updater')).at(-1)?.args?.at(-1)).toBe(address);

  await wait(HOUR_MS, '/justcheck');
  const settings = page.getByRole('button', { name: 'Settings' });
  await settings.click();
  const update = page.getByRole('button', { name: 'Update', exact: true });
  await expect(update).toBeHidden();
  await desktop.script('updater', [{ steps: [{ exit: 0 }] }]);
  // Each try moves the clock by another hour and gives the button one real second to appear.
  await expect(async () => {
    await page.clock.fastForward(HOUR_MS);
    await expect(update).toBeVisible({ timeout: 1000 });
  }).toPass();
  // A rule without steps never ends the updater, so it is still running when `pgrep` looks for it.
  await desktop.script('updater', [{ steps: [] }]);
  await update.click();
  await expect.poll(orders).toContain('/silentall');
  // The updater ends the client, and installs the update without it. The next start knows the newest version before it
  // has its texts.
  await page.route('**/assets/en-*.js', (route) => setTimeout(() => void route.continue(), 2000));
  // The wait begins before the reload, or the event could be missed.
  await Promise.all([page.waitForEvent('load'), reload(page)]);
  await expect(settings).toBeVisible();
  await expect(page.getByRole('button', { name: 'Install Update' })).toBeVisible();
  expect(await desktop.command('pgrep', '-f', 'updater /silentall')).not.toBe('');
});

test('the application runs no updater for an address that nobody has configured', async ({ desktop }) => {
  const page = await desktop.start({ system: 'windows' });
  const refusal = await page.evaluate(() => {
    const { programs } = (globalThis as unknown as { duruHost: DesktopApi }).duruHost;
    const args = ['/silentall', '-reducedgui', '-url', 'https://elsewhere.example/update'];
    // An error is turned into its message inside the page. If the start succeeded, the comparison
    // below would fail.
    return programs.start('updater', args).catch((error: Error) => error.message);
  });
  expect(refusal).toBe('updater is not started with these arguments');
});
