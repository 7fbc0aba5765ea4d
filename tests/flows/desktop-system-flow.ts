/*
 * Checks how the desktop application fits into its system: rights, menus, ending and restarting,
 * opening at login, links, Bluetooth, windows and downloads. Scripted modules and system programs
 * such as reg and powershell give prepared answers and record how they were called, while files,
 * processes and window titles show what the application did. Where the application restarts, the
 * test connects again, since the old page closes with its process. A wait for that closing begins
 * before the step that causes it.
 */
import type { DesktopApi } from '../../shells/desktop/api.ts';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { chooseLabs, openAnnouncement, startButton } from './announcements.ts';
import { AMIRA, enterRoom, expect, logIn, openRoom, shareButton, test } from './desktop.ts';

/**
 * Builds the script of a permissions program in which just the right to the screen varies. A call
 * that begins with ask succeeds without changing anything, so a test grants the right by scripting
 * the program anew. A call that begins with status prints one line for each right, such as screen
 * denied, and ends.
 */
const rights = (status: string) => [
  { args: '^ask', steps: [{ exit: 0 }] },
  {
    args: '^status',
    steps: [
      ...['accessibility', 'camera', 'microphone'].map((right) => ({ print: `${right} authorized` })),
      { print: `screen ${status}` },
      { exit: 0 },
    ],
  },
];

test('macOS shares once the user has granted the right, and the application has started again', async ({
  backend,
  box,
  desktop,
}) => {
  await backend.change('organisations', '1', { video_config: { mac_native_streaming: { default: 'webrtc' } } });
  await desktop.script('permissions', rights('denied'));
  const page = await desktop.start({ system: 'mac' });
  await enterRoom(page);
  await shareButton(page).click();
  const dialog = page.getByRole('dialog', { name: 'Permissions Required' });
  // Accessibility isn't in the dialog, although the program reports it too. The microphone is
  // already authorized, so its button has nothing left to ask for.
  await expect(dialog.getByRole('heading', { level: 3 })).toHaveText(['Microphone', 'Screen Recording', 'Camera']);
  await expect(dialog.getByRole('button', { name: 'Open Microphone Preferences' })).toBeDisabled();
  expect(box.room.displays).toEqual([]);

  await dialog.getByRole('button', { name: 'Open Screen Recording Preferences' }).click();
  await expect.poll(() => desktop.calls('permissions')).toContainEqual({ args: ['ask', 'screen'] });
  await desktop.script('permissions', rights('authorized'));
  // Listening begins before the click, or a quick restart could close the page unnoticed.
  const gone = page.waitForEvent('close');
  await dialog.getByRole('button', { name: 'Restart' }).click();
  await gone;

  // The restarted application has a new page. There the new right counts, and the same click now
  // leads to a display instead of the dialog.
  const again = await desktop.connect();
  await openRoom(again);
  await shareButton(again).click();
  await expect.poll(() => box.room.displays).toHaveLength(1);
});

test('a Mac shares its sound through a device of the application, and lets nobody announce without the rights', async ({
  backend,
  box,
  desktop,
}) => {
  await backend.change('organisations', '1', { video_config: { mac_native_streaming: { default: 'webrtc' } } });
  await desktop.script('permissions', rights('authorized'));
  const env = { DURU_BROWSER_FLAGS: '--remote-debugging-port=0 --use-fake-device-for-media-stream' };
  const page = await desktop.start({ system: 'mac', env });
  await enterRoom(page);
  await page.evaluate(() => {
    const { mediaDevices } = navigator;
    // The original is bound to its object, because the browser refuses the call without it. It is
    // kept aside, because the replacement below would otherwise call itself.
    const list = mediaDevices.enumerateDevices.bind(mediaDevices);
    // The label of the browser's object is read-only, so a plain copy carries the new one.
    // Microphones get the name by which the client finds its own sound device; other kinds keep
    // theirs.
    const renamed = ({ deviceId, groupId, kind, label }: MediaDeviceInfo) =>
      ({ deviceId, groupId, kind, label: kind === 'audioinput' ? 'Duru (Virtual)' : label }) as MediaDeviceInfo;
    mediaDevices.enumerateDevices = async () => (await list()).map(renamed);
  });
  await shareButton(page).click();
  await expect.poll(() => [...box.room.receivers.values()][0]?.hasAudio).toBe(true);
  await page.getByRole('button', { name: 'Stop', exact: true }).click();

  // The rights are withdrawn while the application runs, so it has to read them again. It does so
  // when the announcement is opened, and once more at its start, after the dialog was dismissed.
  await desktop.script('permissions', rights('denied'));
  await openAnnouncement(page);
  const dialog = page.getByRole('dialog', { name: 'Permissions Required' });
  await expect(dialog).toBeVisible();
  await dialog.press('Escape');
  await expect(dialog).toBeHidden();
  await chooseLabs(page);
  await startButton(page).click();
  await expect(dialog).toBeVisible();
});

