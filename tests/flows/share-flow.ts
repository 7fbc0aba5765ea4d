import type { Page } from '@playwright/test';
import { colourOf, type Box } from '../../peers/box/index.ts';
import { anotherPage, BEN, enterRoom, expect, ROOM, shareButton, test } from './client.ts';

const stopButton = (page: Page) => page.getByRole('button', { name: 'Stop', exact: true });
const status = (page: Page, text: string) => page.getByText(text, { exact: true });

/** Replaces the browser's picker with a captured screen of one colour. The picker answers when the test lets it. */
async function pickScreen(page: Page, colour: string) {
  await page.addInitScript((fill) => {
    const canvas = Object.assign(document.createElement('canvas'), { height: 1080, width: 1920 });
    const paint = () => {
      const context = canvas.getContext('2d');
      if (!context) return;
      context.fillStyle = fill;
      context.fillRect(0, 0, canvas.width, canvas.height);
    };
    const state = window as unknown as { grant: () => void; tracks: MediaStreamTrack[]; asked: number; hold?: boolean };
    state.asked = 0;
    state.tracks = [];
    navigator.mediaDevices.getDisplayMedia = async () => {
      state.asked += 1;
      if (state.hold) await new Promise<void>((resolve) => (state.grant = resolve));
      setInterval(paint, 33);
      const stream = canvas.captureStream(30);
      state.tracks.push(...stream.getTracks());
      return stream;
    };
  }, colour);
}

/** A colleague asks for this screen, and the browser's picker stays open. */
async function leavePickerOpen(page: Page, box: Box) {
  await pickScreen(page, 'green');
  await enterRoom(page);
  await expect(shareButton(page)).toBeEnabled();
  await page.evaluate(() => ((window as unknown as { hold: boolean }).hold = true));
  const [device] = box.room.devices.values();
  const colleague = box.enter({ name: 'Dana', presenter: true });
  await box.act(colleague, 'display_stream', { id: device?.id, version: 3 });
  await expect.poll(() => page.evaluate(() => (window as unknown as { asked: number }).asked)).toBe(1);
}

const trackStates = (page: Page) =>
  page.evaluate(() => (window as unknown as { tracks: MediaStreamTrack[] }).tracks.map((track) => track.readyState));

const liveTracks = async (page: Page) => (await trackStates(page)).filter((state) => state === 'live').length;

const receiver = (box: Box) => [...box.room.receivers.values()][0];

test('a press on Share brings the screen to the display, and Stop takes it off', async ({ page, box, context }) => {
  box.room.streamOrder = {};
  await pickScreen(page, 'rgb(200, 40, 90)');
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => receiver(box)?.lastFrame?.height).toBe(1080);
  const distance = () => {
    const frame = receiver(box)?.lastFrame;
    const colour = frame ? colourOf(frame) : [0, 0, 0];
    return Math.max(...[200, 40, 90].map((value, index) => Math.abs(value - (colour[index] ?? 0))));
  };
  await expect.poll(distance).toBeLessThan(12);
  // Check the pace after the size, because a busy browser soon sends smaller pictures to keep its pace.
  const framesInASecond = () => receiver(box)?.video.perSecond ?? 0;
  await expect.poll(framesInASecond).toBeGreaterThanOrEqual(10);

  const display = await context.newPage();
  await display.goto(box.url);
  await expect
    .poll(() =>
      display.evaluate(() => {
        const canvas = document.querySelector('canvas');
        return [...(canvas?.getContext('2d')?.getImageData(900, 500, 1, 1).data ?? [])][0];
      }),
    )
    .toBeGreaterThan(180);
  await display.close();

  await expect(status(page, 'You are sharing')).toBeVisible();
  await expect(shareButton(page)).toBeDisabled();
  await expect.poll(() => box.log.filter(({ name }) => name === 'stream_network_stats').length).toBeGreaterThan(1);
  await stopButton(page).click();
  await expect(status(page, 'You are sharing')).toBeHidden();
  expect(box.room.displays).toEqual([]);
  await expect.poll(() => liveTracks(page)).toBe(0);

  expect(box.requests.filter((name) => name !== 'get_list' && name !== 'set_config')).toEqual([
    'handshake',
    'control_revoke',
    'display_stream',
    'control_revoke',
    'display_none',
  ]);
  const messages = box.log.filter(({ name }) => name === 'webrtc_message').map(({ data }) => data.data);
  expect(messages).toContainEqual(expect.objectContaining({ type: 'sdp' }));
  expect(messages).toContainEqual({ type: 'ice', ice: { candidate: '', sdpMLineIndex: 0 } });
  expect(box.log.find(({ name }) => name === 'set_config')?.data).toMatchObject({ stream: 'webrtc' });
});

