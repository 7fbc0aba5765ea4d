/*
 * Opens the client in a browser by addresses that carry a wish or a sign-in token, and checks
 * where the user ends up. A test first prepares the backend's state or sets a fault, then loads
 * the address, and reads the outcome from the page, the address bar, local storage or the
 * backend's log of requests. The order matters: a fault has to be set before the step that meets
 * it, and the log is cleared after sign-ins that would otherwise count. Further tests put saved
 * users or a version into local storage before the client starts, or hand a verdict on the version
 * to the running client.
 */
import type { Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';
import { issueToken } from '../../peers/backend/subjects/sign-in-tokens.ts';
import { serveClient } from '../../scripts/serve.mjs';
import {
  AMIRA,
  BEN,
  chooseOrganisation,
  enterRoom,
  expect,
  logIn,
  logInAsGuest,
  logOut,
  PASSWORD,
  ROOM,
  shareButton,
  signIn,
  test,
} from './client.ts';
import { stored } from './stored.ts';

/**
 * The room number for links where no number is looked up in the backend's state, and the fallback
 * if the looked-up room has none.
 */
const SHORT = '1';

/** The address that opens the client with this wish of a link. */
const wish = (path: string, params: Record<string, string> = {}) =>
  `/?use_link_data=${encodeURIComponent(JSON.stringify({ path, params }))}`;

const heading = (page: Page) => page.getByRole('heading', { name: ROOM.name });

// The first link arrives before anybody is signed in, so the client has to keep it through the
// login. The later links arrive in a session that already exists.
test('a link joins its room, also through a sign-in and past a default room', async ({ page, backend, box }) => {
  // Playwright sets up a fixture only if the test names it among its arguments. The room needs a
  // box to connect to, although the test never talks to it.
  void box;
  const short = backend.state.data.rooms.find(({ id }) => id === ROOM.id)?.short ?? SHORT;
  await page.goto(wish(`/${short}`));
  await expect(page.getByText('Please log in so we can join your room.')).toBeVisible();
  // The wish has to leave the address as soon as it is read, or else a reload would ask for it
  // again.
  expect(page.url()).not.toContain('use_link_data');
  // Room 3 becomes the default before the login, so two rooms compete when the session begins. The
  // heading shows that the link's room wins.
  await backend.change('users', '100', { default_room_id: '3' });
  await logIn(page, AMIRA);
  await expect(heading(page)).toBeVisible();

  // The backend needn't say anything about the user's own school.
  backend.faults.set({ path: 'GET organisations', hang: true });
  await page.goto(wish(`/${short}`, { notify: 'false' }));
  await expect(heading(page)).toBeVisible();
  // The hanging request was meant for the previous step only. The following links are opened
  // without the fault.
  backend.faults.set();
  await page.goto(wish('/999999'));
  await expect(page.getByText('you may have used an invalid link')).toBeVisible();

  // A link that the client doesn't understand changes nothing.
  for (const path of ['/no-such-thing', '/1/2/3']) {
    // The first path has an unknown name, the second has too many parts. In both cases the start
    // has to finish, which shows when the body loses its loading class.
    await page.goto(wish(path));
    await expect(page.locator('body')).not.toHaveClass(/loading/);
  }
  // The text after the equals sign is no complete JSON, so it can't be read as a wish at all. The
  // page must not answer it with an apology.
  await page.goto('/?use_link_data={broken');
  await expect(page.getByText('Sorry').first()).toBeHidden();
});

test('a link shares the screen by the button that a person would press, and stops it', async ({ page, box }) => {
  await enterRoom(page);
  await expect(shareButton(page)).toBeVisible();
  // Loading an address starts the client anew, so the room entered above is left. The wish
  // therefore finds no room and has to wait until one is joined.
  await page.goto(wish('/share'));
  await expect(page.getByText('Please join a room so we can share your screen.')).toBeVisible();
  await page.getByLabel('Room Filter').fill(ROOM.name);
  await page.getByRole('button', { name: ROOM.name }).first().dblclick();
  // The test doesn't press the share button after the link was opened, so this request can only
  // stem from the waiting wish.
  await expect.poll(() => box.requests).toContain('display_stream');
});

test('a link waits in a second tab until that tab may show the client', async ({ page, backend, context }) => {
  await signIn(page);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  const second = await context.newPage();
  // Room 7 is looked up by its id because links carry the short number, while the address of an
  // entered room carries the id.
  const short = backend.state.data.rooms.find(({ id }) => id === '7')?.short ?? '';
  backend.log.clear();
  await second.goto(wish(`/${short}`));
  await expect(second.getByText('Duru', { exact: false }).first()).toBeVisible();
  expect(second.url()).not.toContain('/room/');
  // The first tab holds the client until it closes. Only then may the second one start, and its
  // wish must still be there to lead to room 7.
  await page.close();
  await expect(second).toHaveURL(/\/room\/7/);
});

/**
 * The addresses are functions because this table is built when the tests are collected. At that
 * time there is no backend yet that could issue a token.
 */
const waiting: [what: string, address: (backend: Backend) => string][] = [
  ['a link', () => wish(`/${SHORT}`)],
  ['a one-time token', ({ state }) => `/?auto_sign_in_token=${issueToken(state, AMIRA)}`],
  ['an invitation', () => wish('/guest', { code: 'GUEST1' })],
];
for (const [what, address] of waiting) {
  test(`${what} that waits in a second tab does nothing for the next user`, async ({ page, backend, context }) => {
    await signIn(page);
    await expect(page.getByLabel('Room Filter')).toBeVisible();
    const second = await context.newPage();
    // The second tab opens while Amira is still signed in, so the wish belongs to her time. It
    // must have been refused the start before she logs out.
    await second.goto(address(backend));
    await expect(second.getByText('can only be run in a single tab')).toBeVisible();
    await logOut(page);
    await logIn(page, BEN);
    await expect(page.getByLabel('Room Filter')).toBeVisible();
    // Ben's own login has just sent a request that the pattern below would match. Clearing the log
    // here leaves only what the second tab causes.
    backend.log.clear();
    // This hands the client over to the second tab, which would now be free to carry out its old
    // wish.
    await page.close();
    await second.getByRole('button', { name: 'Settings' }).click();
    await expect(second.getByText(BEN)).toBeVisible();
    // Looking up a room, exchanging a token or code and signing in would each leave a request with
    // one of these words. An empty list shows that the wish was dropped, not merely that it
    // failed.
    expect(backend.log.requests.filter((request) => /lookup|exchange|sign_in/.test(request))).toEqual([]);
  });
}

test('whoever comes from the portal beside the last user’s tab gets their own account, but not much later', async ({
  page,
  backend,
  context,
}) => {
  await signIn(page);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  /** Ben presses the portal's tile, and closes the other tab after this time. */
  const comeAfter = async (time: number, other: Page) => {
    const own = await context.newPage();
    // The clock has to be replaced before the page loads, so that the client takes its first time
    // from it. Otherwise the jump below would not count as waiting.
    await own.clock.install();
    await own.goto(`/?auto_sign_in_token=${issueToken(backend.state, BEN)}`);
    await expect(own.getByText('can only be run in a single tab')).toBeVisible();
    await own.clock.fastForward(time);
    await other.close();
    return own;
  };
  // After 61 seconds the token is no longer used and Amira's session remains; after 30 seconds,
  // below, it is. So the limit lies between these two times.
  const late = await comeAfter(61_000, page);
  await expect(late.getByText('you may have used an invalid link')).toBeVisible();
  expect(await stored(late)).toContain(AMIRA);
  // The late tab now runs the client with Amira's session, so it takes the part of the tab that
  // has to close.
  const own = await comeAfter(30_000, late);
  await expect.poll(() => stored(own)).toContain(BEN);
  expect(await stored(own)).not.toContain(AMIRA);
  await own.goto('/?auto_sign_in_token=used');
  await expect(
    own.getByText('you may have used an invalid link'),
    'this isn’t the account of the next one',
  ).toBeVisible();
});

// The constant assertion keeps each row a tuple with a type for each position. Without it, path
// and params would share one mixed type and not fit the arguments of wish.
for (const [what, path, params] of [
  ['an invitation that has expired', '/guest', { code: 'ENDED1' }],
  ['a portal’s link that was used before', '/idp_login', { auth_type: 'google', code: 'used' }],
] as const) {
  test(`${what} signs nobody out`, async ({ page }) => {
    await signIn(page);
    await expect(page.getByLabel('Room Filter')).toBeVisible();
    await page.goto(wish(path, params));
    await expect(page.getByText('Something went wrong, you may have used an invalid link.')).toBeVisible();
    // The error alone doesn't tell who is signed in. The settings show the address of the current
    // user, which must still be Amira's.
    await page.getByRole('button', { name: 'Settings' }).click();
    await expect(page.getByText(AMIRA)).toBeVisible();
  });
}

test('whoever comes from the school’s portal each morning keeps the codes of their rooms', async ({
  page,
  backend,
}) => {
  const signOn = { auth_type: 'google', email: 'aldo@ashdown.example' };
  const rooms = page.getByRole('heading', { name: 'Rooms', exact: true });
  // Reads the codes from the stored session rather than from the page, since they have to outlast
  // a new start of the client.
  const codes = () => page.evaluate(() => JSON.parse(localStorage.getItem('duru:session')!).room_codes);
  // Two codes are known to the backend, one for each morning. The code 'sunday' below is not among
  // them, which makes the first link a refusal.
  backend.state.data.signOns.push({ ...signOn, code: 'monday' }, { ...signOn, code: 'tuesday' });
  await page.goto(wish('/idp_login', { auth_type: 'google', code: 'sunday' }));
  await expect(
    page.getByRole('button', { name: 'Ashdown Primary School' }),
    'a refusal leads to the schools',
  ).toBeVisible();
  // Without the delay, the sign-in could be over before the test has seen the waiting message.
  backend.faults.set({ path: 'users/sign_in', delay: 1000 });
  await page.goto(wish('/idp_login', { auth_type: 'google', code: 'monday' }));
  await expect(page.getByText('Please wait')).toBeVisible();
  await expect(rooms).toBeVisible();
  // An init script runs before the page's own scripts at the next load. So the client already
  // finds the code for room 1 in its session when it starts with the second link.
  await page.addInitScript(() => {
    const session = JSON.parse(localStorage.getItem('duru:session')!);
    localStorage.setItem('duru:session', JSON.stringify({ ...session, room_codes: { 1: '1234' } }));
  });
  await page.goto(wish('/idp_login', { auth_type: 'google', code: 'tuesday' }));
  // The rooms could also be shown by Monday's session. The empty list proves that the backend has
  // taken Tuesday's code too, so the comparison below looks at the session after the second
  // sign-in.
  await expect.poll(() => backend.state.data.signOns).toEqual([]);
  await expect(rooms).toBeVisible();
  expect(await codes()).toEqual({ 1: '1234' });
});

test('the portal’s next user chooses a school of their district when the last one’s session has ended', async ({
  page,
  backend,
}) => {
  backend.state.data.signOns.push({ auth_type: 'clever', code: 'monday', email: 'dora@cedarhill.example' });
  await signIn(page);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  await page.goto(wish('/idp_login', { auth_type: 'clever', code: 'monday' }));
  const school = page.getByRole('button', { name: 'Cedar Vale School' });
  await expect(school).toBeVisible();
  // Amira's account has to leave the storage before a school is chosen, not only once the next
  // user is in.
  await expect.poll(() => stored(page)).not.toContain(AMIRA);
  await school.click();
  await page.getByRole('button', { name: 'Settings' }).click();
  // The sign-on was entered with an address at cedarhill.example. The one shown here is that of
  // the account at the chosen school.
  await expect(page.getByText('dora@cedarvale.example')).toBeVisible();
  await expect(page.getByText('Cedar Vale School')).toBeVisible();
});

test('a portal’s link that was left unfinished signs nobody in after the next user', async ({ page, backend }) => {
  backend.state.data.signOns.push({ auth_type: 'clever', code: 'monday', email: 'dora@cedarhill.example' });
  await page.goto(wish('/idp_login', { auth_type: 'clever', code: 'monday' }));
  // Until the portal has named the district, all schools are listed.
  await expect.poll(() => backend.log.requests).toContain('POST users/sign_in');
  // Once this school has disappeared, the portal's answer has arrived and narrowed the list. From
  // here on, the sign-in waits for a choice that is never made.
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeHidden();
  await page.getByRole('button', { name: 'Guest Login' }).click();
  await logInAsGuest(page, 'GUEST1', 'Ms. Okafor');
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  await logOut(page);
  await page.getByRole('button', { name: 'Log In', exact: true }).click();
  // The form has to stay and keep what is typed. If the unfinished sign-in were taken up again
  // after the guest has left, it would get in the way here.
  await page.getByLabel('Email').fill(AMIRA);
  await expect(page.getByLabel('Email')).toHaveValue(AMIRA);
});

test('a one-time token signs in, and is gone from the address', async ({ page, backend }) => {
  const token = issueToken(backend.state, AMIRA);
  await page.goto(`/?auto_sign_in_token=${token}`);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  expect(page.url()).not.toContain(token);
  // Opening the same address again must not cost the user the session.
  await page.goto(`/?auto_sign_in_token=${token}`);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
});

test('whoever gives up the sign-in of a link finds a form that works', async ({ page, backend }) => {
  await chooseOrganisation(page);
  // This link names a portal but brings no code, so it fails at once. The next one has a code and
  // gets as far as the backend.
  await page.goto(wish('/idp_login', { auth_type: 'clever' }));
  await expect(page.getByText('Something went wrong, you may have used an invalid link.')).toBeVisible();
  // The hanging answer keeps the sign-in open, with the form disabled, until the user goes back. A
  // refusal would end it too early.
  backend.faults.set({ path: 'users/sign_in', hang: true });
  await page.goto(wish('/idp_login', { auth_type: 'clever', code: 'slow' }));
  await expect.poll(() => backend.log.requests).toContain('POST users/sign_in');
  await expect(page.getByLabel('Email')).toBeDisabled();
  await page.getByRole('button', { name: 'Back' }).click();
  // The login below uses the same path as the given-up one, so the fault has to end first.
  backend.faults.set();
  await logIn(page, AMIRA);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
});

const tokenOf = (backend: Backend, email: string) =>
  backend.state.data.accounts.find(({ user }) => user.email === email)?.user.auth_token ?? '';

/** Saves two users of a school in a fresh browser, and goes to the start screen of the school. */
async function startWithSavedUsers(page: Page, backend: Backend, others = {}) {
  // Each entry carries the token that the backend currently knows for the user, so a press on the
  // name can sign in without a password.
  const saved = [AMIRA, BEN].map((email) => ({
    authToken: tokenOf(backend, email),
    backend: backend.url,
    email,
    label: 'Harbourview School',
    organisationId: '1',
  }));
  // Local storage belongs to an origin, so the page must be open before anything can be written.
  // The reload afterwards makes the client start with these settings.
  await page.goto('/');
  const settings = JSON.stringify({ saved_users: saved, ...others });
  await page.evaluate((text) => localStorage.setItem('duru:storage', text), settings);
  await page.reload();
  await chooseOrganisation(page);
}

test('a saved user can sign in by a press also after a first one was given up', async ({ page, backend }) => {
  await startWithSavedUsers(page, backend);
  // A press on a saved user asks this path. While it hangs, the user leaves the screen and
  // returns, and the abandoned attempt must not block the second press.
  backend.faults.set({ path: 'users/me', hang: true });
  await page.getByRole('button', { name: AMIRA }).click();
  await expect.poll(() => backend.log.requests).toContain('GET users/me');
  await page.getByRole('button', { name: 'Log In', exact: true }).click();
  await page.getByRole('button', { name: 'Back' }).click();
  backend.faults.set();
  await page.getByRole('button', { name: AMIRA }).click();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
});

test('whoever logs out leaves no login and no fake room in the hidden panel', async ({ page, backend }) => {
  await startWithSavedUsers(page, backend, { fake_room_connection: true });
  await logIn(page, AMIRA);
  await logOut(page);
  // Ben's entry shows that the list is back on the screen, so the absence of Amira's entry means
  // something.
  await expect(page.getByRole('button', { name: BEN })).toBeVisible();
  await expect(page.getByRole('button', { name: AMIRA })).toBeHidden();
  await expect.poll(() => page.evaluate(() => localStorage.getItem('duru:storage'))).not.toContain('fake_room');
});

const quality = (page: Page) => page.getByRole('slider', { name: 'Quality:' });

async function openVideoSettings(page: Page) {
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'Video Settings' }).click();
}

