/*
 * Leads users through choosing a school, signing in, changing hands and signing out, and checks
 * what the client shows, stores, logs and requests on the way. A test typically sets a fault on
 * `backend.faults`, takes the step that should meet it, and lifts it with an empty `set()`; the
 * order matters, because a fault set too early would hit the steps that prepare the test.
 * `backend.log` tells what the client has asked, `backend.change` alters a record while the client
 * runs, and `backend.sync` counts or drops its live links. Page and backend move at their own
 * pace, so most checks poll or wait instead of looking once.
 */
import type { Page } from '@playwright/test';
import {
  AMIRA,
  BEN,
  chooseOrganisation,
  expect,
  logIn,
  logOut,
  openRoom,
  PASSWORD,
  shareButton,
  signIn,
  test,
} from './client.ts';
import { stored } from './stored.ts';

/**
 * Stands for "signed in" in many tests. Without `exact`, Playwright would also accept a heading
 * that merely contains the word.
 */
const rooms = (page: Page) => page.getByRole('heading', { name: 'Rooms', exact: true });

/** Hands the device over to a user of another organisation. */
async function handOver(page: Page) {
  // Signing out keeps the school chosen, so the next user, who belongs elsewhere, has to switch
  // before logging in.
  await logOut(page);
  // Names match by substring, so the cut-off word fits both spellings, "Organisation" and
  // "Organization".
  await page.getByRole('button', { name: 'Switch Organi' }).click();
  await page.getByRole('button', { name: 'Larch & Lantern Studios' }).click();
  await logIn(page, 'hana@larch.example');
  // Waiting for a group of the new user matters to the callers: they go on to check that the last
  // user's groups are gone, which would prove little while the new list is still missing.
  await expect(page.getByText('Fourth Floor')).toBeVisible();
}

test('a new user finds the school, signs in and is still signed in tomorrow', async ({ page, backend }) => {
  await page.goto('/');
  const schools = page.getByRole('button', {
    name: /School|Academy|College|Studios|Institute|Nursery|Sixth Form|Gymnasium/,
  });
  await expect(schools).toHaveCount(10);
  // The list grows when its end comes into view. Each round scrolls to the last school and counts
  // again, from 10 until at least 23. The loop has no limit of its own, so a list that stops
  // growing ends in the timeout of the test.
  for (let count = 10; count < 23; count = await schools.count()) await schools.last().scrollIntoViewIfNeeded();
  await expect(schools).toHaveCount(23);

  // A wrong password first: the refusal must leave the user in the password field, with nothing to
  // click before the next try.
  await signIn(page, AMIRA, 'guessed');
  await expect(page.getByText('Invalid email or password. Please try again.')).toBeVisible();
  await expect(page.getByLabel('Password'), 'ready for the next try').toBeFocused();
  // The click moves the focus to the button, so this second refusal shows that the client puts it
  // back into the field. The count of 1 further down shows that a repeated refusal doesn't pile up
  // notices.
  await page.getByRole('button', { name: 'Log In', exact: true }).click();
  await expect(page.getByLabel('Password'), 'also after a click on the button').toBeFocused();
  await expect(page.getByText('Invalid email or password. Please try again.')).toHaveCount(1);
  await page.getByLabel('Password').fill(PASSWORD);
  await page.getByLabel('Password').press('Enter');
  await expect(rooms(page)).toBeVisible();

  // Picks the requests that are made on behalf of a user. Each of them must name the user and
  // carry a token.
  const signedIn = backend.log.entries.filter(({ path }) =>
    /^(rooms|room_groups|messages|events|users\/identity)/.test(path),
  );
  expect(signedIn.every(({ headers }) => headers['x-user-email'] === AMIRA && 'x-user-token' in headers)).toBe(true);
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');
  const order = ['POST events/update_client', 'GET organisations/1', 'GET users/identity'];
  // Requests before the registration don't count, as the school may have been asked for earlier,
  // when it was chosen. `since` is used as an index into `log.entries` too, so both lists must run
  // in step.
  const since = backend.log.requests.indexOf(order[0] ?? '');
  const seen = backend.log.requests.slice(since);
  // A `Set` keeps the place of the first occurrence, so repeated requests do no harm: register,
  // school, register, identity becomes register, school, identity.
  expect([...new Set(seen.filter((request) => order.includes(request)))]).toEqual(order);
  // The client waits for the sync link before it loads the school, but no longer than a second.
  const [registered = 0, linked = 0, loaded = 0] = [order[0], 'GET sync/client/v1/live', order[1]].map((request) =>
    Date.parse(backend.log.entries[since + seen.indexOf(request ?? '')]?.time ?? ''),
  );
  // With the registration at 0 ms and the link at 300 ms, the school may load from 300 ms on. With
  // the link at 1500 ms, it may load from 1000 ms on.
  expect(Math.min(linked, registered + 1000)).toBeLessThanOrEqual(loaded);
  expect(await backend.sync.connections()).toBe(1);

  await page.reload();
  await expect(rooms(page)).toBeVisible();
  // The first reload shows that the sign-in outlasts the page. The second happens while the
  // backend is told to hang, and the page of the rooms must come up all the same.
  backend.faults.set({ path: '', hang: true });
  await page.reload();
  await expect(page.getByRole('button', { name: 'Room List' }).first()).toBeVisible();
});

