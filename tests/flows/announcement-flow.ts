import { connect, createServer } from 'node:net';
import type { Page } from '@playwright/test';
import { VideoAnnouncementQualityBitrates } from '../../app/lib/enums/announcements.ts';
import { colourOf, type Box } from '../../peers/box/index.ts';
import { stageOf } from '../../peers/box/subjects/video-announcement/index.ts';
import { createMediaServer } from '../../shells/desktop/media-server.ts';
import { playerOf, prepareAnnouncement, seesColour, seesMovement, startButton, takeTurn } from './announcements.ts';
import { expect, signIn, test as base } from './client.ts';
import { playDesktop } from './scripted-desktop.ts';

const MEDIA_SERVER = 'http://127.0.0.1:12819';

interface Fixtures {
  /** A newer box behind the backend's relay. It is in the same group as the older `box`. */
  newerBox: Box;
  /** The desktop application, ready to announce something on both boxes. */
  announcer: Page;
}

const test = base.extend<Fixtures>({
  newerBox: async ({ addBox, backend }, use) => {
    await backend.change('rooms', '7', { containerised: true });
    await use(await addBox('7'));
  },
  announcer: [
    async ({ baseURL, box: _box, newerBox: _newerBox, page }, use) => {
      const endTurn = await takeTurn();
      const { start, stop } = createMediaServer(baseURL ?? '');
      await page.context().grantPermissions(['camera', 'microphone']);
      await page.addInitScript(noteMedia);
      await page.addInitScript(paintScreen, `rgb(${SCREEN.join()})`);
      await playDesktop(page, {
        'capture.choose': () => {},
        'displays.list': () => [{ id: '1' }],
        'mediaServer.start': start,
        'mediaServer.stop': stop,
      });
      await signIn(page);
      await prepareAnnouncement(page);
      await use(page);
      await stop();
      endTurn();
    },
    { timeout: 0 }, // other workers may have their turn first
  ],
});

// These tests take turns anyway. In this mode one worker runs them all, and the other workers needn't wait.
test.describe.configure({ mode: 'default' });

/** Runs in the page. Keeps the connections and streams that the page opens, so that a test can ask what still runs. */
function noteMedia() {
  const peers: RTCPeerConnection[] = [];
  const streams: MediaStream[] = [];
  const { RTCPeerConnection: Peer } = globalThis;
  globalThis.RTCPeerConnection = class extends Peer {
    constructor(options?: RTCConfiguration) {
      super(options);
      peers.push(this);
    }
  };
  const note = (stream: MediaStream) => {
    streams.push(stream);
    return stream;
  };
  const { mediaDevices } = navigator;
  const { getUserMedia } = mediaDevices;
  mediaDevices.getUserMedia = async (wish) => note(await getUserMedia.call(mediaDevices, wish));
  const { captureStream } = HTMLCanvasElement.prototype;
  HTMLCanvasElement.prototype.captureStream = function (rate) {
    return note(captureStream.call(this, rate));
  };
  const running = () => [
    ...peers.filter(({ connectionState }) => connectionState !== 'closed').map(() => 'connection'),
    ...streams.flatMap((stream) =>
      stream.getTracks().flatMap(({ kind, readyState }) => (readyState === 'live' ? kind : [])),
    ),
  ];
  const unplug = (wanted: string) => {
    for (const track of streams.flatMap((stream) => stream.getTracks()))
      if (track.kind === wanted && !(track instanceof CanvasCaptureMediaStreamTrack)) track.stop();
    mediaDevices.dispatchEvent(new Event('devicechange'));
  };
  Object.assign(globalThis, { running, unplug });
}

/** Expects that only the camera and the microphone of the preview still run. */
async function expectOnlyPreview(page: Page, ...boxes: Box[]) {
  await expect(startButton(page)).toBeEnabled();
  const running = () => page.evaluate(() => (globalThis as unknown as { running: () => string[] }).running().sort());
  await expect.poll(running).toEqual(['audio', 'video']);
  for (const box of boxes) await expect.poll(() => playerOf(box)).toBeUndefined();
  await expect(fetch(MEDIA_SERVER)).rejects.toThrow();
}

const DARK = [40, 40, 40];
const CAMERA = [0, 135, 0];
const SCREEN = [190, 30, 90];

/** Runs in the page. The captured screen becomes a picture in which a lot moves, with a still margin of one colour. */
function paintScreen(margin: string) {
  const canvas = Object.assign(document.createElement('canvas'), { height: 720, width: 1280 });
  navigator.mediaDevices.getDisplayMedia = () => {
    const context = canvas.getContext('2d');
    setInterval(() => {
      for (let spot = 0; context && spot < 300; spot += 1) {
        context.fillStyle = `hsl(${Math.random() * 360} 90% 50%)`;
        context.fillRect(Math.random() * 1270, 100 + Math.random() * 500, 10, 10);
        context.fillStyle = margin;
        if (spot === 0) context.fillRect(0, 0, 1280, 100);
      }
    }, 33);
    return Promise.resolve(canvas.captureStream());
  };
}

