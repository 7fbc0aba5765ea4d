/*
 * Signs users in through the pages of outside providers, which open in a popup, and checks that
 * the client copes with refusals, hangs, closed windows and answers from the wrong place. A test
 * chooses a school, presses "Log In", gets the popup from `popupAfter`, and picks a person there
 * with `signInAs`; the result then shows on the page that opened the popup. Faults are often set
 * between opening the popup and picking the person, so that they hit the sign-in and not the way
 * to it. Before each test `window.open` is replaced, so that a popup without a press fails as it
 * would for a user.
 */
import type { Page } from '@playwright/test';
import { chooseOrganisation, expect, logOut, signInAs, test } from './client.ts';

// Browsers open one popup for each press. With a test driver they open all popups, because each check of the page
// counts as a press.
test.beforeEach(({ page }) =>
  page.addInitScript(() => {
    // Keeps the real function, bound to `window`, since the name is overwritten a few lines below.
    const open = window.open.bind(window);
    let isPressed = false;
    // Capturing on the window comes before the handlers of the page, so the press is already noted
    // when one of them calls `window.open`.
    addEventListener('click', () => (isPressed = true), { capture: true });
    window.open = (...popup) => {
      const wasPressed = isPressed;
      // Each press pays for one popup. A second call after the same click finds `false` and gets
      // `null`, which is also what a browser returns for a blocked popup.
      isPressed = false;
      return wasPressed ? open(...popup) : null;
    };
  }),
);

const rooms = (page: Page) => page.getByRole('heading', { name: 'Rooms', exact: true });

/** Calls `press`, and resolves with the popup that this opens. */
async function popupAfter(page: Page, press: () => Promise<unknown>) {
  // Starts to wait before the press. If the press came first, the popup could open before anyone
  // listened for it.
  const [popup] = await Promise.all([page.waitForEvent('popup'), press()]);
  return popup;
}

const pressLogIn = (page: Page) =>
  popupAfter(page, () => page.getByRole('button', { name: 'Log In', exact: true }).click());

/**
 * Returns once the person is picked in the popup. What follows on the page differs between
 * schools, so the callers check it themselves.
 */
async function signInAt(page: Page, school: string, person: string) {
  await chooseOrganisation(page, school);
  await signInAs(await pressLogIn(page), person);
}

/**
 * The type only names the test. It is the school that decides which provider opens, and the person
 * must be known there.
 */
const WAYS: [type: string, school: string, person: string][] = [
  ['google', 'Ashdown Primary School', 'Aldo Finch'],
  ['classlink', 'Birchwood College', 'Bea Marsh'],
  ['mylogin', 'Dovecote Nursery', 'Edda Roy'],
];

for (const [type, school, person] of WAYS) {
  test(`${type}: whoever signs in at the school's provider comes to the list of rooms`, async ({ page }) => {
    await signInAt(page, school, person);
    await expect(rooms(page)).toBeVisible();
  });
}

test('clever: whoever works at two schools of a district chooses one first', async ({ page }) => {
  await signInAt(page, 'Cedar Hill School', 'Dora Pell');
  // The sign-in began at another school of the same district, so the chosen school must replace
  // the one from the start.
  await page.getByRole('button', { name: 'Cedar Vale School' }).click();
  await expect(rooms(page)).toBeVisible();
});

test('clever: the schools of the district come also when the first question for them fails', async ({
  page,
  backend,
}) => {
  await chooseOrganisation(page, 'Cedar Hill School');
  const popup = await pressLogIn(page);
  // Set while the popup is open: the school has already been chosen, so the fault hits the
  // question for the schools of the district.
  backend.faults.set({ path: 'organisations', status: 502 });
  await signInAs(popup, 'Dora Pell');
  // The field for the code shows that the client has reached the choice of a school, though the
  // schools are still missing. They must then come without a press.
  await expect(page.getByLabel('Organisation Code')).toBeVisible();
  backend.faults.set();
  await expect(page.getByRole('button', { name: 'Cedar Vale School' })).toBeVisible();
  // The failed question must be repeated as it was, for the district. A school from outside it
  // would mean that the client had asked for the whole list.
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeHidden();
});

test('clever: without an id for the next step, users sign in anew, also when they leave before the schools come', async ({
  page,
  backend,
}) => {
  // Lets the backend answer, but passes on just one field of the body, with the original status
  // and headers. So the client learns the district and gets nothing with which to finish the
  // sign-in later.
  await page.route('**/users/sign_in', async (route) => {
    const response = await route.fetch();
    const { search_clever_district_id } = (await response.json()) as Record<string, unknown>;
    await route.fulfill({ response, json: { search_clever_district_id } });
  });
  await chooseOrganisation(page, 'Cedar Hill School');
  const first = await pressLogIn(page);
  backend.faults.set({ path: 'organisations', status: 502 });
  await signInAs(first, 'Dora Pell');
  await expect(page.getByLabel('Organisation Code')).toBeVisible();
  // Leaves while the schools still can't be fetched. The next sign-in must not be disturbed by
  // what this one left behind.
  await page.goBack();
  const second = await pressLogIn(page);
  backend.faults.set();
  await signInAs(second, 'Dora Pell');
  await page.getByRole('button', { name: 'Cedar Vale School' }).click();
  // The check is in the helper: it waits for a popup. If the client tried to go on without a new
  // sign-in, none would open, and the test would time out.
  await pressLogIn(page);
});