test('signing out leaves the school and nothing of the user', async ({ page, backend }) => {
  await signIn(page);
  // Both waits make sure that there is something to remove. If the user signed out before the
  // token was stored, the last check would pass without proving anything.
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');
  await expect.poll(() => stored(page)).toContain('token-100');
  await logOut(page);
  await expect(page.getByRole('heading', { name: 'Harbourview School' })).toBeVisible();
  // Polled, because the storage may be emptied a moment after the sign-out shows on the screen. A
  // single hit of the pattern is enough to fail.
  await expect.poll(() => stored(page)).not.toMatch(/token-100|amira|"private"|BEGIN|"keyPair"/);
});

test('the console of a shared computer tells no password, token or code', async ({ page, backend, box }) => {
  box.door.roomCode = '4711';
  // An init script runs before the scripts of the page, so the recorder misses no early line. Each
  // value is turned into text at the moment of the call, so later changes to an object can't alter
  // what was said.
  await page.addInitScript(() => {
    const said: string[] = [];
    for (const level of ['debug', 'error', 'info', 'log', 'warn'] as const) {
      console[level] = (...values: unknown[]) => said.push(JSON.stringify(values));
    }
    // The list hangs on `window` so that `evaluate` can fetch it at the end. A new document would
    // start with an empty one.
    Object.assign(window, { said });
  });
  await signIn(page);
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');
  await openRoom(page);
  await page.getByLabel('Room Code', { exact: true }).fill('4711');
  await page.getByLabel('Room Code', { exact: true }).press('Enter');
  await expect(shareButton(page)).toBeVisible();
  const said = await page.evaluate(() => (window as unknown as { said: string[] }).said.join('\n'));
  // This line proves that the recorder works and that the client does log. If nothing had been
  // recorded, the two checks below would pass for the wrong reason.
  expect(said).toContain('currentUser =');
  // `JSON.stringify` adds the quotes, so the password counts where it is a whole value and not
  // where the same letters are part of a longer text.
  expect(said).not.toContain(JSON.stringify(PASSWORD));
  // The lookahead lets `auth_token":"REDACTED"` pass, while any other value after `auth_token":"`
  // fails. The room code is matched with its quotes, because the same digits may turn up inside a
  // longer number.
  expect(said).not.toMatch(/token-100|auth_token":"(?!REDACTED)|"4711"/);
});