test('the menu of a Mac’s second display goes with the share', async ({ backend, box, desktop }) => {
  const video_config = { mac_native_streaming: { default: 'webrtc' }, mac_extended_desktop: { default: 'enabled' } };
  await backend.change('organisations', '1', { video_config });
  await desktop.script('permissions', rights('authorized'));
  // The number 1 is also the id of the display plugged in below, so the client can find the
  // virtual display among those of the system.
  await desktop.install('extend', { getExtend: true, getVirtualDisplayId: 1, start: true });
  await desktop.install('menu');
  // Each time the box lists its displays, the client draws the menu anew. It first waits for this name.
  await desktop.script('util', [{ calls: { getPrimaryMonitorName: [{ wait: 1000 }, { answer: 'Own' }] } }]);
  await desktop.plugIn({ id: '1', left: 0, top: 0, width: 1600, height: 900, primary: true, scale: 1 });
  const page = await desktop.start({ system: 'mac', env: { DURU_RELEASE: '23.1.0' } });
  await enterRoom(page);
  await shareButton(page).click();
  const last = async () => (await desktop.asked('menu')).at(-1)?.[0];
  await expect.poll(last).toBe('show');
  await expect.poll(() => box.room.displays[0]?.data.ready).toBe(true);
  const names = async () => (await desktop.asked('util')).filter(([name]) => name === 'getPrimaryMonitorName').length;
  // A higher count shows that a new drawing of the menu has begun and now waits a second for the
  // name. Stop is clicked within this second, while the drawing is unfinished.
  const before = await names();
  box.room.pushDisplays();
  await expect.poll(names).toBeGreaterThan(before);
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect.poll(last).toBe('hide');
  // Longer than the second for which the name is held back: a drawing that outlived the share
  // would have shown the menu again by now.
  await page.waitForTimeout(1500);
  expect(await last()).toBe('hide');
});

test('Command-Q ends the application on a Mac, but not where an alert must reach its user', async ({
  backend,
  desktop,
}) => {
  // The launch also gives a promise of the process's end, which the last check needs.
  const { exited } = desktop.launch({ system: 'mac', env: { DURU_BROWSER_FLAGS: '--remote-debugging-port=0' } });
  const page = await desktop.connect();
  await enterRoom(page);
  // This first press must do nothing. The way to the preferences shows that the application still
  // answers, and its log shows that it hasn't even begun to quit.
  await page.keyboard.press('Meta+q');
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'Preferences' }).click();
  const logs = join(desktop.folder, 'profile', 'Logs');
  const [log = ''] = (await readdir(logs)).filter((name) => name.endsWith('.main'));
  expect(await readFile(join(logs, log), 'utf8')).not.toContain('quitting');

  // With this setting Command-Q ends the application. The client needs time to learn of the
  // change, so the keys are pressed again until the process has ended.
  await backend.change('organisations', '1', { enable_mac_cmd_q_override: true });
  let code: number | null | undefined;
  // Not awaited, since the presses below bring the end about. Until then code is undefined, and a
  // process that a signal has killed gives null, so 0 proves a regular end.
  void exited.then((end) => (code = end));
  await expect
    .poll(async () => {
      await page.keyboard.press('Meta+q').catch(() => {}); // fails once the application has ended
      return code;
    })
    .toBe(0);
});