test('a student stops their own share', async ({ page, box }) => {
  box.room.set({ access_mode: 'open' });
  await enterRoom(page, BEN);
  await shareButton(page).click();
  await expect(status(page, 'You are sharing')).toBeVisible();
  await stopButton(page).click();
  await expect.poll(() => box.room.displays).toEqual([]);
  expect(box.requests).not.toContain('control_revoke');
});

test('after a restart of the box the client is back by itself, and shares anew', async ({ page, box }) => {
  await pickScreen(page, 'green');
  await enterRoom(page);
  await shareButton(page).click();
  await expect(status(page, 'You are sharing')).toBeVisible();
  box.log = [];
  await box.restart(1000);
  await expect(shareButton(page)).toBeEnabled();
  expect(box.log[0]?.name).toBe('handshake');
  expect(await liveTracks(page)).toBe(0);
  await shareButton(page).click();
  await expect.poll(() => receiver(box)?.frames ?? 0).toBeGreaterThan(5);
});

test('a picture that is granted while the link is away still reaches the display', async ({ page, box }) => {
  await leavePickerOpen(page, box);
  box.hang();
  box.dropLinks();
  await expect(page.getByRole('heading', { name: /Connecting to/ })).toBeVisible();
  await page.evaluate(() => (window as unknown as { grant: () => void }).grant());
  await box.wake();
  await expect.poll(() => receiver(box)?.frames ?? 0).toBeGreaterThan(5);
});

test('a share that is given up while the browser still asks never captures', async ({ page, box }) => {
  await leavePickerOpen(page, box);
  await page.getByRole('button', { name: 'Cancel Screen Share' }).click();
  await expect.poll(() => box.room.displays).toEqual([]);
  await page.evaluate(() => (window as unknown as { grant: () => void }).grant());
  await expect.poll(() => trackStates(page)).toEqual(['ended']);
  expect(box.log.filter(({ name }) => name === 'webrtc_message')).toEqual([]);
});

test('a browser that opens its picker only after a click gets one', async ({ page, box }) => {
  await pickScreen(page, 'green');
  await enterRoom(page);
  await expect(shareButton(page)).toBeEnabled();
  await page.evaluate(() => {
    const { mediaDevices } = navigator;
    const ask = mediaDevices.getDisplayMedia;
    let refusals = 0;
    mediaDevices.getDisplayMedia = () => {
      refusals += 1;
      // The client tries it before it asks the box, and again when the box orders the share.
      if (refusals === 2) mediaDevices.getDisplayMedia = ask;
      return Promise.reject(new DOMException('a click is long ago', 'InvalidStateError'));
    };
  });
  await shareButton(page).click();
  const dialog = page.getByRole('dialog', { name: 'Share Screen' });
  const awaited = dialog.getByRole('button', { name: 'Share Screen' });
  await expect(awaited).toBeVisible();
  box.hang();
  await awaited.click();
  await expect(dialog, 'nobody is asked to select what is selected').toBeHidden();
  expect(receiver(box)?.frames ?? 0).toBe(0);
  await box.wake();
  await expect.poll(() => receiver(box)?.frames ?? 0).toBeGreaterThan(5);

  // The user asks for the sound of a computer that has no loudspeaker.
  await stopButton(page).click();
  await expect(shareButton(page)).toBeEnabled();
  await page.evaluate(() => {
    const { mediaDevices } = navigator;
    const ask = mediaDevices.getDisplayMedia.bind(mediaDevices);
    mediaDevices.getDisplayMedia = (wishes) =>
      wishes?.audio
        ? Promise.reject(new DOMException('Could not start audio source', 'NotReadableError'))
        : ask(wishes);
  });
  await shareButton(page).click();
  await awaited.click();
  await expect.poll(() => receiver(box)?.frames ?? 0).toBeGreaterThan(5);
});