test('the private key signs, but nobody can take it away', async ({ page, backend }) => {
  await signIn(page);
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');
  // If the test opened the database before the client, the client would find it empty for good.
  const names = () => page.evaluate(async () => (await indexedDB.databases()).map(({ name }) => name));
  await expect.poll(names).toContain('duru-identity');
  // Runs wholly inside the page, because `evaluate` hands back plain data and no usable
  // `CryptoKey`. It resolves with a word for each outcome, so a failing poll tells how far the
  // client got.
  const key = () =>
    page.evaluate(
      () =>
        new Promise<string>((resolve) => {
          // Without a version number, `open` takes the database as it stands and asks for no
          // upgrade.
          const opening = indexedDB.open('duru-identity');
          opening.onsuccess = () => {
            const db = opening.result;
            // The database can exist before its store does. A transaction on a missing store would
            // throw inside this handler, and the promise would never settle.
            if (!db.objectStoreNames.contains('keys')) return resolve('none yet');
            const request = db.transaction('keys').objectStore('keys').get('private');
            request.onsuccess = () => {
              const stored = request.result as CryptoKey | undefined;
              if (!stored) return resolve('none yet');
              // The browser refuses to export a key that was made as not extractable, and the
              // promise rejects. The type of such a key can still be read, so "refused, private"
              // also tells that the right half of the pair was tried.
              crypto.subtle.exportKey('pkcs8', stored).then(
                () => resolve('exported'),
                () => resolve(`refused, ${stored.type}`),
              );
            };
          };
        }),
    );
  await expect.poll(key).toBe('refused, private');
});

test('the list follows the backend, and a star tells the truth', async ({ page, backend }) => {
  await signIn(page);
  // The link must stand before the room is renamed. Otherwise the new name could arrive with an
  // ordinary first load, and the test would say nothing about changes.
  await expect.poll(() => backend.sync.connections()).toBe(1);
  await page.getByText('Science Wing').click();
  await expect(page.getByText('Chemistry Lab')).toBeVisible();
  await backend.change('rooms', '1', { name: 'Alchemy Lab' });
  await expect(page.getByText('Alchemy Lab')).toBeVisible();

  // A locator is resolved anew at each use, so `star` is whichever star comes first on the page at
  // that moment.
  const star = page.getByRole('button', { name: 'Favourite Room' }).first();
  // The backend refuses the change, so the star must not stay lit: after the error it has to read
  // "false" again. With the fault lifted, the same press must succeed.
  backend.faults.set({ path: 'PUT rooms', status: 503 });
  await star.click();
  await expect(page.getByText(/Sorry, an error occurred while favou?riting/)).toBeVisible();
  await expect(star).toHaveAttribute('aria-pressed', 'false');
  backend.faults.set();
  await star.click();
  await expect(star).toHaveAttribute('aria-pressed', 'true');
  const favourites = page.getByRole('region', { name: 'Favourite Rooms' });
  await expect(favourites).toContainText('Alchemy Lab');
  // Pressing the star in the list of favourites takes the room out of it. That `star` can still be
  // found afterwards shows that the press didn't open the room as well.
  await favourites.getByRole('button', { name: 'Favourite Room' }).click();
  await expect(favourites).not.toContainText('Alchemy Lab');
  await expect(star, 'the room was not entered').toHaveAttribute('aria-pressed', 'false');
});

test('a change that comes while the lists are loading is seen', async ({ page, backend }) => {
  // Holds back one of the two lists for 4 seconds, which leaves a gap in which the rooms have been
  // asked for but loading isn't complete.
  backend.faults.set({ path: 'GET room_groups', delay: 4000 });
  await signIn(page);
  await expect.poll(() => backend.sync.connections()).toBe(1);
  // Once `GET rooms` is logged, the answer with the old name may be on its way. A client that
  // ignored news while loading would then go on showing "Chemistry Lab".
  await expect.poll(() => backend.log.requests).toContain('GET rooms');
  await backend.change('rooms', '1', { name: 'Alchemy Lab' });
  await page.getByText('Science Wing').click();
  await expect(page.getByText('Alchemy Lab')).toBeVisible();
});

test('a change that comes while the link is down is seen once it is back', async ({ page, backend }) => {
  // The clock goes in before the client starts, so that its timers are the ones that `runFor`
  // moves ahead.
  await page.clock.install();
  await signIn(page);
  await expect.poll(() => backend.sync.connections()).toBe(1);
  await page.getByText('Science Wing').click();
  await expect(page.getByText('Chemistry Lab')).toBeVisible();
  backend.sync.drop();
  // The change must fall into a time without any link. If it came before the link was gone, the
  // client could still hear of it in the usual way.
  await expect.poll(() => backend.sync.connections()).toBe(0);
  await backend.change('rooms', '1', { name: 'Alchemy Lab' });
  // Each round moves the page 10 seconds ahead and then looks for half a second of real time. The
  // pauses before a new link obey the page's clock, but the answers of the backend need real time,
  // so several small steps do what one big jump might not.
  await expect(async () => {
    await page.clock.runFor(10_000);
    await expect(page.getByText('Alchemy Lab')).toBeVisible({ timeout: 500 });
  }).toPass();
});