test('a Mac can shut down while the window is closed', async ({ box: _box, desktop }) => {
  const options = { system: 'mac', env: { DURU_BROWSER_FLAGS: '--remote-debugging-port=0' } } as const;
  const page = await desktop.start(options);
  await enterRoom(page);
  // Closes the window as its user would. On a Mac the page lives on without it, and this is the
  // state in which the shutdown finds the application.
  await desktop.command('wmctrl', '-c', 'Duru');
  await expect.poll(() => desktop.command('wmctrl', '-l')).not.toContain('Duru');

  const closeAgain = async () => {
    // With this option the page's own handlers run and may keep it open, and the call doesn't wait
    // for the outcome. So the page is asked whether it has closed, and the closing is repeated
    // until it has.
    await page.close({ runBeforeUnload: true }).catch(() => {}); // fails once the page is gone
    return page.isClosed();
  };
  await expect.poll(closeAgain).toBe(true);
  desktop.launch(options); // another program has stopped the shutdown, and the user opens the window again
  const again = await desktop.connect();
  await expect(again.getByLabel('Room Filter').or(shareButton(again)).first()).toBeVisible();
});

test('the application opens at login for as long as its user wants it, and then without a window', async ({
  desktop,
}) => {
  const page = await desktop.start({ system: 'mac' });
  // A Mac opens at login what has a file in this folder. A missing file reads as none, so the same
  // poll can wait for its arrival and for its removal.
  const agent = () => readFile(join(desktop.folder, 'Library/LaunchAgents/duru.plist'), 'utf8').catch(() => 'none');
  await expect.poll(agent).toContain('<string>--was-opened-at-login</string>');
  await enterRoom(page);
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'Preferences' }).click();
  const preference = page.getByRole('button', { name: 'Open At Login' });
  // The preference is on from the start, so the first click turns it off and the second turns it
  // on again.
  await preference.click();
  await expect.poll(agent).toBe('none');
  await preference.click();
  await expect.poll(agent).not.toBe('none');
  await desktop.close();

  await desktop.script('reg', [{ steps: [{ exit: 0 }] }]);
  const hidden = await desktop.start({ system: 'windows', args: ['--was-opened-at-login'] });
  // The page must be complete before the window titles are read, or a slow start could pass for a
  // hidden window. The rooms appear without a new login, since the one from the first half was
  // kept.
  await expect(hidden.getByLabel('Room Filter')).toBeAttached();
  const titles = () => desktop.command('wmctrl', '-l');
  await expect.poll(titles).not.toContain('Duru');
  await expect
    .poll(() => desktop.calls('reg'))
    .toContainEqual({
      args: ['ADD', expect.stringMatching(/Run$/), '/v', 'Duru', '/t', 'REG_SZ', '/d', expect.anything(), '/f'],
    });
  // Windows runs this command for a link of the application's own scheme and puts the link in
  // place of %1. The quotes keep a link with spaces together as one argument.
  const command = expect.stringMatching(/duru\\shell\\open\\command$/);
  await expect
    .poll(() => desktop.calls('reg'))
    .toContainEqual({ args: ['ADD', command, '/ve', '/d', expect.stringMatching(/"%1"$/), '/f'] });
  // A second start must hand over to the running application and end by itself. The hidden window
  // then appears.
  await desktop.launch().exited;
  await expect.poll(titles).toContain('Duru');
  await hidden.getByRole('button', { name: 'Settings' }).click();
  await hidden.getByRole('button', { name: 'Preferences' }).click();
  await hidden.getByRole('button', { name: 'Open At Login' }).click();
  await expect
    .poll(() => desktop.calls('reg'))
    .toContainEqual({ args: ['DELETE', expect.stringMatching(/Run$/), '/v', 'Duru', '/f'] });
});

