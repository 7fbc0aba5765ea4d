/*
 * Lets the desktop client set up simulated new boxes and compares what the boxes received with
 * what the backend was told. Each test gets fresh boxes from `air`, gives some of them faults, and
 * walks through the screens with the helpers. The results are read from the boxes and from
 * `box_setup_audits` in the backend's state. The tests cover failed boxes and their retry, a
 * platform without support, a run whose page is left, and a phone whose report fails at first.
 */
import { once } from 'node:events';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { startNewBoxes, type NewBoxes } from '../../peers/new-boxes/index.ts';
import { AMIRA, button, expect, logIn, test as base } from './devices.ts';

/** Three new boxes. The backend doesn't know the password of the second box, so the client can't set it up. */
const BOXES = [
  { mac: '02:00:00:a1:c4:e2' },
  { mac: '02:00:00:b7:7f:05', password: 'changed-by-somebody' },
  { mac: '02:00:00:c0:39:8d', version: '3.8.0' },
];

/** The set-up of a box contains long pauses and starts many programs, which are slow on a busy machine. */
const SET_UP_MS = 180_000;

/**
 * The boxes live for one test only, so faults and received requests don't carry over to the next.
 */
const test = base.extend<{ air: NewBoxes }>({
  air: async ({}, use) => {
    const air = await startNewBoxes(BOXES);
    await use(air);
    await air.close();
  },
});

// A test can wait for two runs of up to SET_UP_MS, which makes six of these ten minutes.
test.describe.configure({ timeout: 600_000 });

const heading = (page: Page, name: string) => page.getByRole('heading', { name });
/**
 * The options are looked up after the click that opens the list. The exact name keeps `Room` from
 * matching longer labels such as `Room Name`.
 */
async function choose(page: Page, list: string, option: string) {
  await page.getByRole('combobox', { name: list, exact: true }).click();
  await page.getByRole('option', { name: option }).click();
}

/** Goes from the first screen to the list of profiles. */
async function begin(page: Page) {
  await button(page, 'Harbourview School').click();
  await logIn(page, AMIRA);
  await button(page, 'Installation').click();
}

/** Goes from the first screen to the list of new boxes nearby. */
async function scanForBiologyLab(page: Page) {
  await begin(page);
  await page.getByRole('button', { name: 'Classrooms Installation', exact: true }).click();
  await choose(page, 'Location', 'Science Wing');
  await choose(page, 'Room', 'Biology Lab');
  await button(page, 'Next').click();
  await button(page, 'Scan for Devices').click();
}