test('a device that could not be registered at its first sign-in is so later, and then hears of changes', async ({
  page,
  backend,
}) => {
  // Set before the sign-in, so the first registration fails. The rooms must appear nevertheless.
  backend.faults.set({ path: 'POST events/update_client', status: 503 });
  await page.clock.install();
  // The school gets its alerts only now, so the client learns of them after its first attempt.
  await backend.change('organisations', '1', { enable_device_alerts: false });
  await chooseOrganisation(page);
  await backend.change('organisations', '1', { enable_device_alerts: true });
  await logIn(page, AMIRA);
  // The fault may be lifted only after the failed attempt. If it were lifted earlier, the first
  // registration could succeed and no second one would be needed.
  await expect.poll(() => backend.log.requests).toContain('POST events/update_client');
  await expect(rooms(page)).toBeVisible();
  backend.faults.set();
  // Gives the client a minute on its own clock in which to try again, now with a backend that
  // answers.
  await page.clock.runFor(60_000);
  // Each poll also moves the page 5 seconds ahead, so pauses between attempts don't have to be
  // waited out in real time.
  const link = async () => {
    await page.clock.runFor(5000);
    return backend.sync.connections();
  };
  await expect.poll(link).toBe(1);
});

test('a hundred changes at once are two questions to the backend', async ({ page, backend }) => {
  await signIn(page);
  await expect.poll(() => backend.sync.connections()).toBe(1);
  await page.getByText('Science Wing').click();
  // Forgets the questions of the sign-in, so that the counts below belong to the changes alone.
  backend.log.clear();
  // The changes start in the order of their index, 0 to 99, so "Lab 99" is the name that has to
  // remain.
  await Promise.all(Array.from({ length: 100 }, (_, index) => backend.change('rooms', '1', { name: `Lab ${index}` })));
  await expect(page.getByText('Lab 99')).toBeVisible();
  // Compares the whole request, so `GET rooms/1` doesn't count as `GET rooms`.
  const questions = (path: string) => backend.log.requests.filter((request) => request === `GET ${path}`).length;
  // The bound is looser than the title, because timing may split the changes into a few more
  // groups. One question for each change would make 100 and fail clearly.
  expect(questions('rooms')).toBeLessThan(10);
  // These pushes change nothing that can be seen, so the page can't tell when they have been dealt
  // with. The renamed room that follows serves as the mark: once it shows, the messages can be
  // counted.
  await Promise.all(Array.from({ length: 100 }, () => backend.sync.push('sync:messages')));
  await backend.change('rooms', '1', { name: 'Alchemy Lab' });
  await expect(page.getByText('Alchemy Lab')).toBeVisible();
  expect(questions('messages')).toBeLessThan(10);
});

test('nobody waits long at a door for a backend that hangs', async ({ page, backend }) => {
  backend.faults.set({ path: 'GET organisations', hang: true });
  await page.goto('/');
  await expect(page.getByText('Finding your organization...')).toBeVisible();
  // Lifted before the sign-in, which needs the list of schools. The second half of the test sets a
  // hang of its own.
  backend.faults.set();
  await signIn(page);

  backend.faults.set({ path: 'GET rooms/', hang: true });
  // Becomes true as soon as the request for room 1 fails or is cancelled, and `||=` keeps it true
  // whatever fails later.
  let isGivenUp = false;
  page.on('requestfailed', (request) => (isGivenUp ||= request.url().endsWith('/rooms/1')));
  await page.getByLabel('Room Filter').fill('Chemistry Lab');
  await page.getByRole('button', { name: 'Chemistry Lab' }).first().dblclick();
  await expect(page).toHaveURL(/room\/1$/);
  // The address has changed while the request was still open. So the client went to the room
  // without the answer, and not because it had run out of patience.
  expect(isGivenUp).toBe(false);
});

