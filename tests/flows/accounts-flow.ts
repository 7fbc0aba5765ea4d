/*
 * Drives the client through the ways into and out of an account: guest codes, sign-up with
 * licence, a forgotten password and deletion. The tests act on the page as a user does and compare
 * what it shows with `backend.state.data`, which holds accounts, guests and mails, and with
 * `backend.log`, which lists the requests. `backend.faults.set` makes the requests of a path fail
 * or wait. A fault is cleared by a call without arguments, which has to come before the step that
 * is to succeed.
 */
import type { Page } from '@playwright/test';
import {
  AMIRA,
  anotherPage,
  chooseOrganisation,
  enterRoom,
  expect,
  isInSight,
  LAPTOP,
  logIn,
  logInAsGuest,
  openRoom,
  PASSWORD,
  ROOM,
  shareButton,
  signIn,
  test,
  ZOOMED,
} from './client.ts';

/**
 * Stands for "signed in" in these tests. Without `exact`, any heading that merely contains the
 * word would match too.
 */
const rooms = (page: Page) => page.getByRole('heading', { name: 'Rooms', exact: true });

test('a guest with a code comes to its school, and the room sees their name', async ({ page, backend, box }) => {
  await page.setViewportSize(ZOOMED);
  await page.goto('/');
  const guestLogin = page.getByRole('button', { name: 'Guest Login' });
  await expect(guestLogin).toBeVisible();
  await page.mouse.move(5, 150); // beside the list of schools, which scrolls, too
  // Scrolls and measures in one function, because `expect.poll` repeats it: each attempt turns the
  // wheel by another 100 pixels until the button is in sight. One turn wouldn't do, as `wheel`
  // doesn't wait for the scrolling to finish.
  const turnWheel = async () => {
    await page.mouse.wheel(0, 100);
    return guestLogin.evaluate(isInSight);
  };
  await expect.poll(turnWheel, 'the page scrolls').toBe(true);
  await page.setViewportSize(LAPTOP);
  await guestLogin.click();
  await logInAsGuest(page, 'ENDED1', 'Ms. Okafor');
  await expect(page.getByText('Sorry, this guest code is invalid or expired.')).toBeVisible();
  // The refused code must not cost the guest the name that was typed.
  await expect(page.getByLabel('Guest Name')).toHaveValue('Ms. Okafor');
  backend.faults.set({ path: 'guests/sign_in', status: 429 });
  await logInAsGuest(page, ' guest1 ', 'Ms. Okafor');
  // No message is expected for this status, so the log has to show that the refusal came. The
  // enabled field then shows that the form can be used again.
  await expect.poll(() => backend.log.entries.map(({ status }) => status)).toContain(429);
  await expect(page.getByLabel('Guest Name')).toBeEnabled();
  backend.faults.set();
  // Sends the form as it stands after the refusal. The code ` guest1 ` is still in it, so spaces
  // around a code and small letters must not matter.
  await page.getByLabel('Guest Name').press('Enter');
  await expect(rooms(page)).toBeVisible();
  await page.reload();
  box.room.set({ access_mode: 'open' });
  await openRoom(page);
  await shareButton(page).click();
  // Searches the displays as one JSON text, so the check doesn't depend on the field in which the
  // name stands.
  await expect.poll(() => JSON.stringify(box.room.displays)).toContain('Ms. Okafor');
});

