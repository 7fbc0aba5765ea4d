/*
 * Follows the set-up of new displays: a technician picks a profile, types the code that a display
 * shows, answers questions about its room and waits for approval. `enterCode` leads a test up to
 * the point where the code is sent, and `choose` answers the questions that have a list. The tests
 * then compare the page with `display_activations` and the request log of the simulated backend.
 * Faults and aborted requests stand for a backend that refuses and a network that is gone. The
 * last test is about boxes that wait in the browser's storage for their report.
 */
import type { Page } from '@playwright/test';
import { activate } from '../../peers/backend/subjects/activation.ts';
import { AMIRA, BEN, button, expect, signIn, test } from './client.ts';

/** Tara is a technician. She belongs to two locations: Ground Floor and Science Wing. */
const TARA = 'tara@harbourview.example';

const heading = (page: Page, name: string) => page.getByRole('heading', { name });
/**
 * The list is found by its exact name, the option by a part of its name. The part must fit one
 * option only, or Playwright refuses the click.
 */
async function choose(page: Page, list: string, option: string) {
  await page.getByRole('combobox', { name: list, exact: true }).click();
  await page.getByRole('option', { name: option }).click();
}

/** Signs in, chooses a profile, and enters the code that the display shows. */
async function enterCode(page: Page, profile: string, code = 'M3TB', email = TARA) {
  await signIn(page, email);
  await button(page, 'Installation').click();
  await page.getByRole('button', { name: profile }).click();
  // Types without choosing a field, so the page itself must have put the focus into the first one.
  // The small letters must reach the backend as capitals: `m3tb` is stored as `M3TB`.
  await page.keyboard.type(code.toLowerCase());
  // The focus moves on once the code is complete. Enter has to wait for this, or it would be
  // pressed in one of the fields.
  await expect(page.getByRole('button', { name: 'Next' })).toBeFocused();
  await page.keyboard.press('Enter');
}

test('a display gets its room as soon as an administrator has let it in', async ({ page, backend }) => {
  await enterCode(page, 'New rooms by location');
  await choose(page, 'Location', 'Science Wing');
  // The spaces must be gone when the name reaches the backend, which is to store `Microscopy`.
  await page.getByLabel('Room Name').fill('  Microscopy ');
  await button(page, 'Common Area').click();
  await button(page, 'Next').click();
  await expect(heading(page, 'Waiting for approval...')).toBeVisible();

  const { data } = backend.state;
  const location = {
    room_configuration: 'new_room_with_group',
    room_group_id: '4',
    room_name: 'Microscopy',
    room_type: 'common_area',
  };
  // Nobody typed this address. It shows that the activation belongs to the display with the code
  // M3TB.
  const mac_address = '02:00:00:01:00:02';
  await expect.poll(() => data.display_activations).toHaveLength(1);
  expect(data.display_activations[0]).toMatchObject({ code: 'M3TB', display_activation_profile_id: '3', mac_address });
  expect(data.display_activations[0]?.location).toEqual(location);

  // The installer walks through a place without a network.
  let lost = 0;
  const question = /activation_status/;
  // Aborting gives the client no answer at all, unlike a fault, which answers with a status. Other
  // requests still get through.
  await page.route(question, (route) => {
    lost += 1;
    return route.abort();
  });
  // At least three questions must get lost, which proves that the client goes on asking after a
  // failure.
  await expect.poll(() => lost).toBeGreaterThan(2);
  await page.unroute(question);
  const display = data.new_displays.find(({ code }) => code === 'M3TB');
  if (!display) throw new Error('The display is gone.');
  // Plays the administrator's part: the approval takes place in the backend, and the page must
  // find it out by asking.
  activate(backend.state, display);
  await expect(heading(page, 'Your display is activated!')).toBeVisible();
  // However often the client has asked for the status, it may report the activation only once.
  expect(backend.log.requests.filter((one) => one === 'POST boxes/activation_audit')).toHaveLength(1);
  await button(page, 'Activate another display').click();
  await expect(page.getByRole('textbox').first()).toHaveValue('');
  await button(page, 'Next').click();
  await expect(page.getByText('Please enter your 4-digit code')).toBeVisible();
  await button(page, 'Home').click();
  await page.getByText('Science Wing').click();
  await expect(page.getByText('Microscopy')).toBeVisible();
});

