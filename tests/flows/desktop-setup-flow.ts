import { once } from 'node:events';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { startNewBoxes, type NewBoxes } from '../../peers/new-boxes/index.ts';
import { AMIRA, button, expect, logIn, logOut, test as base } from './devices.ts';

/** Three new boxes. The backend doesn't know the password of the second box, so the client can't set it up. */
const BOXES = [
  { mac: '02:00:00:a1:c4:e2' },
  { mac: '02:00:00:b7:7f:05', password: 'changed-by-somebody' },
  { mac: '02:00:00:c0:39:8d', version: '3.8.0' },
];

/** The set-up of a box contains long pauses and starts many programs, which are slow on a busy machine. */
const SET_UP_MS = 180_000;

const test = base.extend<{ air: NewBoxes }>({
  air: async ({}, use) => {
    const air = await startNewBoxes(BOXES);
    await use(air);
    await air.close();
  },
});

test.describe.configure({ timeout: 600_000 });

const heading = (page: Page, name: string) => page.getByRole('heading', { name });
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
  const [, , slowest] = air.boxes;
  if (slowest) slowest.faults = { time: 'slow' };
  // The firmware is in the Internet, which the backend plays here, and only the browser knows the school's proxy.
  const [classrooms] = backend.state.data.box_setup_profiles;
  Object.assign(classrooms?.firmware?.standard ?? {}, { url: 'http://firmware.example/firmware/standard' });
  const proxy = createServer(({ url = '' }, response) => {
    const firmware = fetch(new URL(new URL(url).pathname, backend.url)).then((answer) => answer.text());
    void firmware.then((text) => response.end(text));
  });
  await once(proxy.listen(0, '127.0.0.1'), 'listening');
  const flags = `--remote-debugging-port=0 --proxy-server=http=127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  const env = { DURU_BROWSER_FLAGS: flags, DURU_NEW_BOXES: air.url };
  const page = await desktop.start({ system: 'mac', env });
  await scanForBiologyLab(page);
  await expect(page.getByText('Available Devices (3)')).toBeVisible();
  await button(page, 'Select All').click();
  const logged = page.waitForEvent('console', (line) => line.text().includes('file transfer progress'));
  await button(page, 'Configure Devices').click();
  await button(page, 'Confirm Option').click();
  await logged;
  await page.keyboard.press('F5');
  await expect(page.getByText('1 device failed to be configured.')).toBeVisible({ timeout: SET_UP_MS });

  const paths = () => air.boxes.map(({ received }) => received.map(({ path }) => path));
  const first = ['now', 'updateupload', 'display', 'time', 'network'];
  const third = ['now', 'display', 'time', 'network'];
  expect(paths()).toEqual([first, [], third]);
  await button(page, 'Retry').click();
  await expect(page.getByText('All devices failed to be configured.')).toBeVisible({ timeout: SET_UP_MS });
  expect(paths()).toEqual([first, [], third]);

  await button(page, 'Skip').click();
  await button(page, 'Done').click();
  await expect(heading(page, 'Configuration Complete')).toBeVisible();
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

test('boxes that are ready get reported when their page is left because of another one', async ({
  air,
  backend,
  desktop,
}) => {
  const page = await desktop.start({ system: 'mac', env: { DURU_NEW_BOXES: air.url } });
  await scanForBiologyLab(page);
  await page.getByRole('checkbox', { name: '******a1c4e2' }).check();
  await page.getByRole('checkbox', { name: '******b77f05' }).check();
  await button(page, 'Configure Devices').click();
  await button(page, 'Confirm Option').click();
  await expect(page.getByText('1 device failed to be configured.')).toBeVisible({ timeout: SET_UP_MS });
  expect(backend.state.data.box_setup_audits).toEqual([]);
  await page.goBack();
  const reported = () => backend.state.data.box_setup_audits.map(({ mac_addresses }) => mac_addresses);
  await expect.poll(reported).toEqual([['02:00:00:a1:c4:e2']]);
});

test('a refused firmware and a lost network fail their boxes, which a second try reports by itself', async ({
  air,
  backend,
  desktop,
}) => {
  const [first, second, third] = air.boxes;
  if (!first || !second || !third) throw new Error('There are no boxes.');
  const [classrooms, newClassrooms] = backend.state.data.box_setup_profiles;
  Object.assign(newClassrooms ?? {}, { firmware: classrooms?.firmware });
  first.faults = { updateupload: 'refuse' };
  second.isLost = true;
  third.faults = { display: 'vanish' };
  const temporary = await mkdtemp(join(tmpdir(), 'duru-'));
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
  await page.getByRole('textbox').first().fill(' Above the door ');
  await button(page, 'Confirm Option').click();
  await button(page, 'Configure Devices').click();
  await button(page, 'Confirm Option').click();
  await expect(page.getByText('All devices failed to be configured.')).toBeVisible({ timeout: SET_UP_MS });
  await expect(page.getByRole('button', { name: 'Skip' })).toBeHidden();
  first.faults = {};
  third.faults = {};
  third.isLost = false;
  // The system deletes its temporary files, and with them the files that the client has fetched.
  const files = await fetched();
  expect(files).not.toEqual([]);
  for (const name of files) await rm(join(temporary, name));
  await button(page, 'Retry').click();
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
  const page = await desktop.start({ system: 'windows' });
  await begin(page);
  await expect(page.getByRole('button', { name: 'Classrooms Installation', exact: true })).toBeDisabled();
  await expect(page.getByText('This platform does not support installation profiles.')).toBeVisible();
});

test('a run goes on when its page is left, and reports its box', async ({ air, backend, desktop }) => {
  await desktop.install('robot', { getScreenSize: { height: 900, scale: 1, width: 1600, x: 0, y: 0 } });
  const page = await desktop.start({ system: 'windows', env: { DURU_NEW_BOXES: air.url } });
  await begin(page);
  await page.getByRole('button', { name: 'New halls' }).click();
  await page.getByLabel('Room Name').fill('Assembly Hall');
  await button(page, 'Next').click();
  await button(page, 'Scan for Devices').click();
  await page.getByRole('checkbox', { name: '******a1c4e2' }).check();
  // Windows has shown its own list of networks. The client closes the list by a click beside it.
  const clicks = (await desktop.asked('robot')).slice(1).map(([, , , down]) => down);
  expect(clicks).toEqual([true, false]);
  await button(page, 'Configure Devices').click();
  await expect(heading(page, 'Configuring Devices...')).toBeVisible();
  await page.goBack();
  await button(page, 'Home').click();
  await expect(page.getByText('Science Wing')).toBeVisible();
  await page.keyboard.press('F5');
  const reported = () => backend.state.data.box_setup_audits.map(({ location }) => location.identifier);
  await expect.poll(reported, { timeout: SET_UP_MS }).toEqual(['Assembly Hall']);
});

test('a run whose page is left for another one and opened again reports all of its boxes together', async ({
  air,
  backend,
  desktop,
}) => {
  const [first, , third] = air.boxes;
  if (!first || !third) throw new Error('There are no boxes.');
  third.faults = { time: 'slow' };
  const page = await desktop.start({ system: 'mac', env: { DURU_NEW_BOXES: air.url } });
  await scanForBiologyLab(page);
  for (const box of ['******a1c4e2', '******c0398d']) await page.getByRole('checkbox', { name: box }).check();
  await button(page, 'Configure Devices').click();
  await button(page, 'Confirm Option').click();
  await expect.poll(() => third.settingsFor('now'), { timeout: SET_UP_MS }).toBeTruthy();
  // An alert, for example, takes the place of the whole set-up.
  await page.evaluate(() => history.go(-3));
  await expect(page.getByText('Science Wing')).toBeVisible();
  await page.evaluate(() => history.go(3));
  await expect(page.getByRole('region', { name: 'Not Reported Yet' })).toContainText('******a1c4e2');
  const reported = () => backend.state.data.box_setup_audits.map(({ mac_addresses }) => mac_addresses);
  await expect.poll(reported, { timeout: SET_UP_MS }).not.toEqual([]);
  expect(reported()).toEqual([[first.mac, third.mac]]);
});

test('a second run waits until the first one, whose page was left, has set up its box', async ({
  air,
  backend,
  desktop,
}) => {
  const page = await desktop.start({ system: 'mac', env: { DURU_NEW_BOXES: air.url } });
  const configure = async (room: string, box: string) => {
    await page.getByRole('button', { name: 'New halls' }).click();
    await page.getByLabel('Room Name').fill(room);
    await button(page, 'Next').click();
    await button(page, 'Scan for Devices').click();
    await page.getByRole('checkbox', { name: box }).check();
    await button(page, 'Configure Devices').click();
    await expect(heading(page, 'Configuring Devices...')).toBeVisible();
  };
  await begin(page);
  await configure('Assembly Hall', '******a1c4e2');
  await page.goBack();
  await button(page, 'Back').click();
  await configure('Gym', '******c0398d');
  await expect(heading(page, 'Configuration Complete')).toBeVisible({ timeout: SET_UP_MS });
  const reported = backend.state.data.box_setup_audits.map(({ location }) => location.identifier);
  expect(reported).toEqual(['Assembly Hall', 'Gym']);
});

test('each of five boxes in three rooms is reported, whatever happens to the reports and to the page', async ({
  backend,
  desktop,
}) => {
  const macs = ['a1c4e2', 'b77f05', 'c0398d', 'd4410e', 'e95a17'];
  const air = await startNewBoxes(macs.map((end) => ({ mac: `02:00:00:${end.match(/../g)?.join(':')}` })));
  const { data } = backend.state;
  for (const profile of data.box_setup_profiles) profile.available_mac_addresses = air.boxes.map(({ mac }) => mac);
  const [, , halls] = data.box_setup_profiles;
  if (halls) data.box_setup_profiles.push({ ...halls, id: '5', organisation_id: '3' });
  const options = { system: 'mac', env: { DURU_NEW_BOXES: air.url } } as const;
  let page = await desktop.start(options);
  const report = 'POST boxes/setup_audit';
  const unreported = () => page.getByRole('region', { name: 'Not Reported Yet' });
  const setUp = async (room: string, ...boxes: string[]) => {
    await page.getByRole('button', { name: 'New halls' }).click();
    await page.getByLabel('Room Name').fill(room);
    await button(page, 'Next').click();
    await button(page, 'Scan for Devices').click();
    for (const box of boxes) await page.getByRole('checkbox', { name: `******${box}` }).check();
    await button(page, 'Configure Devices').click();
    if (boxes.length > 1) await button(page, 'Confirm Option').click();
    await expect(heading(page, 'Configuring Devices...')).toBeVisible();
  };

  const switchSchool = () => page.getByRole('button', { name: /^Switch Organi[sz]ation$/ }).click();

  // The first report fails, and the installer goes on with the next room.
  await begin(page);
  backend.faults.set({ path: report, status: 503 });
  await setUp('Gym', 'a1c4e2', 'b77f05');
  await expect(page.getByRole('button', { name: 'Done' })).toBeVisible({ timeout: SET_UP_MS });
  await button(page, 'Back').click();
  await button(page, 'Back').click();
  await expect(unreported()).toContainText(/Gym\s*\*{6}a1c4e2, \*{6}b77f05/);

  // The second report gets no answer, and the application ends meanwhile.
  backend.faults.set({ path: report, hang: true });
  await setUp('Workshop', 'c0398d');
  await expect(unreported()).toContainText(/Workshop\s*\*{6}c0398d/, { timeout: SET_UP_MS });
  await expect(heading(page, 'Configuring Devices...')).toBeHidden();
  await desktop.close();
  page = await desktop.start(options);
  await expect(unreported()).toContainText('Workshop');
  await expect(page.getByRole('button', { name: 'Done' }), 'without an answer').toBeVisible();
  backend.faults.set({ path: report, status: 503 });

  // The administrator of another school neither sees these reports nor sends them.
  await button(page, 'Home').click();
  await logOut(page);
  backend.faults.set();
  backend.log.clear();
  await switchSchool();
  await page.getByRole('button', { name: 'Larch & Lantern Studios' }).click();
  await logIn(page, 'hana@larch.example');
  await button(page, 'Installation').click();
  await expect(heading(page, 'Select Your Profile')).toBeVisible();
  await expect(unreported()).toBeHidden();
  expect(backend.log.requests).not.toContain(report);
  await button(page, 'Home').click();
  await logOut(page);
  await switchSchool();
  await button(page, 'Harbourview School').click();
  await logIn(page, AMIRA);
  await expect(heading(page, 'Configuration Complete')).toBeVisible();
  await expect(unreported()).toBeHidden();

  // The third report takes some seconds, and the user leaves the page meanwhile.
  backend.faults.set({ path: report, delay: 3000 });
  await button(page, 'Choose a Different Profile').click();
  await setUp('Library', 'd4410e', 'e95a17');
  await expect.poll(() => backend.log.requests.at(-1), { timeout: SET_UP_MS }).toBe(report);
  await page.goBack();
  await expect(unreported()).toContainText('Library');
  await expect(unreported()).toBeHidden();
  const reported = data.box_setup_audits.map(({ location, mac_addresses, organisation_id }) => [
    organisation_id,
    location.identifier,
    mac_addresses.map((mac) => mac.replaceAll(':', '').slice(-6)),
  ]);
  expect(reported.sort()).toEqual([
    ['1', 'Gym', ['a1c4e2', 'b77f05']],
    ['1', 'Library', ['d4410e', 'e95a17']],
    ['1', 'Workshop', ['c0398d']],
  ]);
  await air.close();
});

/**
 * A stand-in for the program that keeps the system's secrets. Like the real program, it cuts long texts without an
 * error, and finds nothing while it is locked.
 */
const SECRET_TOOL = `#!/bin/sh
cd "$(dirname "$0")"
[ -e locked ] && exit 1
for name; do :; done
case $1 in
store) head -c 8192 >"$name.secret" ;;
lookup) cat "$name.secret" 2>/dev/null ;;
clear) rm -f "$name.secret" ;;
esac
`;

test('60 boxes that an earlier version has kept wait for their report while the credential store is locked', async ({
  air,
  backend,
  desktop,
}) => {
  const keyring = join(desktop.folder, 'keyring');
  const encode = (text: string) => Buffer.from(text).toString('base64url');
  const earlier = `${encode('duru:storage:box_setup_reports')}.secret`;
  const [, , profile] = backend.state.data.box_setup_profiles;
  const reports = ['Gym', 'Library'].map((room, floor) => {
    const mac_addresses = Array.from({ length: 30 }, (_, index) => `02:00:00:0${floor}:00:${index + 10}`);
    const location = { identifier: room, mode: 'free_form_locations', room_group_id: null, room_type: 'classroom' };
    return {
      id: room,
      audit: { location, mac_addresses, notes: {}, wifi_mac_addresses: {} },
      profile,
      room,
      ssid: null,
    };
  });
  await mkdir(keyring);
  await writeFile(join(keyring, 'secret-tool'), SECRET_TOOL, { mode: 0o755 });
  await writeFile(join(keyring, earlier), encode(JSON.stringify(reports)));
  const lock = () => writeFile(join(keyring, 'locked'), '');
  const unlock = () => rm(join(keyring, 'locked'));
  const env = { DURU_NEW_BOXES: air.url, PATH: `${keyring}:${process.env.PATH}` };
  const start = () => desktop.start({ system: 'mac', env });
  backend.faults.set({ path: 'POST boxes/setup_audit', status: 503 });

  await lock();
  let page = await start();
  const unreported = async () =>
    (await page.getByRole('region', { name: 'Not Reported Yet' }).allInnerTexts()).join().match(/\*{6}\w{6}/g)?.length;
  await begin(page);
  await page.getByRole('button', { name: 'New halls' }).click();
  await page.getByLabel('Room Name').fill('Assembly Hall');
  await button(page, 'Next').click();
  await button(page, 'Scan for Devices').click();
  await page.getByRole('checkbox', { name: '******a1c4e2' }).check();
  await button(page, 'Configure Devices').click();
  await expect(page.getByRole('button', { name: 'Done' })).toBeVisible({ timeout: SET_UP_MS });
  expect(await unreported()).toBe(1);
  await desktop.close();

  await unlock();
  page = await start();
  await expect.poll(unreported).toBe(61);
  expect(await readdir(keyring)).not.toContain(earlier);
  await desktop.close();

  await lock();
  page = await start();
  await expect(page.getByText('Science Wing')).toBeVisible();
  await desktop.close();

  await unlock();
  page = await start();
  await expect.poll(unreported).toBe(61);
  backend.faults.set();
  await button(page, 'Done').click();
  await expect(heading(page, 'Configuration Complete')).toBeVisible();
  const reported = backend.state.data.box_setup_audits.map(({ mac_addresses }) => mac_addresses.length);
  expect(reported.sort()).toEqual([1, 30, 30]);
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
  profile.webconsole_passwords = { [first.mac.toUpperCase()]: first.password };
  const args = ['--phone'];
  const page = await desktop.start({ args, env: { DURU_DEVICE: 'android', DURU_NEW_BOXES: air.url } });
  const logged: unknown[] = [];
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
  expect(first.settingsFor('network')).toMatchObject({ dhcp: true, psk: 'school-wifi-key' });
  expect(JSON.stringify(logged)).toContain('identifiers');

  backend.faults.set({ path: 'POST boxes/setup_audit', status: 500 });
  const closed = page.waitForEvent('close');
  // The page closes itself, sometimes before the press has ended.
  await Promise.all([
    closed,
    button(page, 'Done')
      .click()
      .catch(() => {}),
  ]);
  const again = await desktop.connect();
  await expect(again.getByText('make sure you are connected to "School" and try again')).toBeVisible();
  const stored = await readFile(join(desktop.folder, 'profile', 'texts.json'), 'utf8');
  for (const secret of secrets) expect(JSON.stringify(logged) + stored).not.toContain(secret);

  backend.faults.set();
  await again.reload();
  await expect(heading(again, 'Configuration Complete')).toBeVisible();
  expect(backend.state.data.box_setup_audits).toHaveLength(1);
  expect(backend.state.data.box_setup_audits[0]).toMatchObject({
    location: { identifier: '', mode: 'none', room_group_id: null, room_type: 'classroom' },
    mac_addresses: [first.mac],
  });
  await again.goto(new URL('/', again.url()).href);
  await expect(again.getByText('Science Wing')).toBeVisible();
});
