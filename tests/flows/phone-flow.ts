import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { chooseMethod, receivePicture } from './native-share.ts';
import {
  AMIRA,
  BEN,
  button,
  enterRoom,
  expect,
  lastButton,
  logIn,
  logOut,
  openRoom,
  shareButton,
  signInAs,
  test,
} from './devices.ts';

test('a phone shares its screen, is put aside and brought back, follows links and signs out', async ({
  backend,
  box,
  phone,
}) => {
  const shortOf = (wanted: string) => backend.state.data.rooms.find(({ name }) => name === wanted)?.short;
  const link = `https://duru.example/${shortOf('Chemistry Lab')}`;
  const page = await phone.start('android', link);
  await expect(page.getByText('Please log in so we can join your room.')).toBeVisible();
  await logIn(page, AMIRA);
  await expect(shareButton(page)).toBeVisible();
  expect(await phone.calls('screen.lock')).toEqual([['portrait-primary']]);

  await shareButton(page).click();
  const frames = () => [...box.room.receivers.values()][0]?.video.perSecond ?? 0;
  await expect.poll(frames).toBeGreaterThanOrEqual(5);
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect.poll(() => box.room.receivers.size).toBe(0);
  await expect.poll(() => phone.calls('screen.keepAwake')).toEqual([[true], [false]]);

  // The client asks again for what may have happened in the meantime.
  const answers = () => backend.log.entries.filter(({ path }) => path.includes('emergencies')).length;
  const before = answers();
  await phone.raise('pause', null);
  await phone.raise('resume', null);
  await expect.poll(answers).toBeGreaterThan(before);

  // After the press, the room's screen still shows for a moment.
  const goBack = async () => {
    await phone.raise('back', null);
    await expect(page.getByText('All Rooms', { exact: true })).toBeVisible();
  };
  await goBack();
  await phone.raise('shortcut', shortOf('Chemistry Lab') ?? '');
  await expect(shareButton(page)).toBeVisible();
  await goBack();
  await phone.order({ launch: [`${link}?notify=false`] });
  await expect(shareButton(page)).toBeVisible();

  await goBack();
  await logOut(page);
  await expect(page.getByRole('button', { name: 'Log In', exact: true })).toBeVisible();
  await expect.poll(async () => (await phone.calls('app.setShortcuts')).at(-1)).toEqual([[]]);
});

test('a link to another room leads there only if the user then leaves their own', async ({ backend, box, phone }) => {
  const page = await phone.start('android');
  await enterRoom(page);
  const link = `https://duru.example/${backend.state.data.rooms.find(({ id }) => id === '2')?.short}`;
  const question = page.getByText('Leaving the room will stop any currently running clocks');
  const followLink = async () => {
    await expect(shareButton(page)).toBeEnabled();
    for (const device of box.room.devices.values())
      await box.act(device, 'display_widget', { config: { data: {}, type: 'clock' } });
    await expect(page.getByRole('button', { name: 'Stop All' })).toBeVisible();
    await phone.order({ launch: [link] });
    await expect(question).toBeVisible();
  };
  await followLink();
  await button(page, 'Cancel Option').click();
  await phone.raise('back', null);
  await button(page, 'Confirm Option').click();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  // A link that waited for the list of rooms would now go on.
  await page.waitForTimeout(1500);
  await openRoom(page);
  await followLink();
  await button(page, 'Confirm Option').click();
  await expect(page).toHaveURL(/room\/2$/);
});

test('a phone shares by its own streamer where the school wants that', async ({ backend, box, phone }) => {
  chooseMethod(backend, 'native', 'android');
  box.room.streamOrder = { frame_rate: '15', quality: 'basic', resolution: '720' };
  const page = await phone.start('android');
  await enterRoom(page);
  const { hostname } = new URL(box.url);
  const runs = async () => (await phone.calls('plugins.run')).map(([, , action, args]) => [action, args]);

  await shareButton(page).click();
  await expect
    .poll(runs)
    .toContainEqual([
      'startScreenShare',
      ['Chemistry Lab', hostname, expect.stringContaining('notify=false'), 1280, 720, 1_250_000, 80_000, 7100, 8003],
    ]);
  await receivePicture(box);
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect.poll(runs).toContainEqual(['stopScreenShare', []]);
});

