import { enterRoom, signIn } from './client.ts';
import { expect, shareButton, test as base } from './desktop.ts';
import { raiseLockdown, withoutAlerts } from './emergencies.ts';

/** For the browser, the client and its backend are in the Internet then, and the boxes in the school's own network. */
const SPACES = '--ip-address-space-overrides=127.0.0.1/32=public,127.0.0.0/8=local';
const ACCESS = 'local-network-access';

/** A browser that asks whether the page may reach the boxes. It needs a window for its question. */
const test = base.extend({
  context: async ({ baseURL, display, launchOptions, playwright }, use) => {
    const browser = await playwright.chromium.launch({
      ...launchOptions,
      args: [...(launchOptions.args ?? []), SPACES],
      env: { ...process.env, DISPLAY: display },
      executablePath: process.env.CHROMIUM,
      headless: false,
    });
    const context = await browser.newContext({ baseURL });
    await context.clearPermissions();
    await use(context);
    await browser.close();
  },
});

test('whoever keeps the browser from the boxes learns what to press, and then gets in', async ({
  box: _box,
  context,
  page,
}) => {
  await enterRoom(page);
  await expect(page.getByRole('heading', { name: 'Unable to connect to Chemistry Lab' })).toBeVisible();
  await expect(page.getByText('If your browser asks')).toBeVisible();
  await context.grantPermissions([]);
  await expect(page.getByText('switch on "Local network"')).toBeVisible();
  await context.grantPermissions([ACCESS]);
  await expect(shareButton(page)).toBeVisible();
});

test('an alarm reaches the displays although the browser’s question was answered late', async ({
  backend,
  box,
  context,
  page,
}) => {
  await withoutAlerts(backend);
  await signIn(page);
  await page.getByRole('button', { exact: true, name: 'Emergency' }).click();
  await raiseLockdown(page);
  // The Science Wing has four rooms, and the only box is in this one.
  const missing = (count: number) => page.getByText(`Displays that haven't confirmed this: ${count} of 4`);
  await expect(missing(4)).toBeVisible();
  expect(box.room.state.emergency).toBeNull();
  await context.grantPermissions([ACCESS]);
  await expect.poll(() => box.room.state.emergency?.message).toContain('Lockdown');
  await expect(missing(3)).toBeVisible();
  await expect(missing(4)).toBeHidden();
});