test('of three boxes one fails, is tried again, and then left out of the report', async ({ air, backend, desktop }) => {
  // The third box answers `time` slowly, yet must still be configured and reported.
  const [, , slowest] = air.boxes;
  if (slowest) slowest.faults = { time: 'slow' };
  // The firmware is in the Internet, which the backend plays here, and only the browser knows the school's proxy.
  const [classrooms] = backend.state.data.box_setup_profiles;
  // Names under `.example` belong to no real host, so a download that goes past the proxy fails.
  Object.assign(classrooms?.firmware?.standard ?? {}, { url: 'http://firmware.example/firmware/standard' });
  const proxy = createServer(({ url = '' }, response) => {
    const firmware = fetch(new URL(new URL(url).pathname, backend.url)).then((answer) => answer.text());
    void firmware.then((text) => response.end(text));
  });
  await once(proxy.listen(0, '127.0.0.1'), 'listening');
  // The prefix `http=` sends only plain http addresses to this proxy.
  const flags = `--remote-debugging-port=0 --proxy-server=http=127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  const env = { DURU_BROWSER_FLAGS: flags, DURU_NEW_BOXES: air.url };
  const page = await desktop.start({ system: 'mac', env });
  await scanForBiologyLab(page);
  await expect(page.getByText('Available Devices (3)')).toBeVisible();
  await button(page, 'Select All').click();
  // Listening starts before the run does, so that an early message isn't missed.
  const logged = page.waitForEvent('console', (line) => line.text().includes('file transfer progress'));
  await button(page, 'Configure Devices').click();
  await button(page, 'Confirm Option').click();
  await logged;
  await expect(page.getByText('1 device failed to be configured.')).toBeVisible({ timeout: SET_UP_MS });

  const paths = () => air.boxes.map(({ received }) => received.map(({ path }) => path));
  // The paths stand in the order in which a box must receive them. The third box, which has a
  // version of its own in BOXES, gets no `updateupload`. The second records nothing, because its
  // password isn't the one the client knows.
  const first = ['now', 'updateupload', 'display', 'time', 'network'];
  const third = ['now', 'display', 'time', 'network'];
  expect(paths()).toEqual([first, [], third]);
  // Only the failed box is tried again. It is then the whole run, so the message speaks of all
  // devices, and the unchanged paths show that the finished boxes were left alone.
  await button(page, 'Retry').click();
  await expect(page.getByText('All devices failed to be configured.')).toBeVisible({ timeout: SET_UP_MS });
  expect(paths()).toEqual([first, [], third]);

  await button(page, 'Skip').click();
  await button(page, 'Done').click();
  await expect(heading(page, 'Configuration Complete')).toBeVisible();
  // There must be exactly one report, and it names the first and third box but not the skipped
  // one.
  const [audit, ...others] = backend.state.data.box_setup_audits;
  expect(others).toEqual([]);
  expect(audit).toMatchObject({
    box_setup_profile_id: '1',
    location: { identifier: '7', mode: 'fixed', room_group_id: '4', room_type: 'classroom' },
    mac_addresses: ['02:00:00:a1:c4:e2', '02:00:00:c0:39:8d'],
    notes: {},
    wifi_mac_addresses: { '02:00:00:a1:c4:e2': '06:00:00:a1:c4:e2', '02:00:00:c0:39:8d': '06:00:00:c0:39:8d' },
  });
  proxy.closeAllConnections();
  proxy.close();
});

test('a refused firmware and a lost network fail their boxes, which a second try reports by itself', async ({
  air,
  backend,
  desktop,
}) => {
  const [first, second, third] = air.boxes;
  if (!first || !second || !third) throw new Error('There are no boxes.');
  const [classrooms, newClassrooms] = backend.state.data.box_setup_profiles;
  // Gives this profile a firmware too, so that the first box gets an upload to refuse.
  Object.assign(newClassrooms ?? {}, { firmware: classrooms?.firmware });
  first.faults = { updateupload: 'refuse' };
  second.isLost = true;
  third.faults = { display: 'vanish' };
  const temporary = await mkdtemp(join(tmpdir(), 'duru-'));
  // Lists the client's downloads, which have names of 36 hexadecimal digits and hyphens, the form
  // of a UUID. The client has this temporary folder to itself through TMPDIR, so files of other
  // programs don't count.
  const fetched = async () => (await readdir(temporary)).filter((name) => /^[\da-f-]{36}$/.test(name));
  const page = await desktop.start({ system: 'mac', env: { DURU_NEW_BOXES: air.url, TMPDIR: temporary } });
  await begin(page);
  await page.getByRole('button', { name: 'New classrooms' }).click();
  await choose(page, 'Location', 'Ground Floor');
  await page.getByLabel('Room Name').fill('Room 15');
  await button(page, 'Next').click();

  await button(page, 'Scan for Devices').click();
  await button(page, 'Select All').click();
  await button(page, 'Add Notes').click();
  // The spaces around the note must be gone in the report.
  await page.getByRole('textbox').first().fill(' Above the door ');
  await button(page, 'Confirm Option').click();
  await button(page, 'Configure Devices').click();
  await button(page, 'Confirm Option').click();
  await expect(page.getByText('All devices failed to be configured.')).toBeVisible({ timeout: SET_UP_MS });
  // No box has succeeded so far, so there is nothing to report without the failed ones. In the
  // test before, the same message came with a Skip button, because two boxes were already done.
  await expect(page.getByRole('button', { name: 'Skip' })).toBeHidden();
  // The first and third box work again from here, while the second stays lost and so is missing
  // from the report.
  first.faults = {};
  third.faults = {};
  third.isLost = false;
  // The downloaded firmware outlasts the failed run, and must be gone once the application has
  // closed.
  expect(await fetched()).not.toEqual([]);
  await button(page, 'Retry').click();
  // The report goes out without a press on Skip or Done, although one box is still lost.
  await expect(heading(page, 'Configuration Complete')).toBeVisible({ timeout: SET_UP_MS });
  expect(backend.state.data.box_setup_audits).toHaveLength(1);
  expect(backend.state.data.box_setup_audits[0]).toMatchObject({
    location: { identifier: 'Room 15', mode: 'free_form_locations', room_group_id: '2' },
    mac_addresses: [first.mac, third.mac],
    notes: { [first.mac]: 'Above the door' },
  });
  await desktop.close();
  expect(await fetched()).toEqual([]);
  await rm(temporary, { recursive: true });
});

test('without the program that joins networks, nobody is led to a search that must fail', async ({ desktop }) => {
  // Unlike the other tests, this one starts the client without DURU_NEW_BOXES.
  const page = await desktop.start({ system: 'windows' });
  await begin(page);
  await expect(page.getByRole('button', { name: 'Classrooms Installation', exact: true })).toBeDisabled();
  await expect(page.getByText('This platform does not support installation profiles.')).toBeVisible();
});

test('a run goes on when its page is left, and reports its box', async ({ air, backend, desktop }) => {
  // Gives the client a screen size to work with, and records its calls for the check of the clicks
  // below.
  await desktop.install('robot', { getScreenSize: { height: 900, scale: 1, width: 1600, x: 0, y: 0 } });
  const page = await desktop.start({ system: 'windows', env: { DURU_NEW_BOXES: air.url } });
  await begin(page);
  await page.getByRole('button', { name: 'New halls' }).click();
  await page.getByLabel('Room Name').fill('Assembly Hall');
  await button(page, 'Next').click();
  await button(page, 'Scan for Devices').click();
  // The list shows only the end of an address, without colons: `02:00:00:a1:c4:e2` appears as
  // `******a1c4e2`.
  await page.getByRole('checkbox', { name: '******a1c4e2' }).check();
  // Windows has shown its own list of networks. The client closes the list by a click beside it.
  const clicks = (await desktop.asked('robot')).slice(1).map(([, , , down]) => down);
  // The first recorded call is left out. The others tell whether the button goes down, so true and
  // then false make one whole click.
  expect(clicks).toEqual([true, false]);
  await button(page, 'Configure Devices').click();
  await expect(heading(page, 'Configuring Devices...')).toBeVisible();
  // Leaves the page in the middle of the run. From here only the backend can tell that the run has
  // ended.
  await page.goBack();
  await button(page, 'Home').click();
  await expect(page.getByText('Science Wing')).toBeVisible();
  const reported = () => backend.state.data.box_setup_audits.map(({ location }) => location.identifier);
  await expect.poll(reported, { timeout: SET_UP_MS }).toEqual(['Assembly Hall']);
});

test('a phone starts again and reports its boxes then, or at a later start, and keeps their secrets', async ({
  air,
  backend,
  desktop,
}) => {
  const [first] = air.boxes;
  const [, , , profile] = backend.state.data.box_setup_profiles;
  if (!first || !profile) throw new Error('There is nothing to set up.');
  const secrets = ['own-box-password', 'school-wifi-key'];
  first.password = 'own-box-password';
  // The profile lists the password under the address in capitals, while the box gives its own in
  // small letters. The client must find it all the same.
  profile.webconsole_passwords = { [first.mac.toUpperCase()]: first.password };
  const args = ['--phone'];
  const page = await desktop.start({ args, env: { DURU_DEVICE: 'android', DURU_NEW_BOXES: air.url } });
  const logged: unknown[] = [];
  // Collects the logged values themselves, since the text of a message can abbreviate objects and
  // hide a secret. A value can't be read any more once its page has closed, and is then passed
  // over.
  page.on('console', (message) => {
    for (const value of message.args())
      value.jsonValue().then(
        (json) => logged.push(json),
        () => {},
      );
  });
  await begin(page);
  await page.getByRole('button', { name: 'Store room' }).click();
  await button(page, 'Scan for Devices').click();
  await page.getByRole('checkbox', { name: '******a1c4e2' }).check();
  await button(page, 'Configure Devices').click();
  await expect(page.getByText('Please ensure you are connected to "School"')).toBeVisible({ timeout: SET_UP_MS });
  // The key has reached the box, so the client really held the secret that must not show up later.
  expect(first.settingsFor('network')).toMatchObject({ dhcp: true, psk: 'school-wifi-key' });
  // Proves that values were collected at all. Otherwise the search for secrets below would pass on
  // an empty list.
  expect(JSON.stringify(logged)).toContain('identifiers');

  // The backend refuses the first report, so the boxes must still be known after the new start.
  backend.faults.set({ path: 'POST boxes/setup_audit', status: 500 });
  const closed = page.waitForEvent('close');
  // The page closes itself, sometimes before the press has ended.
  await Promise.all([
    closed,
    button(page, 'Done')
      .click()
      .catch(() => {}),
  ]);
  // The client comes back with a new page, and the old `page` can't be used any more.
  const again = await desktop.connect();
  await expect(again.getByText('make sure you are connected to "School" and try again')).toBeVisible();
  // What the client keeps for its next start lies in this file, so it is searched along with the
  // log.
  const stored = await readFile(join(desktop.folder, 'profile', 'texts.json'), 'utf8');
  for (const secret of secrets) expect(JSON.stringify(logged) + stored).not.toContain(secret);

  // Without an argument, `set` takes the fault away, and the reload gives the client another
  // chance to report.
  backend.faults.set();
  await again.reload();
  await expect(heading(again, 'Configuration Complete')).toBeVisible();
  // The refused attempt must leave no report behind, so one is the right number.
  expect(backend.state.data.box_setup_audits).toHaveLength(1);
  expect(backend.state.data.box_setup_audits[0]).toMatchObject({
    location: { identifier: '', mode: 'none', room_group_id: null, room_type: 'classroom' },
    mac_addresses: [first.mac],
  });
  // Once the report is made, a start from the first address leads to the rooms and not back to the
  // set-up.
  await again.goto(new URL('/', again.url()).href);
  await expect(again.getByText('Science Wing')).toBeVisible();
});