test('an iPad announces a display that is elsewhere to its own mirroring', async ({ backend, box, phone }) => {
  chooseMethod(backend, 'airplay', 'ios');
  const elsewhere = { boxId: 'b7', ipAddress: '10.0.0.7', macAddress: '02:00:00:00:00:07', name: 'Hall' };
  box.room.streamOrder = { airplay_port: 7001, spoofed_room: elsewhere };
  const page = await phone.start('ipad');
  await enterRoom(page);
  await shareButton(page).click();
  await expect
    .poll(() => phone.calls('airplay.spoof'))
    .toEqual([['Hall', '10.0.0.7', '02:00:00:00:00:07', '', 'b7', 7001]]);
  await receivePicture(box);
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect.poll(() => phone.calls('airplay.clear')).toHaveLength(1);

  // If the phone can't announce the display, the user may still find it.
  await phone.rule({ 'airplay.spoof': { refuse: 'not on this device' } });
  const logged = page.waitForEvent('console', (line) => line.text().includes('dnsspoof plugin not present'));
  await shareButton(page).click();
  await logged;
  await receivePicture(box);
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect.poll(() => box.room.displays).toEqual([]);
  await expect(page.getByText('Sorry, something went wrong')).toBeHidden();
});

test('a phone that is too old leads to its app store', async ({ backend, desktop }) => {
  const store = 'market://details?id=duru';
  backend.state.data.version_answers.push({ update_available: true, outdated_level: 'lockout', update_url: store });
  const opened = join(desktop.folder, 'opened');
  await writeFile(join(desktop.folder, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${opened}'\n`, { mode: 0o755 });
  const env = { DURU_DEVICE: 'android', PATH: `${desktop.folder}:${process.env.PATH}` };
  const page = await desktop.start({ args: ['--phone'], env });
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await page.getByRole('button', { name: 'Play Store' }).click();
  await expect.poll(() => readFile(opened, 'utf8').catch(() => '')).toBe(`${store}\n`);
});

test('beacons show their rooms within four seconds, sorted by name', async ({ backend, phone }) => {
  const page = await phone.start('iphone');
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await logIn(page, AMIRA);
  await expect.poll(() => phone.calls('beacons.start')).toHaveLength(1);
  const { rooms } = backend.state.data;
  const names = ['Physics Lab', 'Biology Lab'];
  for (const [index, name] of names.entries()) {
    const short = rooms.find((room) => room.name === name)?.short ?? '';
    const advertising = { kCBAdvDataServiceData: { '180A': [0, ...Buffer.from(short)] } };
    await phone.raise('beacon', { id: name, name: 'Duru', rssi: -60 - index, advertising });
  }
  await page.getByText('Nearby', { exact: true }).click();
  const shown = page.getByText(/(Physics|Biology) Lab/);
  await expect(shown).toHaveText(['Biology Lab', 'Physics Lab'], { timeout: 4000 });
});

test('a phone is turned for the preview of a student’s screen', async ({ box: _box, page: student, phone }) => {
  const page = await phone.start('iphone');
  await enterRoom(page);
  await student.goto('/');
  await enterRoom(student, BEN);
  await page.getByRole('button', { name: 'Give Student Control' }).click();
  await page.getByRole('button', { name: 'In Room Preview' }).click();
  const locked = async () => (await phone.calls('screen.lock')).at(-1);
  await expect.poll(locked).toEqual(['landscape-primary']);
  await student.getByRole('button', { name: 'Cancel Option' }).click();
  await expect.poll(locked).toEqual(['portrait-primary']);
});

test('other services open in the in-app browser, whose answer signs the user in', async ({ phone }) => {
  const page = await phone.start('android');
  await page.getByRole('button', { name: 'Ashdown Primary School' }).click();
  const [provider] = await Promise.all([
    page.context().waitForEvent('page'),
    page.getByRole('button', { name: 'Log In', exact: true }).click(),
  ]);
  await signInAs(provider, 'Aldo Finch');
  await expect(page.getByText('All Rooms', { exact: true })).toBeVisible();
  expect(provider.isClosed()).toBe(true);
  const [[, options]] = (await phone.calls('browser.open')) as [[string, string]];
  expect(options).toContain('clearsessioncache=yes');
});

test('a message is read in the in-app browser, and the list is there again when that is closed', async ({
  backend,
  phone,
}) => {
  await backend.change('organisations', '1', { enable_messages: true });
  const page = await phone.start('tablet');
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await logIn(page, AMIRA);
  await page.getByRole('button', { name: 'Messages' }).click();
  const read = async () => {
    const opened = page.context().waitForEvent('page');
    await page.getByRole('button', { name: 'Select Message' }).first().click();
    const message = await opened;
    await expect(message.getByText('Some rooms have larger displays')).toBeVisible();
    return message;
  };
  await (await read()).close();
  const message = await read();
  await phone.raise('back', null);
  await expect.poll(() => message.isClosed()).toBe(true);
});

test('pictures come from the phone’s picker and go to its clipboard and its share sheet', async ({
  desktop,
  phone,
}) => {
  const page = await phone.start('ipad');
  await enterRoom(page);
  const picked = join(desktop.folder, 'profile', 'Picked');
  await mkdir(picked, { recursive: true });
  await writeFile(join(picked, 'a'), '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"/>');
  const answer = [{ mime: 'image/svg+xml', name: 'map.svg', path: join(picked, 'a') }];
  await phone.rule({ 'files.pick': { answer, delay: 1000 } });

  await lastButton(page, 'Whiteboard').click();
  await lastButton(page, 'Whiteboard Set Background').click();
  await lastButton(page, 'Add Image').click();
  // The file picker covers the page, which then seems to be left.
  await phone.raise('pause', null);
  await phone.raise('resume', null);
  await expect(page.getByRole('button', { name: 'Added Image' })).toHaveCount(1);
  expect(await phone.calls('files.pick')).toEqual([['picture', false]]);
  await lastButton(page, 'Apply to Board').click();
  await lastButton(page, 'Whiteboard Options').click();
  await lastButton(page, 'Copy').click();
  await expect.poll(() => phone.calls('sharing.copyImage')).toEqual([[expect.stringMatching(/^data:image\/png/)]]);
  await lastButton(page, 'Whiteboard Options').click();
  await lastButton(page, 'Share').click();
  await expect.poll(() => phone.calls('sharing.openSheet')).toEqual([[expect.stringMatching(/^data:image\/jpeg/)]]);
  await phone.raise('back', null);
  await expect(shareButton(page)).toBeVisible();

  // The client deletes copies of picked files, because films would soon fill the device.
  expect(await readdir(picked)).toHaveLength(1);
  await phone.raise('back', null);
  await expect.poll(() => readdir(picked)).toEqual([]);
});

test('a drawing on a picture outlasts a look at another application', async ({ box, phone }) => {
  const page = await phone.start('tablet');
  await enterRoom(page);
  await expect(shareButton(page)).toBeVisible();
  const display = box.room.add('stream', box.enter({ name: 'Dana', presenter: true }), [1], { ready: true });
  box.room.pictures.set(display.id, { data: new Uint8Array(64 * 36 * 1.5), height: 36, width: 64 });
  box.room.pushDisplays();
  await lastButton(page, 'Screenshot').click();
  await lastButton(page, 'Annotate').click();
  const undo = page.getByRole('button', { name: 'Whiteboard Undo' });
  await page.locator('canvas').nth(1).waitFor();
  await page.mouse.move(300, 300);
  await page.mouse.down();
  await page.mouse.move(400, 400, { steps: 4 });
  await page.mouse.up();
  await expect(undo).toBeEnabled();
  await phone.raise('pause', null);
  await phone.raise('resume', null);
  await expect(undo).toBeEnabled();
});

test('a phone that answers nothing still lets its user in, and the backend knows it', async ({ backend, phone }) => {
  const silent = ['app.launch', 'screen.lock', 'texts.read', 'texts.write', 'wifi.address', 'files.list'];
  await phone.rule(Object.fromEntries(silent.map((wish) => [wish, { silent: true }])));
  await enterRoom(await phone.start('iphone'));
  await expect
    .poll(() => backend.log.entries.map(({ path }) => path))
    .toContainEqual(expect.stringContaining('update_client'));
});

test('a phone that refuses to share says so, and its log is not lost', async ({ box, phone }) => {
  const page = await phone.start('android');
  await enterRoom(page);
  await expect(shareButton(page)).toBeVisible();
  const logged = page.waitForEvent('console', (line) => line.text().includes('native log'));

  await phone.rule({ 'plugins.run': { refuse: 'the user said no' } });
  await shareButton(page).click();
  await expect(page.getByText('Sorry, something went wrong while sharing your screen.')).toBeVisible();
  await expect.poll(() => box.room.displays).toEqual([]);

  await phone.rule({ 'plugins.takeLogs': { answer: [{ name: 'webrtc_log_1', text: 'the encoder starts\n' }] } });
  await shareButton(page).click();
  await expect.poll(() => [...box.room.receivers.values()][0]?.frames ?? 0).toBeGreaterThan(0);
  await phone.raise('resume', null);
  await logged;
});