test('a share whose offer the box refuses ends, with a word', async ({ page, box }) => {
  await pickScreen(page, 'green');
  await enterRoom(page);
  box.faults = { webrtc_message: { refuse: 'later' } };
  await shareButton(page).click();
  await expect(status(page, 'Sorry, something went wrong while sharing your screen.')).toBeVisible();
  await expect.poll(() => liveTracks(page)).toBe(0);
  await expect.poll(() => box.room.displays).toEqual([]);
});

test('a share that ends while the link is down leaves the display once it is back', async ({ page, box }) => {
  await pickScreen(page, 'green');
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => receiver(box)?.frames ?? 0).toBeGreaterThan(5);
  box.dropLinks();
  await expect(shareButton(page)).toBeHidden();
  await page.evaluate(() => {
    for (const track of (window as unknown as { tracks: MediaStreamTrack[] }).tracks) {
      track.stop();
      track.dispatchEvent(new Event('ended'));
    }
  });
  await expect(shareButton(page)).toBeEnabled();
  expect(box.room.displays).toEqual([]);
  expect(box.requests).toContain('display_none');
});

test('a box that goes while the share still needs a click leaves no question in the way', async ({ page, box }) => {
  await page.addInitScript(() => {
    navigator.mediaDevices.getDisplayMedia = () => Promise.reject(new DOMException('no click', 'InvalidStateError'));
  });
  await enterRoom(page);
  await shareButton(page).click();
  const dialog = page.getByRole('dialog', { name: 'Share Screen' });
  await expect(dialog.getByRole('button', { name: 'Share Screen' })).toBeVisible();
  await box.close();
  await expect(dialog).toBeHidden();
  await box.restart();
});

test('another room in the history ends the share and the link of this one first', async ({ page, box, backend }) => {
  await pickScreen(page, 'green');
  await enterRoom(page);
  await shareButton(page).click();
  await expect(status(page, 'You are sharing')).toBeVisible();
  backend.faults.set({ path: 'events', hang: true });
  await page.evaluate(() => {
    history.pushState(null, '', '/home/rooms/room/3');
    window.dispatchEvent(new PopStateEvent('popstate', { state: { uuid: 'another' } }));
  });
  await expect(page.getByRole('heading', { name: /Room 12/ })).toBeVisible();
  await expect.poll(() => box.room.devices.size).toBe(0);
  expect(box.room.displays).toEqual([]);
  expect(await liveTracks(page)).toBe(0);
  expect(box.log.at(-1)?.name).toBe('disconnecting');
  const moves = () =>
    backend.log.entries
      .map(({ body }) => (body as { event?: { name: string; room_id?: string } } | null)?.event)
      .flatMap((event) => (event?.name.endsWith('_room') ? [`${event.name} ${event.room_id}`] : []));
  // The last two requests run side by side, and may arrive in either order.
  await expect.poll(() => moves().sort()).toEqual(['join_room 1', 'join_room 3', 'leave_room 1']);
});