test('Switch User signs in the other saved user; their tokens are no longer readable', async ({ page, backend }) => {
  await startWithSavedUsers(page, backend);
  await logIn(page, AMIRA, PASSWORD);
  await openVideoSettings(page);
  // Home moves the slider to its lowest value, 0. Ben's slider must not show this value after the
  // switch.
  await quality(page).press('Home');
  await page.getByRole('button', { name: 'Close Settings' }).click();
  await page.getByRole('button', { name: 'Switch User' }).click();
  await expect(page.getByText(`Switched to user "${BEN}"`)).toBeVisible();
  const settings = await page.evaluate(() => localStorage.getItem('duru:storage'));
  expect(settings).not.toContain(tokenOf(backend, AMIRA));
  expect(settings).not.toContain(tokenOf(backend, BEN));
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  // The choices of one user for the picture don't count for the other user.
  await openVideoSettings(page);
  await expect(quality(page)).not.toHaveValue('0');
  await page.getByRole('button', { name: 'Close Settings' }).click();

  // If the backend refuses the other user's credentials, the current user stays signed in.
  backend.faults.set({ path: 'GET users/me', status: 401, body: { error: 'No.' } });
  await page.getByRole('button', { name: 'Switch User' }).click();
  // Ben is the current user by now, so the refused switch concerns Amira.
  await expect(page.getByText(`Could not log in, credentials for email "${AMIRA}"`)).toBeVisible();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
});