test('displays of both kinds show the camera and let the office be heard', async ({
  announcer: page,
  backend,
  box,
  newerBox,
}) => {
  const both = [box, newerBox];
  const live = page.getByText('You are live on 2 displays.');
  /** What the older box shows until the user reads "live". */
  const early: (readonly number[])[] = [];
  const watch = setInterval(() => {
    const frame = playerOf(box)?.lastFrame;
    if (frame) early.push(colourOf(frame, { left: 0.3, top: 0.02, width: 0.4, height: 0.05 }));
  }, 100);
  await startButton(page).click();
  await expect(live).toBeVisible();
  clearInterval(watch);
  // The last pictures may already be those of the camera, because the test reads the page a little later.
  expect(early.length).toBeGreaterThan(10);
  for (const colour of early.slice(0, 10)) expect(Math.max(...colour)).toBeLessThan(60);
  for (const display of both) {
    await expect.poll(() => playerOf(display)?.frames).toBeGreaterThan(0);
    await seesMovement(display);
    await seesColour(display, 'edge', CAMERA);
    await expect.poll(() => playerOf(display)?.audible.perSecond).toBeGreaterThan(0);
  }

  // The user can switch off the microphone and the camera. The displays then say so. A double click doesn't switch the
  // microphone on again.
  await page.getByRole('button', { name: 'Toggle Microphone' }).dblclick();
  for (const display of both) {
    await seesColour(display, 'sign', DARK);
    await expect.poll(() => playerOf(display)?.audible.perSecond).toBe(0);
  }
  await page.getByRole('button', { name: 'Toggle Video' }).click();
  for (const display of both) await seesColour(display, 'edge', DARK);
  await page.getByRole('button', { name: 'Toggle Video' }).click();
  for (const display of both) await seesColour(display, 'edge', CAMERA);

  await page.getByRole('button', { name: 'End Video Announcement' }).click();
  // The announcement goes on for a moment, but nobody is seen or heard any more.
  await expect(live).toBeVisible();
  const last = both.map((display) => playerOf(display));
  await expect(page.getByText('Announcement ended')).toBeVisible();
  await expect(live).toBeHidden();
  for (const player of last) expect(Math.max(...colourOf(player!.lastFrame!))).toBeLessThan(60);
  await expectOnlyPreview(page, ...both);
  expect(backend.state.data.live_broadcasts).toMatchObject([{ is_stopped: true, live_broadcast_group_id: '1' }]);
});

test('the screen takes the place of the camera after a countdown, and no picture exceeds the school’s limit', async ({
  announcer: page,
  box,
  newerBox,
}) => {
  await page.evaluate(() => {
    const { addTransceiver } = RTCPeerConnection.prototype;
    const senders: RTCRtpSender[] = [];
    Object.assign(window, { senders });
    RTCPeerConnection.prototype.addTransceiver = function (...args) {
      const transceiver = addTransceiver.apply(this, args);
      senders.push(transceiver.sender);
      return transceiver;
    };
  });
  await startButton(page).click();
  await expect(page.getByText('You are live on 2 displays.')).toBeVisible();
  const toggle = page.getByRole('button', { name: 'Toggle Share Screen' });
  await toggle.click();
  await expect(page.getByRole('dialog')).toContainText(/Your main display will be shared in...\s*[321]/);
  for (const display of [box, newerBox]) await seesColour(display, 'edge', SCREEN);
  await expect(startButton(page)).toHaveCount(0);

  // The client has set this limit, and the browser keeps to it.
  const limits = await page.evaluate(() =>
    (window as unknown as { senders: RTCRtpSender[] }).senders
      .filter(({ track }) => track?.kind === 'video')
      .map((sender) => sender.getParameters().encodings[0]?.maxBitrate),
  );
  expect(limits).toEqual([VideoAnnouncementQualityBitrates.medium]);

  await toggle.click();
  for (const display of [box, newerBox]) await seesColour(display, 'edge', CAMERA);

  // The user presses "Stop sharing" in the browser's own bar.
  await page.evaluate(() => {
    const media = navigator.mediaDevices;
    const capture = media.getDisplayMedia.bind(media);
    media.getDisplayMedia = async (wishes) =>
      Object.assign(window, { screenShared: await capture(wishes) }).screenShared;
  });
  await toggle.click();
  for (const display of [box, newerBox]) await seesColour(display, 'edge', SCREEN);
  await page.evaluate(() => {
    const [track] = (window as unknown as { screenShared: MediaStream }).screenShared.getTracks();
    track?.stop();
    track?.dispatchEvent(new Event('ended'));
  });
  for (const display of [box, newerBox]) await seesColour(display, 'edge', CAMERA);

  await toggle.click();
  await page.getByRole('button', { name: 'Stop Live Broadcast' }).click();
  await expectOnlyPreview(page, box, newerBox);
});