test('links of its own lead into the application, and without a tray the settings end it', async ({ desktop }) => {
  const { exited } = desktop.launch({ env: { DURU_BROWSER_FLAGS: '--remote-debugging-port=0' } });
  const page = await desktop.connect();
  await enterRoom(page);
  const entry = await readFile(join(desktop.folder, '.local/share/applications/duru.desktop'), 'utf8');
  expect(entry).toContain('MimeType=x-scheme-handler/duru;');
  // The flag m lets the anchors match at each line, so that the command can be cut out of the
  // whole entry.
  const [, command = ''] = /^Exec=(.*)$/m.exec(entry) ?? [];
  // Does what a Linux desktop does with a link: it puts the link in place of %u and runs the
  // command. The new process passes the link on, and the page that is already open goes there.
  await desktop.command('sh', '-c', command.replace('%u', 'duru:/delete_account'));
  await expect(page).toHaveURL(/delete-account/);

  await page.goBack();
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'Preferences' }).click();
  await page.getByRole('button', { name: 'Quit Duru' }).click();
  expect(await exited).toBe(0);
});

test('other programs see that a room is in use, and a crash brings the application back', async ({ desktop }) => {
  const shared = join(desktop.folder, 'shared');
  // PowerShell pads the names before the colon, and the lines end with a carriage return. Both
  // must be gone from the facts, where the name is Quick One, while a number stays text, as '64'.
  const processor = ['AddressWidth : 64', 'Name         : Quick One'].map((line) => ({ print: `${line}\r` }));
  await desktop.script('powershell', [{ args: 'CIM_Processor', steps: [...processor, { exit: 0 }] }]);
  const page = await desktop.start({ system: 'windows', env: { ALLUSERSPROFILE: shared } });
  await enterRoom(page);
  // The file is there while a room is in use, and none means that it is missing. It must also go
  // after a crash, or other programs would go on seeing a room in use.
  const mark = () => readFile(join(shared, 'Duru', 'active'), 'utf8').catch(() => 'none');
  await expect.poll(mark).toBe('');
  const facts = await page.evaluate(() => (globalThis as unknown as { duruHost: DesktopApi }).duruHost.system.facts());
  expect(facts).toMatchObject({ cpu: { AddressWidth: '64', Name: 'Quick One' }, os: {} });

  await page.keyboard.press('Control+Alt+Backslash');
  await expect.poll(() => desktop.command('wmctrl', '-l')).toContain('DevTools');

  const gone = page.waitForEvent('close');
  // The void keeps the page from waiting for an answer that can't come once its process has
  // crashed.
  const crash = () => void (globalThis as unknown as { duruHost: DesktopApi }).duruHost.system.crash();
  await page.evaluate(crash).catch(() => {}); // the browser may be gone before it can answer
  await gone;
  // Nothing is launched here: the application has to come back by itself, with a new page.
  const again = await desktop.connect();
  // The browser writes its storage every few seconds, so this sign-in may be lost.
  const login = again.getByRole('button', { name: 'Log In', exact: true });
  await expect(again.getByLabel('Room Filter').or(again.getByPlaceholder('Search')).or(login).first()).toBeVisible();
  await expect.poll(mark).toBe('none');
});

test('rooms nearby are listed while the computer hears their boxes', async ({ backend, desktop }) => {
  // The module prints this when it starts. It tells the client that Bluetooth is on, and the
  // search for 180A follows.
  const isOn = JSON.stringify({ event: 'state', data: ['poweredOn'] });
  await desktop.script('bluetooth', [{ calls: {}, steps: [{ print: isOn }] }]);
  const page = await desktop.start({ system: 'windows' });
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await logIn(page, AMIRA);
  await expect.poll(() => desktop.asked('bluetooth')).toEqual([['start', '180A']]);

  const { short = '', name = '' } = backend.state.data.rooms.find((room) => room.name === 'Physics Lab') ?? {};
  // A box sends a zero and then the characters of its room's short name: AB would give 0, 65, 66.
  // The client has to find the room from these bytes.
  const data = [0, ...Buffer.from(short)];
  const box = { id: 'b', rssi: -60, localName: 'Duru', serviceData: [{ uuid: '180a', data }] };
  // The same id is heard first without service data, which mustn't keep the complete report after
  // it from listing the room. That report has its uuid in small letters, although the search was
  // started with 180A.
  await desktop.tell('bluetooth', 'heard', { ...box, localName: 'Headphones', serviceData: undefined });
  await desktop.tell('bluetooth', 'heard', box);
  const nearby = page.getByRole('complementary').getByRole('button', { name });
  await expect(nearby).toBeVisible();
  await desktop.order('bluetooth', { die: true });
  await expect(page.getByText('Grant Duru permission to use Bluetooth')).toBeVisible();
});