test('a technician can set up displays also when the first question for the profiles fails', async ({
  page,
  backend,
}) => {
  // Must be set before the login, so that the client's first question for the profiles meets it.
  // Once the fault is cleared, opening the installation has to be enough to ask again, without a
  // reload.
  backend.faults.set({ path: 'box_setup/profiles', status: 503 });
  await signIn(page, TARA);
  await expect(page.getByText('Failed to fetch profiles.')).toBeVisible();
  backend.faults.set();
  await button(page, 'Installation').click();
  await expect(page.getByRole('button', { name: 'Corridor displays' })).toBeVisible();
});

test('what the backend says about a refused code stands on the page', async ({ page, backend }) => {
  await enterCode(page, 'Corridor displays', 'ZZZZ');
  await expect(heading(page, 'Unable to activate display')).toBeVisible();
  await expect(page.getByText('No display shows the code ZZZZ.')).toBeVisible();

  // Starts from the page that shows a result, as only there is the button for another display.
  const enterAgain = async (code: string) => {
    await button(page, 'Activate another display').click();
    await page.keyboard.type(code);
    await button(page, 'Next').click();
  };
  await enterAgain('P9XC');
  await expect(
    page.getByText('The activation could not be auto approved, please contact your IT admin.'),
  ).toBeVisible();
  // Here the question for the status gets an answer, an error. That ends the wait at once, whereas
  // the client keeps asking while the network is gone.
  backend.faults.set({ path: 'GET boxes/activation_status', status: 500 });
  await enterAgain('K7QA');
  await expect(heading(page, 'Unable to activate display')).toBeVisible();
  await button(page, 'Choose a different profile').click();
  await expect(heading(page, 'Select Your Profile')).toBeVisible();
  // Three codes were entered, but just one activation may be stored.
  expect(backend.state.data.display_activations.map(({ location }) => location)).toEqual([
    { room_configuration: 'new_room_with_default_name' },
  ]);
});

test('Back after an activation without questions leads to the next code, and activates nothing again', async ({
  page,
  backend,
}) => {
  await enterCode(page, 'Corridor displays', 'K7QA');
  await expect(heading(page, 'Your display is activated!')).toBeVisible();
  await page.goBack();
  await expect(page.getByRole('textbox')).toHaveCount(4);
  // Backspace moves the focus to the field before, which is full here. What the user types next goes into the first
  // empty field.
  await page.keyboard.type('K7X');
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Backspace');
  await page.keyboard.type('QA');
  // The two Backspaces together must remove one letter: K7X becomes K7, Q goes into the third
  // field and A into the fourth. If they removed two, A would end up in the third field and the
  // fourth would stay empty.
  await expect(page.getByRole('textbox').nth(3)).toHaveValue('A');
  // Still the one report from before going back.
  expect(backend.log.requests.filter((one) => one === 'POST boxes/activation_audit')).toHaveLength(1);
});

test('an administrator without a location reads what is missing', async ({ page, backend }) => {
  const account = backend.state.data.accounts.find(({ user }) => user.email === AMIRA);
  // Has to happen before the login, so that the client gets the user without locations.
  if (account) account.user.member_room_group_ids = [];
  await enterCode(page, 'New rooms by location', 'M3TB', AMIRA);
  await expect(page.getByText('There is no location that you belong to.')).toBeVisible();
});

test('an approval that stays out for a minute ends on a page of its own', async ({ page, backend }) => {
  // Must come before the page loads, so that the client's timers run on this clock and a minute
  // can pass quickly.
  await page.clock.install();
  await enterCode(page, 'Corridor displays');
  await expect(heading(page, 'Waiting for approval...')).toBeVisible();
  const questions = () => backend.log.requests.filter((one) => one === 'GET boxes/activation_status').length;
  for (let count = 1; count <= 60; count++) {
    // Lets each question reach the backend before the next second passes. The count may be ahead,
    // because the installed clock also runs on by itself, so the check asks for at least `count`.
    // After the sixtieth question one more second passes, and the client must give up without
    // asking again.
    await expect.poll(questions, { intervals: [10] }).toBeGreaterThanOrEqual(count);
    await page.clock.runFor(1000);
  }
  await expect(heading(page, 'Activation timed out')).toBeVisible();
  expect(questions()).toBe(60);
});

