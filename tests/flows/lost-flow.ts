/*
 * Fails requests once per address and checks that the client still gets to its goal, either from
 * the first screen to a picture on the box or from a reload to the rooms. The failures are set up
 * before the load under test, so scripts and styles are hit as well as calls to the backend. The
 * steps then allow more time, or press a button again, as the client or the user has to repeat
 * what was lost.
 */
import type { Locator, Page } from '@playwright/test';
import { AMIRA, expect, PASSWORD, ROOM, shareButton, signIn, test } from './client.ts';

/** A lost request may hold the user up for this time at most. */
const TIMEOUT_MS = 10_000;

/** Presses a button again if nothing has happened, as people do. */
async function pressUntil(button: Locator, next: Locator) {
  // The whole block is repeated until it passes. The button is pressed only while the next element
  // is missing, because a second press after success could hit a screen that has already changed.
  await expect(async () => {
    if (!(await next.isVisible())) await button.click({ timeout: 1000 });
    await expect(next).toBeVisible({ timeout: 3000 });
  }).toPass({ timeout: TIMEOUT_MS });
}

/** Lets each address fail the first time that the page asks for it. */
async function loseEachOnce(page: Page, fail: 'lost' | 'refused') {
  const asked = new Set<string>();
  await page.route('**/*', async (route) => {
    const request = route.request();
    const { origin, pathname } = new URL(request.url());
    const address = `${request.method()} ${origin}${pathname}`;
    // The page can't repeat its own navigation, so that goes through. So do preflights, whose
    // failure would strike the real request a second time.
    if (asked.has(address) || request.isNavigationRequest() || request.method() === 'OPTIONS') return route.fallback();
    asked.add(address);
    // The header lets a page from another origin read the status 503. Without it, the refusal
    // would look like a lost connection, and both variants would test the same.
    return fail === 'lost'
      ? route.abort()
      : route.fulfill({ status: 503, headers: { 'Access-Control-Allow-Origin': '*' } });
  });
  return asked;
}

for (const fail of ['lost', 'refused'] as const) {
  test(`every request and every file may be ${fail} once, from the first screen to the first picture`, async ({
    page,
    box,
  }) => {
    const asked = await loseEachOnce(page, fail);
    await page.goto('/');
    const school = page.getByRole('button', { name: 'Harbourview School' });
    await expect(school).toBeVisible({ timeout: 2 * TIMEOUT_MS });
    const logIn = page.getByRole('button', { name: 'Log In', exact: true });
    await pressUntil(school, logIn);
    await pressUntil(logIn, page.getByLabel('Email'));
    await page.getByLabel('Email').fill(AMIRA);
    await page.getByLabel('Password').fill(PASSWORD);
    const filter = page.getByLabel('Room Filter');
    await pressUntil(page.getByRole('button', { name: 'Log In', exact: true }), filter);
    await filter.fill(ROOM.name);
    const room = page.getByRole('button', { name: ROOM.name }).first();
    await expect(room).toBeVisible({ timeout: TIMEOUT_MS });
    await room.dblclick();
    await expect(shareButton(page)).toBeEnabled({ timeout: TIMEOUT_MS });
    await shareButton(page).click();
    await expect.poll(() => [...box.room.receivers.values()][0]?.firstFrameAt, { timeout: TIMEOUT_MS }).toBeTruthy();
    // Guards against a test that passes because hardly anything was intercepted.
    expect(asked.size).toBeGreaterThan(40);
  });
}

test('whoever comes back sees the rooms, though every request and every file is lost once', async ({ page }) => {
  await signIn(page);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  // Signing in comes first and undisturbed. Only the return with a stored session has to cope with
  // the losses.
  const asked = await loseEachOnce(page, 'lost');
  await page.reload();
  await expect(page.getByLabel('Room Filter')).toBeVisible({ timeout: 2 * TIMEOUT_MS });
  // Addresses are recorded without their query and only once each. More than one entry therefore
  // means that the client asked for the rooms' files under different paths, not just again under
  // the same one.
  expect([...asked].filter((address) => address.includes('/assets/rooms-')).length).toBeGreaterThan(1);
});