test('a teacher invites a guest into the room, who must accept the licence once', async ({
  page,
  backend,
  baseURL,
  box,
  browser,
}) => {
  await enterRoom(page);
  await expect(page.getByRole('button', { name: 'Invite Guest' })).toBeEnabled();
  await page.getByRole('button', { name: 'Invite Guest' }).click();
  // One step of the slider adds half an hour: it starts at one hour, and the text then says 1 hour
  // 30 minutes.
  await page.getByRole('slider').press('ArrowRight');
  await expect(page.getByText('1 hour 30 minutes')).toBeVisible();
  await page.getByRole('button', { name: 'Create Guest Code' }).click();
  const code = await page.locator('[data-test-id=guestCode]').innerText();
  const invited = backend.state.data.guests.find((one) => one.code === code);
  expect(invited?.room_id).toBe('1');
  // Changes the backend's own record, so the guest counts as one who hasn't accepted the licence.
  // This must happen before the guest logs in. The fallback `{}` only satisfies the types, since
  // the line above fails already if there is no such guest.
  Object.assign(invited ?? {}, { eula: null });

  const guest = await anotherPage(browser, baseURL);
  await chooseOrganisation(guest, 'Larch & Lantern Studios');
  await guest.getByRole('button', { name: 'Log In As Guest' }).click();
  await logInAsGuest(guest, code, 'Noah');
  await guest.getByRole('button', { name: 'I Agree' }).click();
  // The guest needn't know where in the school the room is.
  await guest.getByRole('button', { name: ROOM.name }).dblclick();
  await expect(shareButton(guest)).toBeVisible();
  // The teacher's page is still in the room, so the guest's device has to come on top of it.
  expect(box.room.devices.size).toBeGreaterThan(1);
  await guest.goto('/');
  await expect(guest.getByRole('button', { name: 'I Agree' })).toHaveCount(0);
});

// `box` is named although the test doesn't use it: Playwright sets a fixture up only if the test
// asks for it.
test('a guest’s code tells its own end, also when the slider has moved since', async ({ page, box: _box }) => {
  await enterRoom(page);
  await page.getByRole('button', { name: 'Invite Guest' }).click();
  // Holds the request back while the slider moves to its end. The request has its duration by
  // then, but the page has no answer yet. A text that took the duration from the slider would now
  // name a wrong time.
  await page.route('**/guests*', async (route) => {
    await page.getByRole('slider').press('End');
    await route.continue();
  });
  // Fixes the time that the page reads, while its timers run on. From 10:00, the hour that the
  // slider starts with gives the expected 11:00 AM.
  await page.clock.setFixedTime('2030-01-07T10:00');
  await page.getByRole('button', { name: 'Create Guest Code' }).click();
  await expect(page.getByText('is valid until today at 11:00 AM')).toBeVisible();
});

test('a new user signs up, confirms the address and accepts the licence', async ({ page, backend }) => {
  await chooseOrganisation(page);
  await page.getByRole('button', { name: 'Sign Up' }).click();
  await page.getByLabel('Full Name').fill('Noah Lind');
  await page.getByLabel('Email').fill(AMIRA);
  // Without `exact`, this label would match "Repeat Password" as well, and Playwright refuses to
  // fill one of two fields.
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await page.getByLabel('Repeat Password').fill(PASSWORD);
  await page.getByLabel('Repeat Password').press('Enter');
  await expect(page.getByText('Email has already been taken')).toBeVisible();
  await expect(page.getByText('Please check all fields have been completed.')).toBeVisible();

  // A field that only takes e-mail addresses would rewrite the umlaut.
  const email = 'noah@münchen.example';
  await page.getByLabel('Email').fill(email);
  // The backend refuses the whole form, although the fields are fine.
  backend.faults.set({ path: 'POST users', status: 403 });
  await page.getByRole('button', { name: 'Sign Up' }).click();
  await expect(page.getByText('Sorry, an error occurred while signing up. Please try again.')).toBeVisible();
  // The hint about the fields belongs to the first attempt. It must go when the refusal names no
  // field.
  await expect(page.getByText('Please check all fields have been completed.')).toBeHidden();
  backend.faults.set();
  await page.getByRole('button', { name: 'Sign Up' }).click();
  await expect(page.getByText('Please open the link in the email we sent you')).toBeVisible();

  await page.getByRole('button', { name: 'Resend Confirmation Email' }).click();
  await page.getByLabel('Email').fill('nobody@harbourview.example');
  await page.getByRole('button', { name: 'Resend Confirmation Email' }).click();
  await expect(page.getByText('Email not found')).toBeVisible();
  // The space in front of the address must be dropped, as the list of recipients below shows.
  await page.getByLabel('Email').fill(` ${email}`);
  await page.getByRole('button', { name: 'Resend Confirmation Email' }).click();
  await expect(page.getByText('A confirmation email has been sent to')).toBeVisible();
  const { mails } = backend.state.data;
  // One mail comes from the sign-up and one from the second request for it. Neither the refused
  // sign-ups nor the unknown address has sent any.
  expect(mails.map(({ to }) => to)).toEqual([email, email]);
  // Opens the newest link beside the page, so the client stays where it is and isn't told of the
  // confirmation.
  await page.request.get(mails.at(-1)?.link ?? '');

  await page.getByRole('button', { name: 'Log In', exact: true }).click();
  // The page before this one has a Back button, too.
  await expect(page.getByLabel('Password')).toBeVisible();
  await page.getByRole('button', { name: 'Back' }).click();
  await logIn(page, email);
  backend.faults.set({ path: 'users/accept_eula', status: 502 });
  await page.getByRole('button', { name: 'I Agree' }).click();
  await expect(page.getByText('Sorry, something went wrong.')).toBeVisible();
  backend.faults.set();
  await page.getByRole('button', { name: 'I Agree' }).click();
  await expect(rooms(page)).toBeVisible();
  // A new start must lead straight to the rooms, without asking for the licence again.
  await page.goto('/');
  await expect(rooms(page)).toBeVisible();
});