test('a room of another location never stands in the list', async ({ page, backend }) => {
  await enterCode(page, 'Replacement displays');
  const rooms = page.getByRole('combobox', { name: 'Room', exact: true });
  // Starts listening before the location is chosen and is awaited only later, so the delayed
  // answer can't be missed.
  const slowly = page.waitForResponse(/assignable\?room_group_id=4/);
  backend.faults.set({ path: 'GET rooms/assignable', delay: 1500 });
  await choose(page, 'Location', 'Science Wing');
  await expect(rooms).toBeDisabled();
  await expect(rooms).toContainText('Loading Rooms...');
  backend.faults.set();
  await choose(page, 'Location', 'Ground Floor');
  // The answer for Science Wing arrives after Ground Floor was chosen. Only from here on can the
  // list show whether that late answer has replaced the right rooms.
  await slowly;
  await rooms.click();
  await expect(page.getByRole('option')).toHaveText(['Room 12', 'Room 14']);
  await page.getByRole('option', { name: 'Room 14' }).click();

  // The client has fetched these rooms already, when the page opened.
  backend.log.clear();
  await choose(page, 'Location', 'Other Rooms');
  // Room 14 was chosen a moment ago. Another location must discard it, so there is nothing to go
  // on with.
  await expect(page.getByRole('button', { name: 'Next' })).toBeDisabled();
  await choose(page, 'Room', 'Music Room');
  expect(backend.log.requests).not.toContain('GET rooms/assignable');

  backend.faults.set({ path: 'GET rooms/assignable', status: 500 });
  await choose(page, 'Location', 'Science Wing');
  await expect(page.getByText('An error occurred')).toBeVisible();
  backend.faults.set();
  await button(page, 'Retry').click();
  await choose(page, 'Room', 'Physics Lab');
  await button(page, 'Next').click();
  await expect
    .poll(() => backend.state.data.display_activations.map(({ location }) => location))
    .toEqual([{ room_configuration: 'existing_room', room_id: '8' }]);
});

test('whoever gets stuck finds a way on', async ({ page, backend }) => {
  const [first] = backend.state.data.display_activation_profiles;
  if (!first) throw new Error('There is no profile.');
  // Changed before the login, so that the client receives the profile with this type. Choosing it
  // below must lead to an error page with a way out.
  first.profile_type = 'projector';
  await enterCode(page, 'Replacement displays');
  // The reload empties the page's memory, yet Back must still lead step by step to the list of
  // profiles.
  await page.reload();
  await button(page, 'Back').click();
  await button(page, 'Back').click();
  await page.getByRole('button', { name: first.name }).click();
  await expect(page.getByText('Sorry, something went wrong')).toBeVisible();
  await button(page, 'Home').click();
  await expect(page.getByText('Science Wing')).toBeVisible();
});

test('only those who may set devices up get past the first page', async ({ page }) => {
  await signIn(page, BEN);
  await expect(page.getByText('Science Wing')).toBeVisible();
  // Goes to the address directly, since a user without the right must be stopped there too.
  await page.goto('/box-setup/display_activation_code');
  await expect(heading(page, 'Access denied')).toBeVisible();
  await button(page, 'Home').click();
  await expect(page.getByText('Science Wing')).toBeVisible();
});

test('boxes whose report is refused for good don’t lead each start to their page', async ({ page, backend }) => {
  await signIn(page);
  await expect(page.getByText('Science Wing')).toBeVisible();
  // Store boxes as a phone does before its restart. Their profile was deleted since then. On this page no client
  // overwrites the settings.
  await page.goto('/licences/licences.json');
  await page.evaluate(() => {
    const location = { identifier: '', mode: 'none', room_group_id: null, room_type: 'classroom' };
    const audit = { location, mac_addresses: ['02:00:00:a1:c4:e2'], notes: {}, wifi_mac_addresses: {} };
    const profile = { id: 'deleted', locate_mode: 'none', profile_type: 'box_setup' };
    // Keeps the other settings, the login among them, and adds only the boxes.
    const settings = JSON.parse(localStorage.getItem('duru:storage') ?? '{}') as object;
    const cached_box_setup = { audit, profile, ssid: 'School' };
    localStorage.setItem('duru:storage', JSON.stringify({ ...settings, cached_box_setup }));
  });
  const failure = page.getByText('make sure you are connected to "School" and try again');
  // A proxy's answer doesn't count as a refusal.
  backend.faults.set({ path: '', status: 404 });
  await page.goto('/');
  await expect(failure).toBeVisible();
  backend.faults.set();
  // The second start gets the backend's own refusal. It still shows the failure but must drop the
  // boxes, so that the third start leads to the rooms.
  await page.goto('/');
  await expect(failure).toBeVisible();
  await page.goto('/');
  await expect(page.getByText('Science Wing')).toBeVisible();
});