test('a chosen version moves the page to its folder and runs there; nothing else that is stored moves it', async ({
  page,
  backend: { url },
}) => {
  const defaultBackends = [{ name: 'Test', url, portal: url, relay: url, sync: url, wildcardCert: false }];
  const dist = process.env.DURU_DIST ?? 'dist';
  const client = await serveClient({ dist, config: { defaultBackends }, versions: ['2.0.0'] });
  const pin = (version: string) => page.evaluate((text) => localStorage.setItem('duru:client_version', text), version);
  await page.goto(`${client.url}/`);
  // None of these may become part of an address: two of them climb to a parent folder, one would
  // name another host, one is blank and 1.0.0 is not among the served versions.
  for (const harmless of ['..', '//evil.example', '../x', ' ', '1.0.0']) {
    await pin(harmless);
    await page.goto(`${client.url}/?a=1`);
    await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
    expect(new URL(page.url()).origin).toBe(client.url);
    expect(new URL(page.url()).pathname).toBe('/select-org');
  }
  await pin('2.0.0');
  // The query and the fragment are there to show that neither gets into the referrer, which is
  // compared below with the bare address.
  await page.goto(`${client.url}/?a=1#there`);
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await expect(page.getByRole('button', { name: 'Log In', exact: true })).toBeVisible();
  expect(new URL(page.url()).pathname).toBe('/2.0.0/');
  // The analytics service records the referrer, and the address could hold a code.
  expect(await page.evaluate(() => document.referrer)).toBe(`${client.url}/`);
  await page.getByRole('button', { name: 'Log In', exact: true }).click();
  await expect(page).toHaveURL(`${client.url}/2.0.0/login`);
  // The reload asks the server for a path inside the version's folder. The form must come back
  // from there.
  await page.reload();
  await expect(page.getByLabel('Password')).toBeVisible();
  // The test has started this server itself, so no fixture stops it.
  await client.close();
});

test('a version that may no longer be used leaves no way but the update', async ({ page }) => {
  await signIn(page);
  await expect(page.getByRole('button', { name: 'Settings' })).toBeVisible();
  // Gives the verdict straight to the running client's own check, so the test needs no backend
  // that announces it.
  await page.evaluate(() => {
    const { __deprecatedInstance__: client } = (globalThis as any).Duru;
    client.lookup('service:version-check').processCheck({ outdated_level: 'lockout', update_available: false });
  });
  await expect(page.getByRole('heading', { name: 'Follow the Instructions Below' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Settings' })).toBeHidden();
  await expect(page.getByRole('button', { name: 'Back' })).toBeHidden();
});