test('clever: whoever has chosen a school can still go back while the backend hangs', async ({ page, backend }) => {
  await signInAt(page, 'Cedar Hill School', 'Dora Pell');
  await expect(page.getByRole('button', { name: 'Cedar Vale School' })).toBeVisible();
  backend.faults.set({ path: 'users/sign_in', hang: true });
  // The first sign-in has left the same request in the log. Without clearing, the poll below would
  // not wait for the one that hangs.
  backend.log.clear();
  await page.getByRole('button', { name: 'Cedar Vale School' }).click();
  await expect.poll(() => backend.log.requests).toContain('POST users/sign_in');
  await page.getByRole('button', { name: 'Back' }).click();
  await page.getByRole('button', { name: 'Switch Organi' }).click();
  // This school lies outside the district, so the list is the full one again, and the abandoned
  // sign-in no longer narrows it.
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
});

test('saml: the provider hears of the sign-out, which ends also when its page never answers', async ({
  page,
  backend,
}) => {
  await signInAt(page, 'Brightwater Institute', 'Carl Odum');
  await expect(rooms(page)).toBeVisible();
  // With slow answers, the little time for the logout must not go to another question.
  backend.faults.set({ path: 'url_blocklist', delay: 5000 }, { path: 'users/saml_logout', hang: true });
  const logout = await popupAfter(page, () => logOut(page));
  await expect(page.getByRole('heading', { name: 'Brightwater Institute' })).toBeVisible({ timeout: 6000 });
  // Looks once, without waiting: when the page shows the school again, the client must already
  // have closed the window.
  expect(logout.isClosed()).toBe(true);
  const asked = backend.log.entries.find(({ path }) => path === 'users/saml_logout/6');
  // The provider needs the index of the session to know which of its sessions is to end.
  expect(asked?.query).toHaveProperty('session_index');
});

test('saml: whoever leaves while their account is being deleted is signed out all the same', async ({
  page,
  backend,
}) => {
  await signInAt(page, 'Brightwater Institute', 'Carl Odum');
  await expect(rooms(page)).toBeVisible();
  await page.goto('/delete-account');
  const email = backend.state.data.accounts.find(({ user }) => user.name === 'Carl Odum')?.user.email ?? '';
  await page.getByLabel('Enter email address').fill(email);
  // Two seconds are enough to press "Cancel" while the request is still on its way.
  backend.faults.set({ path: 'users/delete_account', delay: 2000 });
  await page.getByRole('button', { name: 'Delete My Account' }).click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  // Cancelling comes too late to stop the deletion. The client must still take note of the answer,
  // report it and sign the user out.
  await expect(page.getByText('Your Duru account has been successfully deleted.')).toBeVisible();
  await expect(rooms(page)).toBeHidden();
});

test('whoever closes the page is back at the start; after a refusal it opens by a press', async ({ page, backend }) => {
  await chooseOrganisation(page, 'Ashdown Primary School');
  const closed = await pressLogIn(page);
  // Closing the window gives no answer at all, so the client has to notice by itself and offer the
  // sign-in again.
  await closed.close();
  await expect(page.getByRole('heading', { name: 'Ashdown Primary School' })).toBeVisible();

  const refused = await pressLogIn(page);
  backend.faults.set({ path: 'users/sign_in', status: 500 });
  await signInAs(refused, 'Aldo Finch');
  await expect(page.getByText('Something went wrong. Please try again.')).toBeVisible();
  backend.faults.set();
  // After the refusal, this press must open a new window. The replaced `window.open` would return
  // `null` if the client tried it without one.
  const popup = await pressLogIn(page);
  await signInAs(popup, 'Aldo Finch');
  await expect(rooms(page)).toBeVisible();
});

test('an answer counts only from the window that the client has opened, and only from the backend', async ({
  page,
  backend,
}) => {
  await chooseOrganisation(page, 'Ashdown Primary School');
  const popup = await pressLogIn(page);
  // Has the shape of a real answer, so that the client can turn it down only for where it comes
  // from.
  const forged = { message: 'google-login', data: { auth_type: 'google', code: 'forged' } };
  // The first attempt has the right origin but the wrong window: a frame inside the page that
  // shows an address of the backend.
  await page.evaluate((src) => {
    const frame = document.createElement('iframe');
    frame.src = src;
    document.body.append(frame);
  }, `${backend.url}/api/v1/url_blocklist`);
  // The main frame is number 0, the new one number 1. It exists before it has loaded, and a
  // message sent too early would not carry the backend's origin.
  await expect.poll(() => page.frames().at(1)?.url()).toContain(backend.url);
  await page
    .frames()
    .at(1)
    ?.evaluate((message) => parent.postMessage(message, '*'), forged);
  const providerPage = popup.url();
  // The second attempt is the reverse: the window that the client opened, but showing the client's
  // own address, so the origin is wrong.
  await popup.goto(page.url());
  await popup.evaluate((message) => (opener as Window).postMessage(message, '*'), forged);

  // The same window goes back to the provider. The real answer must still count, so the messages
  // before it must not have ended the wait.
  await popup.goto(providerPage);
  await signInAs(popup, 'Aldo Finch');
  await expect(rooms(page)).toBeVisible();
  const tries = backend.log.entries.filter(({ path }) => path === 'users/sign_in');
  // One request for the whole test: the forged code was not even sent to the backend to be refused
  // there.
  expect(tries).toHaveLength(1);
  expect(JSON.stringify(tries)).not.toContain('forged');
});
