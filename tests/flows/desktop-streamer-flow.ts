/*
 * Drives the desktop application through whole shares and checks what its native modules, the room
 * and the box were told. Modules are installed or scripted with prepared answers before the steps
 * that use them; then the page is clicked as a user would do it. Later, tell and order let a
 * module speak or die, and asked returns the calls it has received. Effects arrive late, so the
 * tests poll for them; where something must not happen, they first wait for a later effect or a
 * fixed time.
 */
import { chmod, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { BACKEND_DEFAULTS, VIDEO_CONFIG } from '../../peers/backend/subjects/organisations/video-config.ts';
import type { Box } from '../../peers/box/index.ts';
import { enterRoom, expect, reload, shareButton, test, type Desktop } from './desktop.ts';
import { chooseMethod, receivePicture } from './native-share.ts';

/**
 * The room gives these as strings, while the start calls expected below carry numbers: resolution
 * '1080' becomes 1920 and 1080, and frame_rate '30' becomes 30.
 */
const ORDER = { frame_rate: '30', quality: 'standard', resolution: '1080' };

const share = (page: Page) => shareButton(page).click();

/** Goes from the first screen to the picture on the display. */
async function shareInRoom(page: Page, box: Box) {
  await enterRoom(page);
  await share(page);
  await receivePicture(box);
}

const stop = (page: Page) => page.getByRole('button', { name: 'Stop', exact: true }).click();
const hostOf = ({ url }: Box) => new URL(url).hostname;
const failure = (page: Page) => page.getByText('Sorry, something went wrong while sharing your screen.').first();

/** The calls of a native module without its questions, which change nothing. */
async function changes(desktop: Desktop, module: string) {
  // The beginning of the name decides: getNetworkStats and isInitialized drop out,
  // setProfilingMode and start stay. Without this the exact lists below would depend on how often
  // the client asks.
  return (await desktop.asked(module)).filter(([name]) => !/^(?:get|has|is)/.test(name));
}

/** Lets somebody touch the display. */
function touch({ room }: Box, contact: object) {
  // A display must already be in the room. Without further details the message is a tap of finger
  // 0 that is lifted again. The contact is spread last, so that a caller can turn it into a press
  // with down, another finger with slot, or a pen with type.
  room.tell(room.displays[0]!.client.id, 'input', {
    name: 'touch_tap',
    type: 'touch',
    slot: 0,
    down: false,
    ...contact,
  });
}

test('Windows: the streamer gets its settings, its log has effects, and the end undoes everything', async ({
  backend,
  box,
  desktop,
}) => {
  const video_config = {
    ...VIDEO_CONFIG,
    hardware_encoding_intel: { default: 'enabled', max: 'enabled' },
    windows_native_streaming: { default: 'native', force_default: false },
  };
  await backend.change('organisations', '1', { video_config });
  box.room.streamOrder = ORDER;
  // This message serves twice: told by the test, it ends the share, and through stopSteps the
  // streamer prints it in the middle of a stop, before its answer.
  const single = ['general', 'DDVideoCapturer', 'Switched to PC screen only mode.'];
  const stopSteps = [{ print: JSON.stringify({ event: 'log', data: single }) }, { answer: null }];
  await desktop.script('streamer', [{ calls: { getNetworkStats: [{ answer: { rtt_ms: 3 } }], stop: stopSteps } }]);
  await desktop.install('audio', { hasDuruAudioDevice: true });
  await desktop.install('extend', { getExtend: true, isInitialized: true, start: true });
  await desktop.install('util', { hasMultipleMonitors: false });
  // The client learns the handle of its window from PowerShell. The printed text, with its
  // carriage return, must arrive as the number 4711 at the end of the start call.
  await desktop.script('powershell', [{ args: 'MainWindowHandle', steps: [{ print: '4711\r' }, { exit: 0 }] }]);
  await desktop.install('robot_touch', { getScreenSize: { height: 1080, scale: 1, width: 1920, x: 0, y: 0 } });
  const page = await desktop.start({ system: 'windows', env: { DURU_RELEASE: '10.0.22631' } });
  await shareInRoom(page, box);

  // The last two arguments are added at each use, because the flag before the window's handle
  // changes: it is true at the first start and false in the later ones, after the streamer has
  // logged that hardware acceleration failed.
  const start = ['start', hostOf(box), '7100', '8003', 'VCT_DD', 1920, 1080, 30, 30, 4, true];
  const own = 4711;
  await expect
    .poll(() => changes(desktop, 'streamer'))
    .toEqual([
      ['setProfilingMode', 'PM_DISABLED'],
      [...start, true, own],
      ['setConsumerCount', 0],
    ]);
  await expect
    .poll(() => box.log.find(({ name }) => name === 'stream_network_stats')?.data.stats)
    .toEqual({ rtt_ms: 3 });

  // The streamer tells which screen it sends. Touches on the room's display land on this screen.
  const cases: [screen: string, shown: [number, number], pixel: [number, number]][] = [
    ['1920x1080+0,0@1', [0.25, 0.5], [480, 540]],
    ['1024x768+0,0@1', [0.125, 0.25], [0, 192]],
    ['1024x768+0,0@1', [0.5, 0.5], [512, 384]],
    ['1080x1920+0,0@1', [0.5, 0.25], [540, 480]],
    ['1080x1920+0,0@1', [0.1, 1], [0, 1920]],
    ['1920x1080+-1920,0@1', [0.5, 0.5], [-960, 540]],
    ['1920x1080+0,0@1.5', [0.5, 0.5], [640, 360]],
  ];
  // Some screens are narrower than the room's display, so bars take part of it. A 1024x768 picture
  // fills 0.75 of the width of a 16:9 display, from 0.125 to 0.875, so a touch at 0.125 is pixel
  // 0. A touch at 0.1 lies in the bar beside the portrait screen and is held at its edge, also 0.
  // The screen's offset is added, -1920 + 960 = -960, and its scale divides, 960 / 1.5 = 640.
  for (const [screen, [x, y], pixel] of cases) {
    // Calls up to this count are cut off below, so that a touch of the preceding case can't pass
    // for one of this case.
    const before = (await desktop.asked('robot_touch')).length;
    await desktop.tell('streamer', 'log', 'general', 'DDVideoCapturer', `Duplicating: ${screen}`);
    await expect
      .poll(async () => {
        // Sent anew at each attempt, since the streamer's message takes its own way to the client,
        // and an early touch may still be placed on the screen before it.
        touch(box, { x, y });
        const [, contacts] = (await desktop.asked('robot_touch')).slice(before).at(-1) ?? [];
        const [contact] = (contacts ?? []) as { x: number; y: number }[];
        return contact && [Math.round(contact.x), Math.round(contact.y)];
      }, screen)
      .toEqual(pixel);
  }

  await desktop.tell('streamer', 'log', 'error', 'Streamer', 'Hardware acceleration failed: no device');
  await desktop.tell('streamer', 'log', ...single);
  await expect.poll(() => box.room.displays).toEqual([]);
  // The first order comes from the start of the application, before there is a share. The share
  // switches to the application's own device, and its end switches back.
  await expect
    .poll(() => changes(desktop, 'audio'))
    .toEqual([['setToDefaultAudio'], ['setToDuruAudio', true], ['setToDefaultAudio']]);
  expect(await changes(desktop, 'extend')).toEqual([['start', 1920, 1080], ['stop']]);
  expect((await desktop.asked('streamer')).at(-1)).toEqual(['stop']);

  await share(page);
  await receivePicture(box);
  await expect.poll(() => changes(desktop, 'streamer')).toContainEqual([...start, false, own]);

  // The streamer's messages while it ends must not answer a presenter's question.
  const [device] = box.room.devices.values();
  const presenter = box.enter({ name: 'Dana', presenter: true });
  await box.act(presenter, 'display_stream', { hidden: true, id: device?.id, version: 3 });
  await expect.poll(async () => (await desktop.asked('streamer')).at(-1)).toEqual(['stop']);
  // The streamer has stopped before the user answers; the confirmation brings the new start.
  await page.getByRole('button', { name: 'Confirm Option' }).click();
  await expect.poll(async () => (await changes(desktop, 'streamer')).at(-1)).toEqual([...start, false, own]);
  await receivePicture(box);
  await stop(page);
});

test('where no streamer is installed, a school that forces its default shares by WebRTC', async ({
  backend,
  box,
  desktop,
}) => {
  const linux_native_streaming = { default: 'native', force_default: true };
  // The defaults come first, so that the forced method for Linux replaces theirs.
  await backend.change('organisations', '1', { video_config: { ...BACKEND_DEFAULTS, linux_native_streaming } });
  const page = await desktop.start();
  await enterRoom(page);
  await share(page);
  await expect.poll(() => box.room.displays[0]?.data).toMatchObject({ ready: true, stream: 'webrtc' });
});

test('Linux: a streamer that hangs, dies or doesn’t start ends the share with a word', async ({
  backend,
  box,
  desktop,
}) => {
  chooseMethod(backend, 'native', 'linux');
  box.room.streamOrder = ORDER;
  // The client learns from pacmd which sound to send. This script stands first in the PATH and
  // names speakers as the default sink, from which the last argument of the start call below is
  // made, speakers.monitor.
  const pacmd = join(desktop.folder, 'pacmd');
  await writeFile(pacmd, '#!/bin/sh\necho "Default sink name: speakers"\n');
  await chmod(pacmd, 0o755);
  // The first failure: the program ends at once with code 1.
  await desktop.script('streamer', [{ steps: [{ exit: 1 }] }]);
  const page = await desktop.start({ env: { PATH: `${desktop.folder}:${process.env.PATH}` } });
  await enterRoom(page);

  await share(page);
  await expect(failure(page)).toBeVisible();
  await expect.poll(() => box.room.displays).toEqual([]);

  // The second failure: an empty list of steps leaves the call unanswered, so that the client has
  // to give up by itself.
  await desktop.script('streamer', [{ calls: { start: [] } }]);
  await share(page);
  await expect
    .poll(() => desktop.asked('streamer'))
    .toEqual([['start', hostOf(box), 7100, 8003, 1920, 1080, 30, 30, 'speakers.monitor']]);
  await expect(failure(page)).toBeVisible();
  await expect.poll(() => box.room.displays).toEqual([]);

  // The third failure needs a streamer that works. The picture, the Stop button and a question for
  // statistics show that the share is running before the program dies, so this end can't be
  // mistaken for a failed start.
  await desktop.install('streamer');
  await share(page);
  await receivePicture(box);
  await expect(page.getByRole('button', { name: 'Stop', exact: true })).toBeVisible();
  await expect.poll(() => desktop.asked('streamer')).toContainEqual(['getNetworkStats']);
  await desktop.order('streamer', { die: true });
  await expect.poll(() => box.room.displays).toEqual([]);
  await expect(shareButton(page)).toBeEnabled();
});

test('Windows over WebRTC: the second display begins beside the own one, also after a camera, and goes with the share', async ({
  box,
  desktop,
}) => {
  // The room's display has 1920x1200 pixels, while the stream has 1080 lines. The second display
  // keeps the shape of the room's: 1080 * 1920 / 1200 = 1728, the width that extend is asked for
  // below.
  box.room.streamOrder = { ...ORDER, output_resolution: { height: 1200, width: 1920 } };
  await desktop.install('extend', { getExtend: true, isInitialized: true, start: true });
  await desktop.install('insomnia');
  await desktop.install('util', { hasMultipleMonitors: false });
  await desktop.install('robot_pen');
  const own = { id: '1', left: 0, top: 0, width: 1600, height: 900, primary: true, scale: 1.5 };
  await desktop.plugIn(own);
  // Port 0 lets the browser choose a free one, and the fake device lets Share Camera work on a
  // machine without a camera.
  const flags = '--remote-debugging-port=0 --use-fake-device-for-media-stream';
  const env = { DURU_BROWSER_FLAGS: flags, DURU_RELEASE: '10.0.22631' };
  const page = await desktop.start({ system: 'windows', env });
  await enterRoom(page);
  await page.getByRole('button', { name: 'Share Camera' }).click();
  await expect.poll(() => box.room.displays[0]?.data.ready).toBe(true);
  // A camera needs no second display. Its share still accounts for the first of the two pairs of
  // start and stop that insomnia has received at the end.
  expect(await changes(desktop, 'extend')).toEqual([]);
  await page.getByRole('button', { name: 'Back' }).last().click();
  await share(page);
  await expect.poll(() => changes(desktop, 'extend')).toEqual([['start', 1728, 1080]]);
  // The system arranges its displays anew before it has the second display.
  await desktop.plugIn({ ...own, top: 1 });
  // Time for the client to act on the changed arrangement. If it took this change for the arrival
  // of the second display, it would go on without one.
  await page.waitForTimeout(1000);
  await desktop.plugIn(own, { id: '2', left: 1600, top: 0, width: 1728, height: 1080, primary: false, scale: 1 });
  await expect.poll(() => box.room.displays[0]?.data.ready).toBe(true);

  // The client must report a held pen to the system again and again, also while its window is minimised.
  await page.getByRole('button', { name: 'Hide' }).click();
  const pens = async () => (await desktop.asked('robot_pen')).map(([, contacts]) => contacts as { x: number }[]);
  // The second display begins at 1600 in the units of the own one, whose scale is 1.5, so at pixel
  // 2400. Half of its own 1728 pixels adds 864, and the pen must land at 3264.
  await expect
    .poll(async () => {
      touch(box, { type: 'pen', down: true, slot: 1, pressure: 0.5, x: 0.5, y: 0.5 });
      return (await pens()).at(-1)?.[0]?.x;
    })
    .toBe(1600 * 1.5 + 1728 / 2);
  // The room sends nothing during the next second, so further calls come from the client's own
  // repetition. More than ten of them rule out a timer that the browser has slowed down to one
  // tick a second, as it does in hidden pages.
  const before = (await pens()).length;
  await page.waitForTimeout(1000);
  expect((await pens()).length - before).toBeGreaterThan(10);
  // Without down the pen counts as lifted. The slot must be that of the held pen, or the client
  // would go on reporting it.
  touch(box, { type: 'pen', slot: 1, x: 0.5, y: 0.5 });
  const lifted = async () => (await pens()).at(-1);
  await expect.poll(lifted).toEqual([expect.objectContaining({ down: false, tap: true })]);

  // The window is minimised, so the mouse can't click it.
  await page.getByRole('button', { name: 'Stop', exact: true }).dispatchEvent('click');
  await expect.poll(() => changes(desktop, 'extend')).toEqual([['start', 1728, 1080], ['stop']]);
  const [start, end] = [['start'], ['stop']];
  await expect.poll(() => desktop.asked('insomnia')).toEqual([start, end, start, end]);
});

test('a pause takes the client’s window off the display that the room sees', async ({ backend, box, desktop }) => {
  chooseMethod(backend, 'native', 'windows');
  await desktop.install('streamer');
  await desktop.install('extend', { getExtend: true, isInitialized: true, start: true });
  const own = { id: '1', left: 0, top: 0, width: 900, height: 900, primary: true, scale: 1 };
  // The own display covers 0 to 900 and the second one 900 to 1600. So the window begins on the
  // own display, at 193, and wmctrl moves it to 1000, onto the one that the room sees.
  await desktop.plugIn(own, { ...own, id: '2', left: 900, width: 700, primary: false });
  const page = await desktop.start({ system: 'windows' });
  await shareInRoom(page, box);
  const place = () => page.evaluate(() => [screenX, screenY]);
  await expect.poll(place).toEqual([193, 0]);
  await desktop.command('wmctrl', '-r', 'Duru', '-e', '0,1000,300,-1,-1');
  await expect.poll(place).toEqual([1000, 300]);

  await page.getByRole('button', { name: 'Pause' }).click();
  await expect.poll(() => box.room.displays[0]?.data.frozen).toBe(true);
  // This isn't polled: when the room hears of the pause, the window must already have left, or the
  // frozen picture could still show it.
  expect(await place()).toEqual([193, 0]);
});

test('touches on the display count only while it shows the screen, but each finger can be lifted', async ({
  backend,
  box,
  desktop,
}) => {
  chooseMethod(backend, 'native', 'windows');
  await desktop.install('streamer');
  await desktop.install('robot_touch', { getScreenSize: { height: 1080, scale: 1, width: 1920, x: 0, y: 0 } });
  const page = await desktop.start({ system: 'windows' });
  await shareInRoom(page, box);
  /** The places that were pressed on this computer, and whether a finger is there now. */
  const touches = async () => {
    // The module is asked for its screen size too, so just the calls named touch count. Each
    // carries a list of contacts. Joined in order, these lists end with the latest state, and
    // their slots name each finger that was ever reported.
    const all = (await desktop.asked('robot_touch')).flatMap(([call, contacts]) =>
      call === 'touch' ? [contacts] : [],
    );
    const contacts = all.flat() as { down: boolean; slot: number }[];
    return { isDown: contacts.at(-1)?.down, slots: [...new Set(contacts.map(({ slot }) => slot))] };
  };
  const hold = () =>
    expect
      .poll(() => {
        touch(box, { down: true, x: 0.5, y: 0.5 });
        return touches();
      })
      .toEqual({ isDown: true, slots: [0] });
  await hold();

  await page.getByRole('button', { name: 'Pause' }).click();
  await expect.poll(() => box.room.displays[0]?.data.frozen).toBe(true);
  await expect(page.getByRole('button', { name: 'Resume' })).toBeVisible();
  // The new press is sent before the lifting. Once the lifting has arrived, the press would have
  // arrived too, so the missing slot 1 shows that it was dropped during the pause.
  touch(box, { down: true, slot: 1, x: 0.1, y: 0.1 });
  touch(box, { x: 0.5, y: 0.5 });
  await expect.poll(touches).toEqual({ isDown: false, slots: [0] });
  await page.getByRole('button', { name: 'Resume' }).click();
  await hold();
});

test('a share mutes this computer until its end, and the display goes on with its sound', async ({
  backend,
  box,
  desktop,
}) => {
  chooseMethod(backend, 'native', 'windows');
  await desktop.install('streamer');
  // Without a sound device of the application the client mutes the computer. In the first test,
  // where the device exists, it switches to that instead.
  await desktop.install('audio', { hasDuruAudioDevice: false });
  const page = await desktop.start({ system: 'windows' });
  const orders = async () => (await changes(desktop, 'audio')).map(([name]) => name);
  await shareInRoom(page, box);
  await expect.poll(orders).toEqual(['mute']);
  // The display follows the volume of this computer, 40 becoming 0.4, but it must not be muted
  // along with it, so no set_mute may reach the box.
  await desktop.tell('audio', 'volume', 40, true);
  await expect.poll(() => box.room.displays[0]?.data.volume).toBe(0.4);
  expect(box.requests).not.toContain('set_mute');
  await stop(page);
  await expect.poll(orders).toEqual(['mute', 'unmute']);
});

test('a silent module keeps nobody from sharing, and a share ends when the computer has slept', async ({
  backend,
  box,
  desktop,
}) => {
  chooseMethod(backend, 'native', 'windows');
  await desktop.install('streamer');
  // An empty list leaves the question unanswered for good. The client must stop waiting by itself,
  // or the streamer would never start.
  await desktop.script('extend', [{ calls: { isInitialized: [] } }]);
  await desktop.script('audio', [{ calls: { hasDuruAudioDevice: [] } }]);
  const page = await desktop.start({ system: 'windows' });
  await shareInRoom(page, box);
  await expect.poll(async () => (await changes(desktop, 'streamer')).map(([name]) => name)).toContain('start');

  await desktop.sleep(3600);
  await expect.poll(() => box.room.displays).toEqual([]);
  await expect.poll(async () => (await desktop.asked('streamer')).at(-1)).toEqual(['stop']);
  await expect(shareButton(page)).toBeEnabled();
});

test('a screenshot of a share that the page doesn’t send is taken on this computer', async ({
  backend,
  box,
  desktop,
}) => {
  chooseMethod(backend, 'native', 'windows');
  await desktop.install('streamer');
  const page = await desktop.start({ system: 'windows' });
  await shareInRoom(page, box);
  await page.getByRole('button', { name: 'Home' }).click();
  await page.getByRole('button', { name: 'Screenshot' }).click();
  await expect(page.getByText('Screenshot saved!')).toBeVisible();
  // Checked after the success message, when a request to the box would already be in its list.
  expect(box.requests).not.toContain('get_screenshot');
});

test('a computer gets its sound back when a share ends while it still begins', async ({ box, desktop }) => {
  // The answer comes 1.5 seconds late. This opens a gap in which the share has begun but its sound
  // isn't switched yet, and the display is taken away within this gap.
  await desktop.script('audio', [{ calls: { hasDuruAudioDevice: [{ wait: 1500 }, { answer: true }] } }]);
  await desktop.install('extend', { isInitialized: false });
  const page = await desktop.start({ system: 'windows' });
  await enterRoom(page);
  await expect.poll(() => changes(desktop, 'audio')).toEqual([['setToDefaultAudio']]);
  await share(page);
  // The displays may not be cleared earlier: until this question is out, the share hasn't reached
  // the gap.
  await expect.poll(async () => (await desktop.asked('audio')).at(-1)).toEqual(['hasDuruAudioDevice']);
  box.room.clear([1, 2, 3, 4]);
  box.room.pushDisplays();
  // The client asks for the second display after it has switched the sound.
  await expect.poll(() => desktop.asked('extend')).toEqual([['isInitialized']]);
  // The late answer was true, so the client may still have switched to its own device. Whatever it
  // did, its last order must bring the usual one back.
  expect((await changes(desktop, 'audio')).at(-1)).toEqual(['setToDefaultAudio']);
});

test('a reload ends the streamer of the page before it', async ({ backend, box, desktop }) => {
  chooseMethod(backend, 'native', 'windows');
  await desktop.install('streamer');
  const page = await desktop.start({ system: 'windows' });
  await shareInRoom(page, box);
  await expect.poll(() => changes(desktop, 'streamer')).toContainEqual(expect.arrayContaining(['start']));
  const runs = async () => {
    // These options list the processes with their environment and at full width. The folder tells
    // the streamer of this test from those of tests that run at the same time.
    const programs = (await desktop.command('ps', 'axeww')).split('\n');
    return programs.some((line) => line.includes('stand-in.mjs streamer') && line.includes(desktop.folder));
  };
  // Without this check, a search text that matches nothing would pass the wait for false below.
  expect(await runs()).toBe(true);
  await reload(page);
  await expect.poll(runs).toBe(false);
});