test('whoever leaves the sign-up can sign in as somebody else, however late its answer comes', async ({
  page,
  backend,
}) => {
  await chooseOrganisation(page);
  await page.getByRole('button', { name: 'Sign Up' }).click();
  await page.getByLabel('Full Name').fill('Noah Lind');
  await page.getByLabel('Email').fill('noah@harbourview.example');
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await page.getByLabel('Repeat Password').fill(PASSWORD);
  backend.faults.set({ path: 'POST users', delay: 3000 });
  await page.getByLabel('Repeat Password').press('Enter');
  // Waits until the sign-up has reached the backend. If the user went back earlier, there might be
  // no late answer that could disturb the login.
  await expect.poll(() => backend.log.requests).toContain('POST users');
  await page.getByRole('button', { name: 'Back' }).click();
  await logIn(page, AMIRA);
  await expect(rooms(page)).toBeVisible();
});

test('a forgotten password is replaced by the link of an e-mail', async ({ page, backend }) => {
  await chooseOrganisation(page);
  await page.getByRole('button', { name: 'Log In', exact: true }).click();
  await page.getByRole('link', { name: 'Forgot Password?' }).click();
  await page.getByLabel('Email').fill(AMIRA);
  // The empty body gives the client no reason to show, so it has to use a text of its own.
  backend.faults.set({ path: 'users/password', status: 502, body: {} });
  await page.getByRole('button', { name: 'Reset Password' }).click();
  await expect(page.getByText('Sorry, something went wrong.')).toBeVisible();
  backend.faults.set();
  await page.getByRole('button', { name: 'Reset Password' }).click();
  await expect(page.getByText(`has been sent to ${AMIRA}.`)).toBeVisible();
  // Sets the new password through the link of the newest mail, without leaving the client's page.
  await page.request.post(backend.state.data.mails.at(-1)?.link ?? '', { form: { password: 'another-one' } });
  await page.getByRole('button', { name: 'Log In', exact: true }).click();
  await page.getByRole('button', { name: 'Back' }).click();
  await logIn(page, AMIRA, 'another-one');
  await expect(rooms(page)).toBeVisible();
});

test('a deleted account leaves nothing in the browser', async ({ page, backend }) => {
  await signIn(page);
  await expect(rooms(page)).toBeVisible();
  await page.goto('/pairing');
  await expect(page.getByText(/^\d{6}$/)).toBeVisible();
  await page.goto('/delete-account');
  const deleteButton = page.getByRole('button', { name: 'Delete My Account' });
  // The address must match exactly but for its case: a space at the end keeps the button disabled,
  // while capitals are accepted below.
  await page.getByLabel('Enter email address').fill(`${AMIRA} `);
  await expect(deleteButton).toBeDisabled();
  await page.getByLabel('Enter email address').fill(AMIRA.toUpperCase());
  await deleteButton.click();
  await expect(page.getByText('Your Duru account has been successfully deleted.')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
  expect(backend.state.data.accounts.map(({ user }) => user.email)).not.toContain(AMIRA);
  // Spreading `localStorage` copies its entries into a plain object, so that one search covers all
  // keys and values.
  const stored = await page.evaluate(() => JSON.stringify({ ...localStorage }));
  expect(stored).not.toMatch(/amira|harbourview|authenticated":{"/i);
});