test('nobody looks at a screen without being let in', async ({ page, box, browser, baseURL }) => {
  await enterRoom(page);
  const student = await anotherPage(browser, baseURL);
  await pickScreen(student, 'blue');
  await enterRoom(student, BEN);
  await expect(student.getByRole('button', { name: 'Request Control' })).toBeVisible();
  const [teacherDevice, studentDevice] = [...box.room.devices.values()];
  if (!teacherDevice || !studentDevice) throw new Error('somebody is missing');
  const question = student.getByText('A presenter wants to view your screen. Do you want to continue?');

  const preview = () => {
    const { id, name, presenter } = studentDevice;
    const data = { hidden: true, ready: false, source: 'screen', streamer: { id, name, presenter } };
    box.room.add('stream', teacherDevice, [1, 2, 3, 4], data);
    box.room.pushDisplays();
    studentDevice.socket.emit('start_stream', box.room.streamOrder);
  };
  const asked = () => student.evaluate(() => (window as unknown as { asked: number }).asked);

  preview();
  await expect(question).toBeVisible();
  expect(await asked()).toBe(0);
  box.room.clear([1, 2, 3, 4]);
  box.room.pushDisplays();
  box.room.stopStream(studentDevice.id);
  await expect(question).toBeHidden();
  expect(await asked()).toBe(0);

  preview();
  await student.getByRole('button', { name: 'Confirm Option' }).click();
  await expect.poll(() => receiver(box)?.frames ?? 0).toBeGreaterThan(0);

  box.room.clear([1, 2, 3, 4]);
  preview();
  await expect(question).toBeVisible();
  box.hang();
  box.dropLinks();
  box.room.clear([1, 2, 3, 4]);
  await expect(student.getByRole('heading', { name: /Connecting to/ })).toBeVisible();
  await box.wake();
  await expect(student.getByRole('button', { name: 'Request Control' })).toBeVisible();
  await expect(question).toBeHidden();
});

test('the strip steers either of two shares, and shows what the box says', async ({ page, box, backend }) => {
  const screens = ['Front', 'Gallery'].map((screen_name, index) => ({
    room_position: index + 1,
    screen_name,
    supports_vp9: true,
  }));
  const room = backend.state.data.rooms.find(({ id }) => id === ROOM.id);
  if (room) room.screens = screens;
  const { screens: before } = box.room;
  box.room.screens = screens;
  try {
    await enterRoom(page);
    await shareButton(page).click();
    await page.getByRole('button', { name: 'All Displays' }).click();
    await expect(status(page, 'You are sharing on:')).toBeVisible();
    const [own] = box.room.displays;
    const [device] = [...box.room.devices.values()];
    if (!own || !device) throw new Error('nothing is shared');
    own.screens = [1];
    const other = { ...device, id: 'other', name: 'Farah Quist', userId: 'farah@harbourview.example' };
    const data = { frozen: false, has_audio: true, mute: false, ready: true, smoothable: true, volume: 0.4 };
    const second = box.room.add('stream', other, [2], data);
    box.room.pushDisplays();

    const choice = page.getByRole('combobox', { name: 'Display' });
    await expect(choice).toContainText('Front');
    await choice.click();
    await page.getByRole('option', { name: 'Gallery' }).click();
    await expect(status(page, 'Farah Quist is sharing on:')).toBeVisible();

    box.faults = { stream_freeze: { delay: 1500 } };
    await page.getByRole('button', { name: 'Pause' }).click();
    await expect(page.getByRole('button', { name: 'Pause' })).toBeVisible();
    await expect(page.getByRole('button', { name: 'Resume' })).toBeVisible();
    expect([own.data.frozen, second.data.frozen]).toEqual([false, true]);
    box.faults = { stream_smoothness: { refuse: 'later' } };
    const movieMode = page.getByRole('button', { name: 'Movie Mode' });
    await movieMode.click();
    await expect.poll(() => box.requests).toContain('stream_smoothness');
    await expect(movieMode).toBeEnabled();
    await expect(movieMode, 'the box has refused').toHaveAttribute('aria-pressed', 'false');

    box.room.set({ presenter_lock: true });
    await expect(stopButton(page), 'the lock protects a colleague').toBeDisabled();
    box.room.set({ presenter_lock: false });
    await expect(stopButton(page)).toBeEnabled();

    box.log = [];
    const volume = page.getByRole('slider', { name: 'Volume' });
    await expect(volume).toHaveValue('40');
    await volume.evaluate((slider: HTMLInputElement) => {
      slider.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
      for (const value of ['50', '60', '70', '80']) {
        slider.value = value;
        slider.dispatchEvent(new InputEvent('input', { bubbles: true }));
      }
      slider.dispatchEvent(new MouseEvent('mouseup', { bubbles: true }));
    });
    await expect.poll(() => second.data.volume).toBe(0.8);
    expect(box.log.filter(({ name }) => name === 'set_volume')).toHaveLength(1);
    await expect(volume).toHaveValue('80');

    const timer = page.getByRole('group', { name: 'Timer Container' });
    await page.getByRole('button', { name: 'Timer', exact: true }).click();
    await page.getByRole('button', { name: 'Close Timer' }).click();
    await expect(timer).toBeHidden();
    await page.getByRole('button', { name: 'Timer', exact: true }).click();
    await expect.poll(() => box.room.fullState.timer).toMatchObject({ visible: true });
    await page.getByRole('button', { name: 'Start Timer' }).click();
    await expect(page.getByText(/^04:5\d$/)).toBeVisible();
    expect(box.room.fullState.timer).toMatchObject({ phase: 'start', visible: true });
    await stopButton(page).click();
    await expect(status(page, 'You are sharing on:')).toBeVisible();
    await stopButton(page).click();
    const question = page.getByRole('dialog', { name: 'Active Timer' });
    await expect(question).toHaveAccessibleDescription(/will also stop the active timer/);
    expect(box.room.displays).toHaveLength(1);
    await page.getByRole('button', { name: 'Confirm Option' }).click();
    await expect.poll(() => box.room.displays).toEqual([]);
    await expect(timer).toBeHidden();
  } finally {
    box.room.screens = before;
  }
});

