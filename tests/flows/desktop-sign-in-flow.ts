/*
 * Checks what the desktop client allows a page on which people sign in: no picture of the screen,
 * no window without a click, no trace of the last user and no blocked address. The provider's page
 * is a popup of the client's page, and scripts run inside it to try these things.
 */
import type { Page } from '@playwright/test';
import { expect, logOut, signInAs, test } from './desktop.ts';

/** Opens the page of the school's identity provider. */
async function openProvider(page: Page) {
  const popup = page.context().waitForEvent('page');
  await page.getByRole('button', { name: 'Log In', exact: true }).click();
  return popup;
}

test('no page on which people sign in photographs the screen, or opens windows by itself', async ({ desktop }) => {
  const page = await desktop.start();
  await page.getByRole('button', { name: 'Ashdown Primary School' }).click();
  const provider = await openProvider(page);
  // Turns both outcomes into a string, because a rejected promise would make evaluate throw
  // instead of returning the error's name.
  const capture = () =>
    navigator.mediaDevices.getDisplayMedia({ video: true }).then(
      () => 'a picture',
      ({ name }: Error) => name,
    );
  expect(await provider.evaluate(capture)).toBe('NotAllowedError');

  // The provider's page opens an empty page, and a page that its script has made. These may not capture the screen,
  // either.
  for (const address of ['', 'blob:']) {
    const [popup] = await Promise.all([
      page.context().waitForEvent('page'),
      provider.evaluate((kind) => {
        const content = new Blob(['<title>Sign in</title>'], { type: 'text/html' });
        // The empty string stays empty and opens an empty page; the other value is replaced by the
        // address of the page made here.
        open(kind && URL.createObjectURL(content));
      }, address),
    ]);
    expect(await popup.evaluate(capture), address).toBe('NotAllowedError');
    await popup.close();
  }
  // A browser lets scripts open windows for some seconds after a user's action, so the attempt
  // waits 6 seconds. A blocked open returns null.
  const opened = () =>
    provider.evaluate(() => new Promise((resolve) => setTimeout(() => resolve(open('') !== null), 6000)));
  expect(await opened()).toBe(false);
});

test('the provider forgets who has signed in, and leads to no page that the school forbids', async ({
  backend,
  desktop,
}) => {
  const page = await desktop.start();
  await page.getByRole('button', { name: 'Ashdown Primary School' }).click();
  const provider = await openProvider(page);
  await provider.evaluate(() => {
    document.cookie = 'who=aldo; path=/sign-in; max-age=99999';
    localStorage.setItem('who', 'aldo');
  });
  await signInAs(provider, 'Aldo Finch');
  await expect(page.getByRole('heading', { name: 'Rooms', exact: true })).toBeVisible();
  expect((await page.context().cookies()).map(({ name }) => name)).not.toContain('who');

  backend.faults.set({ path: 'url_blocklist', status: 200, body: { blocklist: ['/casino'] } });
  await logOut(page);
  const another = await openProvider(page);
  expect(await another.evaluate(() => localStorage.getItem('who'))).toBeNull();
  const closed = another.waitForEvent('close');
  // The capital letter differs from the blocked path, so the comparison has to ignore case.
  await another.evaluate(() => location.assign('/Casino'));
  await closed;
  await expect(page.getByText('Sorry, an error occurred while attempting to log in.')).toBeVisible();
});