test('a backend that has forgotten this device gets to know it again', async ({ page, backend }) => {
  await signIn(page);
  await expect.poll(() => backend.sync.connections()).toBe(1);
  const { data } = backend.state;
  // The backend now knows no device. Dropping the link makes the client connect again, and only
  // then can it find out.
  data.clients = [];
  backend.sync.drop();
  // A client in the list again means that it has registered anew, without a reload or a new
  // sign-in.
  await expect.poll(() => data.clients.length).toBeGreaterThan(0);
  await expect.poll(() => backend.sync.connections()).toBe(1);
  await page.getByText('Science Wing').click();
  // A link that is counted might still be deaf, so a change has to come through it as well.
  await backend.change('rooms', '1', { name: 'Alchemy Lab' });
  await expect(page.getByText('Alchemy Lab')).toBeVisible();
});

test('a backend that hangs on one request never leaves a page without words', async ({ page, backend }) => {
  // Triples the timeout, because the loop goes through five complete sign-ins.
  test.slow();
  for (const path of ['proxy/mixpanel', 'organisations/1', 'room_groups', 'events/update_client', 'users/identity']) {
    // The list gives paths without methods, so the hang is set for both `GET` and `POST`.
    backend.faults.set({ path: `GET ${path}`, hang: true }, { path: `POST ${path}`, hang: true });
    await signIn(page);
    // The path is passed as the message, so that a failure names the request that held up the
    // page.
    await expect(rooms(page), path).toBeVisible();
    await logOut(page);
    // The sign-out leaves the school chosen. The next round has to start from the list of schools
    // again.
    await page.getByRole('button', { name: 'Switch Organi' }).click();
  }
});

test('the filter finds a school far down the list', async ({ page }) => {
  await page.goto('/');
  const filter = page.getByLabel('Organisation Search');
  // Small letters find "Riverside", so the filter ignores case. The misspelt word further down
  // finds nothing, so it doesn't guess.
  await filter.fill('riverside');
  await expect(page.getByRole('button', { name: 'Riverside Language School' })).toBeVisible();
  await filter.fill('riverslide');
  await expect(page.getByText('No results')).toBeVisible();
});

test('schools that could not be fetched join the list a little later', async ({ page, backend }) => {
  await page.goto('/');
  const schools = page.getByRole('button', {
    name: /School|Academy|College|Studios|Institute|Nursery|Sixth Form|Gymnasium/,
  });
  await expect(schools).toHaveCount(10);
  // The first ten schools were fetched with the same request. Without clearing the log, the poll
  // below would be content with that old entry, and the fault could be lifted before it had hit
  // anything.
  backend.log.clear();
  backend.faults.set({ path: 'GET organisations', status: 503 });
  await schools.last().scrollIntoViewIfNeeded();
  await expect.poll(() => backend.log.requests).toContain('GET organisations');
  backend.faults.set();
  // Nobody scrolls again, so the client itself must repeat the failed question: 10 schools and the
  // next 10 make 20.
  await expect(schools).toHaveCount(20);
});