test('who can’t show it is named, and what has begun ends', async ({ announcer: page, box, newerBox }) => {
  const both = [box, newerBox];
  const failure = page.getByRole('dialog', { name: 'Video Announcement Failed' });
  const start = async (text: string) => {
    await startButton(page).click();
    await expect(failure).toContainText(text);
    await failure.getByRole('button', { name: 'Cancel' }).click();
    await expectOnlyPreview(page, ...both);
    expect(await page.getByText('Announcement ended').count()).toBe(0);
  };

  const blocker = createServer();
  await new Promise<void>((resolve) => blocker.listen(12_819, '127.0.0.1', resolve));
  await startButton(page).click();
  await expect(failure).toContainText('Cannot show video announcement.');
  await failure.getByRole('button', { name: 'Cancel' }).click();
  await new Promise((resolve) => blocker.close(resolve));

  for (const { room } of both) stageOf(room).isTaken = true;
  await start('There are 2 out of 2 displays currently being used for another announcement.');

  stageOf(box.room).isTaken = false;
  box.room.set({ emergency: { id: '1', message: 'Lockdown', splash_url: '', user_id: null } });
  await start('1 display shows an emergency. 1 display shows another announcement.');

  // The boxes don't answer, or take the announcement and never get ready.
  box.room.set({ emergency: null });
  stageOf(newerBox.room).isTaken = false;
  box.faults = { getPorts: { silent: true } };
  newerBox.faults = { init_device: { silent: true } };
  await start('2 out of 2 displays are unavailable. Select other displays');
  box.faults = { startPlayer: { silent: true } };
  newerBox.faults = { announcements_video_start: { silent: true } };
  await start('2 out of 2 displays are unavailable. Select other displays');
});

test('the next announcement begins at once, though a browser keeps a spare connection open', async ({
  announcer: page,
  box,
  newerBox,
}) => {
  const live = page.getByText('You are live on 2 displays.');
  await startButton(page).click();
  await expect(live).toBeVisible();
  const spare = connect(Number(new URL(MEDIA_SERVER).port), '127.0.0.1');
  spare.on('error', () => {}); // the server breaks this connection off, which must not fail the test
  await page.getByRole('button', { name: 'End Video Announcement' }).click();
  await startButton(page).click();
  await expect(live).toBeVisible();
  await page.getByRole('button', { name: 'End Video Announcement' }).click();
  await expectOnlyPreview(page, box, newerBox);
  spare.destroy();
});

test('one silent display doesn’t stop the others, and an end in the portal ends it here', async ({
  announcer: page,
  box,
  newerBox,
}) => {
  newerBox.faults = { announcements_video_start: { silent: true } };
  await startButton(page).click();
  await expect(page.getByText('You are live on 2 displays.')).toBeVisible();
  await expect(page.getByText('1 display is currently not able to display your video announcement.')).toBeVisible();
  // The client tries again to reach a box that doesn't play. Now the newer box answers.
  newerBox.faults = {};
  await expect(page.getByText('You are live on 2 displays.')).toBeVisible();
  await seesMovement(newerBox);

  for (const { room } of [box, newerBox]) stageOf(room).end();
  await page.getByRole('dialog').getByRole('button', { name: 'Ok' }).click();
  await expectOnlyPreview(page, box, newerBox);
});

test('what was entered for one kind of announcement stays while the other one is open', async ({ announcer: page }) => {
  const texts = page.getByRole('button', { name: 'Messages' }).last();
  const text = page.getByPlaceholder('Type your message here...');
  await texts.click();
  await text.fill('Doors open at 2 PM.');
  await page.getByRole('button', { name: 'Video & Audio' }).click();
  await expect(startButton(page)).toBeEnabled();
  await texts.click();
  await expect(text).toHaveValue('Doors open at 2 PM.');
});