test('a closed window that its user brings back from the taskbar is open again', async ({
  backend,
  box: _box,
  desktop,
}) => {
  const programs = join(desktop.folder, 'programs');
  await mkdir(programs);
  // This computer can't hide windows, as some systems can't.
  await writeFile(join(programs, 'xdotool'), '#!/bin/sh\nexit 1\n', { mode: 0o755 });
  // The folder stands first in the PATH, so the client meets the failing xdotool before a real one
  // and has to minimise the window instead of hiding it.
  const page = await desktop.start({ env: { PATH: `${programs}:${process.env.PATH}` } });
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await logIn(page, AMIRA);
  await expect(page.getByLabel('Room Filter')).toBeVisible();

  await desktop.command('wmctrl', '-c', 'Duru');
  const state = async () =>
    (await page.evaluate(() => (globalThis as unknown as { duruHost: DesktopApi }).duruHost.window.state())).state;
  await expect.poll(state).toBe('minimized');
  // Emptied once the window is minimised, so that the request awaited below comes from its return
  // and not from the login.
  backend.log.clear();
  await desktop.command('wmctrl', '-a', 'Duru');
  // The client reads again what may have changed in the meantime.
  await expect.poll(() => backend.log.requests).toContain('GET organisations/1');

  // A whiteboard fills the screen, also after its window was closed.
  await openRoom(page);
  await page.getByRole('button', { name: 'Whiteboard', exact: true }).click();
  await expect.poll(state).toBe('fullscreen');
  await desktop.command('wmctrl', '-c', 'Duru');
  await expect.poll(state).toBe('minimized');
  await desktop.command('wmctrl', '-a', 'Duru');
  await expect.poll(state).toBe('fullscreen');
});

test('the application brings a school of its own when another program holds the usual port', async ({ desktop }) => {
  // Many development servers answer every address with a page.
  const other = createServer((_request, response) => response.end('<!doctype html>'));
  // An error resolves this too: if the port can't be had because another program holds it, the
  // test already has what it needs.
  await new Promise((resolve) => other.once('error', resolve).listen(3000, '127.0.0.1', () => resolve(null)));
  // Without this variable the application chooses its school itself. It mustn't take the usual
  // port just because something answers there.
  const page = await desktop.start({ env: { DURU_CONFIG: undefined } });
  await enterRoom(page);
  await expect(shareButton(page)).toBeVisible();
  other.close();
});

test('a download leaves the file alone that has the same name', async ({ desktop }) => {
  const page = await desktop.start({ noDefaults: true });
  await page.evaluate(() => {
    // The link carries its own content, so no server is needed, and its download attribute makes
    // the browser save the content instead of opening it.
    const link = document.createElement('a');
    Object.assign(link, {
      download: 'results.csv',
      href: 'data:text/csv,Ada;7',
      id: 'results',
      textContent: 'Results',
    });
    document.body.prepend(link);
  });
  // The folder may be missing before the first download, and then counts as empty.
  const downloads = () => readdir(join(desktop.folder, 'Downloads')).catch(() => []);
  for (const name of ['results.csv', 'results (1).csv']) {
    // The wait after each click matters: the second file gets its number because the first name is
    // already taken.
    await page.locator('#results').click();
    await expect.poll(downloads).toContain(name);
  }
});