test('a school that can’t be looked up is told, and can be searched for', async ({ page, backend }) => {
  await chooseOrganisation(page);
  // Set after the first choice of a school, so that it is the way back to the list that fails.
  backend.faults.set({ path: 'GET organisations', status: 500 });
  await page.getByRole('button', { name: 'Switch Organisation' }).click();
  // The mouse can't reach a notice that is disappearing, so this checks that the notice stays.
  await page.getByText('Failed to load organisations.').hover();
  backend.faults.set();
  const code = page.getByLabel('Organisation Code');
  await code.fill('harbourveiw');
  await code.press('Enter');
  await expect(page.getByText(/We couldn't find a matching organi[sz]ation/)).toBeVisible();
  // The mistyped code stays in the field, so users can correct a letter instead of typing it all
  // again.
  await expect(code).toHaveValue('harbourveiw');
});

test('whoever starts before the network lets them pass finds their school soon after', async ({ page, backend }) => {
  backend.faults.set({ path: 'GET organisations', status: 500 });
  await page.goto('/');
  await expect(page.getByText('Failed to load organisations.')).toBeVisible();
  backend.faults.set();
  // There is no reload and no press after the fault is lifted. The longer timeout leaves room for
  // the client's own pause before it asks again.
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible({ timeout: 15_000 });
});

test('a late answer for the last user reaches nobody', async ({ page, backend }) => {
  // Stays in force for the whole test, so that answers for the last user are still under way when
  // the device changes hands.
  backend.faults.set({ path: 'GET rooms', delay: 2000 });
  await signIn(page);
  await expect(rooms(page)).toBeVisible();
  // Sends one more question for the rooms just before the sign-out, so its answer comes too late
  // for the user who asked.
  await page.getByRole('button', { name: 'Refresh Room List' }).click();
  await handOver(page);
  await expect(page.getByText('Science Wing')).toBeHidden();

  // The tab still has the last user's rooms in its history.
  await page.evaluate(() => {
    // `pushState` alone fires no event. Together with the `popstate` below, it looks to the client
    // like a step through the history, without a new document that would clear its memory.
    history.pushState({}, '', '/home/rooms/room/1');
    dispatchEvent(new PopStateEvent('popstate', { state: {} }));
  });
  await expect(page.getByText('Something went wrong.')).toBeVisible();
  await expect(page.getByText('Chemistry Lab')).toBeHidden();
});

test('a colleague’s late answer neither holds up the next user nor stars their rooms', async ({ page, backend }) => {
  // Changes the account before the sign-in, so that the client loads a star that belongs to this
  // user alone.
  backend.state.data.accounts.find(({ user }) => user.email === AMIRA)?.favourites.add('9');
  await signIn(page);
  await expect(page.getByRole('region', { name: 'Favourite Rooms' })).toContainText('Library');
  let release = () => {};
  // The executor runs at once, so `release` is the real function before any request can reach the
  // route below.
  const isReleased = new Promise<void>((resolve) => (release = resolve));
  // The pattern fits the list, `/rooms?`, and the star, `/rooms/1/favourite`. Only the requests
  // with the first user's address in the header are held; those of the next user go straight
  // through, so any delay for them would be the client's doing.
  await page.route(/\/rooms(\?|\/1\/favourite)/, async (route) => {
    if (route.request().headers()['x-user-email'] === AMIRA) await isReleased;
    await route.continue();
  });
  // The waits begin before the clicks, because a request that leaves earlier would be missed.
  const asks = Promise.all([page.waitForRequest(/\/rooms\?/), page.waitForRequest(/\/favourite$/)]);
  await page.getByRole('button', { name: 'Refresh Room List' }).click();
  await page.getByLabel('Room Filter').fill('Chemistry Lab');
  const star = page.getByRole('button', { name: 'Favourite Room' });
  await star.click();
  // Both requests are under way before the sign-out. If one were sent later, it wouldn't be an
  // answer for a user who has left.
  const requests = await asks;
  await logOut(page);
  await logIn(page, BEN);
  await page.getByLabel('Room Filter').fill('Library');
  // The first user's answers are still held here, so the next user gets a list of their own
  // without waiting for them.
  await expect(star).toHaveAttribute('aria-pressed', 'false');
  release();
  // Both late answers must have arrived completely before the stars are checked again. Otherwise
  // the checks could pass before the client had a chance to get it wrong.
  for (const request of requests) await (await request.response())?.finished();
  // The field still holds "Library". The shorter "Libr" changes the filter, so the star is looked
  // up in a fresh result.
  for (const name of ['Libr', 'Chemistry']) {
    await page.getByLabel('Room Filter').fill(name);
    await expect(star).toHaveAttribute('aria-pressed', 'false');
  }
});

test('whoever is signed out by the backend is told so', async ({ page, backend }) => {
  const [school] = backend.state.data.organisations;
  const [account] = backend.state.data.accounts;
  // The setting has to be there before the client loads the school. The fallback `{}` is for the
  // type checker, as the first entry of a list may be missing.
  Object.assign(school ?? {}, { enable_logout_on_unauthorized: true });
  await signIn(page);
  await expect.poll(() => backend.sync.connections()).toBe(1);
  // A new token in the account puts the one that the client holds out of date, as if the backend
  // had ended the session.
  await backend.change('users', account?.user.id ?? '', { auth_token: 'renewed' });
  // The notice stays long enough to be read, so it also shows on the next screens.
  await logIn(page, AMIRA);
  await expect(page.getByLabel('Email')).toBeHidden();
  // `isVisible` looks once and doesn't wait, so the notice must still be on the screen at this
  // very moment, after the next sign-in.
  expect(await page.getByText('You have been logged out').isVisible()).toBe(true);
});

for (const [answer, status] of [
  ['a yes', 200],
  ['a no', 503],
] as const) {
  test(`${answer} to a sign-in that was given up is nothing to the next user`, async ({ page, backend }) => {
    // The status is added only for the refusal. For 200, the spread of `false` adds nothing, and
    // the backend gives its ordinary answer 4 seconds late.
    backend.faults.set({ path: 'POST users/sign_in', delay: 4000, ...(status === 503 && { status }) });
    const late = page.waitForResponse((response) => response.url().endsWith('sign_in') && response.status() === status);
    await signIn(page);
    await expect.poll(() => backend.log.requests).toContain('POST users/sign_in');
    // The delay was meant for the first user's request. Once that has reached the backend, the
    // fault is lifted, so the second user is answered at once.
    backend.faults.set();
    await page.goBack();
    await logIn(page, BEN);
    await expect(rooms(page)).toBeVisible();
    await late;
    // The settings show who the client believes is signed in. The reload then shows that the
    // stored sign-in has survived, too.
    await page.getByRole('button', { name: 'Settings' }).click();
    await expect(page.getByText(BEN)).toBeVisible();
    await page.reload();
    await expect(rooms(page)).toBeVisible();
  });
}

test('a tab that has waited shows what belongs to whoever is signed in by then', async ({ context, backend }) => {
  // Both tabs come from one context, because they must share the storage and the lock, and the
  // first has to be closed while the second lives on.
  const first = await context.newPage();
  await signIn(first);
  await expect(rooms(first)).toBeVisible();
  const second = await context.newPage();
  await second.goto('/');
  await expect(second.getByText('can only be run in a single tab')).toBeVisible();
  await handOver(first);
  // The second tab is to show the new user's list from the storage, so that list has to be there
  // before the first tab closes.
  await expect.poll(() => stored(first)).toContain('room_groups');
  // Covers both `rooms` and `room_groups`. With the backend refusing them, what the second tab
  // shows can't be a fresh answer, and a list that it had kept from the earlier user would be
  // noticed.
  backend.faults.set({ path: 'GET room', status: 503 });
  await first.close();
  await expect(second.getByText('Fourth Floor')).toBeVisible();
  await expect(second.getByText('Science Wing')).toBeHidden();
});

test('a link into another school asks to sign out first', async ({ page }) => {
  await signIn(page);
  await expect(rooms(page)).toBeVisible();
  // The name contains markup on purpose. It must appear letter by letter: if the page treated it
  // as HTML, the text with the visible `<i>` would not be found.
  await page.goto(`/switch/join-room/${encodeURIComponent('Stonefield <i>Academy')}`);
  await expect(page.getByText('you need to log in to "Stonefield <i>Academy" to join your room')).toBeVisible();
  // Going back declines the switch, and the user must still be signed in.
  await page.getByRole('button', { name: 'Back' }).click();
  await expect(rooms(page)).toBeVisible();

  await page.goto('/switch/select-org/Stonefield');
  await expect(page.getByText('Please log out if you wish to continue and log in to "Stonefield".')).toBeVisible();
  await page.getByRole('button', { name: 'Log Out' }).click();
  await expect(page.getByRole('heading', { name: 'Harbourview School' })).toBeVisible();
});

test('an address behind the sign-in waits for it, but not for the next user', async ({ page }) => {
  await chooseOrganisation(page);
  // Nobody is signed in yet, so the client shows the sign-in and has to remember the address for
  // afterwards.
  await page.goto('/home/messages');
  await expect(page.getByRole('button', { name: 'Log In', exact: true })).toBeVisible();
  await logIn(page, AMIRA);
  await expect(page).toHaveURL(/\/home\/messages$/);
  await page.goto('/');
  await logOut(page);
  await expect(page.getByRole('button', { name: 'Log In', exact: true })).toBeVisible();
  // The step back leads to a page of the user who has just left. It must end at the sign-in, and
  // the address must not be kept for the next user, who lands on the rooms.
  await page.goBack();
  await expect(page.getByRole('button', { name: 'Log In', exact: true })).toBeVisible();
  await logIn(page, BEN);
  await expect(rooms(page)).toBeVisible();
});