test('a start can be cancelled at every step', async ({ announcer: page, backend, box, newerBox }) => {
  const silent = { silent: true };
  const steps: [unanswered: string, boxes?: Box['faults']][] = [
    ['GET video_announcement_groups'],
    ['POST events/user'],
    ['POST live_broadcasts'],
    ['announcements_video_start', { announcements_video_start: silent, getPorts: silent }],
    ['init_device', { init_device: silent, startPlayer: silent }],
  ];
  const asked = () => [
    ...backend.log.requests,
    ...newerBox.log.map(({ data, name }) => (data.action as string | undefined) ?? name),
  ];
  for (const [unanswered, boxFaults] of steps) {
    backend.faults.set({ hang: true, path: unanswered });
    for (const one of [box, newerBox]) one.faults = boxFaults ?? {};
    backend.log.clear();
    newerBox.log = [];
    await startButton(page).click();
    await expect.poll(asked).toContainEqual(expect.stringContaining(unanswered));
    await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
    await expect(page.getByText('Announcement ended')).toBeVisible();
    await expectOnlyPreview(page, box, newerBox);
  }
  backend.faults.set();
});

test('a screen that is allowed after the announcement was cancelled isn’t captured', async ({ announcer: page }) => {
  await page.evaluate(() => {
    const { mediaDevices } = navigator;
    const ask = mediaDevices.getDisplayMedia.bind(mediaDevices);
    mediaDevices.getDisplayMedia = async () => {
      await new Promise<void>((resolve) => Object.assign(window, { allow: resolve }));
      return Object.assign(window, { screenStream: await ask() }).screenStream;
    };
  });
  await page.getByRole('button', { name: 'Toggle Share Screen' }).click();
  await startButton(page).click();
  await expect.poll(() => page.evaluate(() => 'allow' in window)).toBe(true);
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  await expect(page.getByText('Announcement ended')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Toggle Video' })).toBeEnabled();
  await page.evaluate(() => (window as unknown as { allow: () => void }).allow());
  const isCaptured = () =>
    page.evaluate(() => (window as unknown as { screenStream?: MediaStream }).screenStream?.active);
  await expect.poll(isCaptured).toBe(false);
});

test('a group that has lost its displays since it was chosen is no endless wait', async ({
  announcer: page,
  backend,
}) => {
  await backend.change('video_announcement_groups', '1', { room_ids: [] });
  await startButton(page).click();
  const failure = page.getByRole('dialog', { name: 'Video Announcement Failed' });
  await expect(failure).toContainText('Cannot show video announcement.');
});

test('a group that was deleted since it was chosen gets no announcement', async ({ announcer: page, backend }) => {
  backend.state.data.video_announcement_groups.shift();
  await startButton(page).click();
  const failure = page.getByRole('dialog', { name: 'Video Announcement Failed' });
  await expect(failure).toContainText('Cannot show video announcement.');
  await expect(page.getByText('Both Labs')).toHaveCount(0);
});

test('headphones that are plugged in take neither the chosen microphone nor the camera', async ({
  announcer: page,
}) => {
  await expectOnlyPreview(page);
  const choosers = page.locator('.ember-power-select-trigger');
  const chosen = () => choosers.allInnerTexts();
  const first = await chosen();
  for (const chooser of await choosers.all()) {
    await chooser.click();
    await page.getByRole('option').last().click();
  }
  const last = await chosen();
  expect(last).not.toEqual(first);
  await page.evaluate(() => navigator.mediaDevices.dispatchEvent(new Event('devicechange')));
  await page.waitForTimeout(1000); // by then, the client has read the list
  expect(await chosen()).toEqual(last);
});

/** Unplugs all microphones or cameras, or plugs them in again. */
const plug = (page: Page, kind: 'audio' | 'video', isThere: boolean) =>
  page.evaluate(
    ({ isThere, kind }) => {
      const { mediaDevices } = navigator;
      const { enumerateDevices } = MediaDevices.prototype;
      mediaDevices.enumerateDevices = async () =>
        (await enumerateDevices.call(mediaDevices)).filter((device) => isThere || device.kind !== `${kind}input`);
      if (isThere) mediaDevices.dispatchEvent(new Event('devicechange'));
      else (globalThis as unknown as { unplug: (kind: string) => void }).unplug(kind);
    },
    { isThere, kind },
  );

test('a microphone that was unplugged for a moment is heard again', async ({ announcer: page }) => {
  await expectOnlyPreview(page);
  await plug(page, 'audio', false);
  await expect(startButton(page)).toBeDisabled();
  await plug(page, 'audio', true);
  await expectOnlyPreview(page);
});

test('a camera that is unplugged leaves no still picture on the displays, and is seen again', async ({
  announcer: page,
  box,
}) => {
  await startButton(page).click();
  await seesColour(box, 'edge', CAMERA);
  await plug(page, 'video', false);
  await seesColour(box, 'edge', DARK);
  await plug(page, 'video', true);
  await seesColour(box, 'edge', CAMERA);

  // It was away for so short a time that the list of devices is the same.
  await page.evaluate(() => (globalThis as unknown as { unplug: (kind: string) => void }).unplug('video'));
  await page.waitForTimeout(1000); // by then, the client has read the list
  await seesColour(box, 'edge', CAMERA);
});
