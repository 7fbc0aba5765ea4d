/** The first morning after the holidays: what the device has stored is old, and the backend is overloaded. */
import type { Page } from '@playwright/test';
import type { Fault } from '../../peers/backend/index.ts';
import { chooseOrganisation, expect, logInAsGuest, openRoom, shareButton, signIn, test } from './client.ts';

const DAY_MS = 24 * 3_600_000;
const teacher = (page: Page) => signIn(page);

async function guest(page: Page) {
  await chooseOrganisation(page);
  await page.getByRole('button', { name: 'Log In As Guest' }).click();
  await logInAsGuest(page, 'GUEST1', 'Ms. Okafor');
}

/**
 * Each case signs in, lets this many days pass and then loads the page again under the fault. The
 * fault comes without a path, because the test sets the same one for all cases.
 */
const mornings: [what: string, enter: typeof teacher, days: number, fault: Omit<Fault, 'path'>][] = [
  ['a teacher can work though a proxy hides that the backend is down', teacher, 8, { page: 'hidden', status: 502 }],
  ['a guest can work though a proxy hides that the backend is down', guest, 8, { page: 'hidden', status: 502 }],
  ['a teacher can work though a proxy answers with a page of its own', teacher, 8, { page: 'readable' }],
  ['a teacher can work though each answer takes six seconds', teacher, 8, { delay: 6000 }],
  ['keys that are too old still open a room while there are too many requests', teacher, 32, { status: 429 }],
  ['keys that are too old still open a room while nobody can read the answers', teacher, 32, { page: 'hidden' }],
];
for (const [what, enter, days, fault] of mornings) {
  test(`after the holidays, ${what}`, async ({ page, backend, box }) => {
    // Counts requests for an identity that have got an answer, even a failed one. Those without a
    // status are left out.
    const identities = () => backend.log.entries.filter(({ path, status }) => path.endsWith('/identity') && status);
    box.door.asksForSignature = true;
    await enter(page);
    // The device needs an identity and a list of rooms from the good days before these can grow
    // old, so both are awaited before the fault begins.
    await expect.poll(identities).toHaveLength(1);
    await expect(page.getByText('Science Wing')).toBeVisible();
    backend.faults.set({ path: '', ...fault });
    // Moves the clock of the page alone; the test's own `Date.now()` stays as it is.
    await page.clock.setSystemTime(Date.now() + days * DAY_MS);
    await page.reload();
    await openRoom(page);
    await expect(shareButton(page)).toBeVisible();
    await expect(page.getByText('Sorry, your session has expired. Please log in again.')).toBeHidden();

    // When the backend is well again, the client gets a new identity, and boxes accept that, too.
    backend.faults.set();
    // Without this, the identity from the first sign-in would still be in the log and could
    // satisfy the check for status 200.
    backend.log.clear();
    await page.reload();
    await expect.poll(() => identities().map(({ status }) => status)).toContain(200);
    await page.reload();
    await expect(shareButton(page)).toBeVisible();
  });
}

test('after the holidays, whoever starts before the network is there stays signed in', async ({ page, backend }) => {
  await teacher(page);
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');
  await expect(page.getByText('Science Wing')).toBeVisible();
  await page.clock.setSystemTime(Date.now() + 8 * DAY_MS);
  await page.route(`${backend.url}/**`, (route) => route.abort());
  // Waits for the failure of a HEAD request, which shows that the client has tried the backend in
  // vain. The listener has to exist before the reload.
  const isAsked = page.waitForEvent('requestfailed', (request) => request.method() === 'HEAD');
  await page.reload();
  await isAsked;
  // Forgets the request from the sign-in, and does so while the network is still cut, so that no
  // new request is lost. The page isn't loaded again after this: the client has to ask by itself.
  backend.log.clear();
  await page.unrouteAll();
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');
  await expect(page.getByText('Science Wing')).toBeVisible();
  await expect(page.getByText('Sorry, your session has expired. Please log in again.')).toBeHidden();
});

test('after the holidays, a box gets a new identity with the first signature', async ({ page, backend, box }) => {
  box.door.asksForSignature = true;
  await teacher(page);
  await openRoom(page);
  await expect(shareButton(page)).toBeVisible();
  // Reads the latest handshake. If the reload brought no new one, this would return the old
  // identity again, and the last check would fail.
  const identity = () => box.log.findLast(({ name }) => name === 'handshake')?.data.identity;
  const old = identity();
  // While the client waits for this answer, it doesn't renew its identity by itself.
  backend.faults.set({ path: 'events/update_client', delay: 5000 });
  await page.clock.setSystemTime(Date.now() + 8 * DAY_MS);
  await page.reload();
  await expect(shareButton(page)).toBeVisible();
  expect(identity()).not.toEqual(old);
});