/** Replaces the browser's picker with a screen whose sound is as rich as music. */
const pickMusic = (page: Page) =>
  page.addInitScript(() => {
    navigator.mediaDevices.getDisplayMedia = () => {
      const canvas = Object.assign(document.createElement('canvas'), { height: 1080, width: 1920 });
      setInterval(() => canvas.getContext('2d')?.fillRect(0, 0, Math.random() * 1920, 1080), 100);
      const audio = new AudioContext();
      const buffer = audio.createBuffer(2, audio.sampleRate, audio.sampleRate);
      for (const channel of [0, 1]) {
        buffer.getChannelData(channel).forEach((_, index, samples) => (samples[index] = Math.random() - 0.5));
      }
      const noise = new AudioBufferSourceNode(audio, { buffer, loop: true });
      const sound = new MediaStreamAudioDestinationNode(audio);
      noise.connect(sound);
      noise.start();
      return Promise.resolve(new MediaStream([...sound.stream.getTracks(), ...canvas.captureStream().getTracks()]));
    };
  });

/** How many kbit of sound a stream brings in a second. */
async function soundRate(box: Box) {
  const read = async () => {
    const report = [...((await receiver(box)?.getStats())?.values() ?? [])] as Record<string, unknown>[];
    const sound = report.find(({ kind, type }) => type === 'inbound-rtp' && kind === 'audio');
    return { bytes: Number(sound?.bytesReceived ?? 0), time: performance.now() };
  };
  const before = await read();
  await new Promise((resolve) => setTimeout(resolve, 2000));
  const after = await read();
  return (8 * (after.bytes - before.bytes)) / (after.time - before.time);
}

for (const takesMusic of [false, true]) {
  test(`a share takes what the network carries, and music sounds well${takesMusic ? ' in stereo' : ''}`, async ({
    page,
    box,
  }) => {
    box.room.streamOrder = { quality: 'maximum', resolution: '1080' };
    box.room.takesMusic = takesMusic;
    await pickMusic(page);
    await enterRoom(page);
    await shareButton(page).click();
    const pictureRates = () =>
      box.log
        .filter(({ name }) => name === 'stream_network_stats')
        .map(({ data }) => Number((data.stats as Record<string, unknown> | undefined)?.target_bitrate ?? 0));
    await expect.poll(() => Math.max(0, ...pictureRates())).toBeGreaterThan(3_000_000);
    await expect.poll(() => soundRate(box)).toBeGreaterThan(100);
  });
}
