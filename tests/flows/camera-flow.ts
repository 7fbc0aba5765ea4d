/*
 * Checks how the client shares the camera and the screen when devices are slow, fail, vanish or
 * are refused. The tests replace media functions of the browser inside the page, act through the
 * visible buttons, and then read from the box what is on the displays, which messages came and how
 * many frames arrived. Replacements made by an init script must be added before the room is
 * entered, because they take effect when a page loads, and they survive a reload. Those made by
 * `page.evaluate` last only until the next load. Held cameras let a test decide when a pending
 * request for a camera ends.
 */
import type { Page } from '@playwright/test';
import { holdCamera } from './captures.ts';
import { anotherPage, button, enterRoom, expect, frames, openRoom, shareButton, test } from './client.ts';
test('a camera changes without a new stream, the sound comes with the screen, and a failed change changes nothing', async ({
  page,
  box,
}) => {
  // The page can capture the screen only once.
  await page.addInitScript(() => {
    // Bound to its object, because browser methods throw when they are called without it.
    const capture = navigator.mediaDevices.getDisplayMedia.bind(navigator.mediaDevices);
    // The first capture is kept as `document.screen`, which serves both as the mark that a capture
    // has succeeded and as the test's access to the stream. Later calls find the mark and throw.
    navigator.mediaDevices.getDisplayMedia = async (options) => {
      if ('screen' in document) throw new Error('nothing was chosen');
      return Object.assign(document, { screen: await capture(options) }).screen;
    };
  });
  await enterRoom(page);
  await button(page, 'Share Camera').click();
  await expect(page.getByText('You are sharing from:')).toBeVisible();
  await expect
    .poll(() => page.locator('video').evaluate((video: HTMLVideoElement) => video.videoWidth))
    .toBeGreaterThan(0);
  // Counts the offers in the box's log. A change that only swaps a track adds none, a new
  // negotiation adds one.
  const offers = () =>
    box.log.filter(({ data, name }) => name === 'webrtc_message' && (data.data as { type: string }).type === 'sdp')
      .length;
  expect(offers()).toBe(1);

  const before = frames(box);
  await page.getByRole('combobox', { name: 'Camera Selection Input' }).click();
  await page.getByRole('option', { name: 'fake_device_0' }).click();
  // Twenty more frames than before the choice show that the picture still flows after the change.
  await expect.poll(() => frames(box)).toBeGreaterThan(before + 20);

  await button(page, 'Back').last().click();
  await shareButton(page).click();
  await expect.poll(() => box.room.displays.map(({ data }) => data.source)).toEqual(['screen']);
  // The box may name the screen as the source before the capture is done. The next step needs the
  // stream itself.
  await expect.poll(() => page.evaluate(() => 'screen' in document)).toBe(true);
  // The browser ends only the sound when its loudspeaker has gone, for example with the headphones.
  await page.evaluate(() => {
    const [sound] = (document as unknown as { screen: MediaStream }).screen.getAudioTracks();
    // Stopping a track by script fires no `ended` event, so the event is sent by hand to look like
    // a track that the browser has ended.
    sound!.stop();
    sound!.dispatchEvent(new Event('ended'));
  });
  // Counted after the sound has ended: ten further frames prove that the picture did not end with
  // it.
  const shown = frames(box);
  await expect.poll(() => frames(box)).toBeGreaterThan(shown + 10);

  await button(page, 'Share Camera').click();
  await expect.poll(() => box.room.displays.map(({ data }) => data.source)).toEqual(['camera']);
  await button(page, 'Back').last().click();
  // This second capture throws, so the client has to stay with the camera.
  await shareButton(page).click();
  // The display says `camera` already before the failed attempt, so the next check alone could
  // pass too early. The fourth message marks the end: screen, camera, screen again, and back to
  // the camera.
  await expect.poll(() => box.log.filter(({ name }) => name === 'set_stream_source').length).toBe(4);
  expect(box.room.displays.map(({ data }) => data.source)).toEqual(['camera']);
  // The screen has sound and the camera had none, so only the change to the screen needed a new offer.
  expect(offers()).toBe(2);
});

test('the sound is back with the screen, and a camera that fails leaves the screen', async ({ page, box }) => {
  await page.addInitScript(() => {
    // Keeps the client's connection on `window`, as the page offers no other way to look at its
    // senders. The replacement is a `function`, not an arrow, because it needs the connection as
    // `this`.
    const { addTransceiver } = RTCPeerConnection.prototype;
    RTCPeerConnection.prototype.addTransceiver = function (...args) {
      Object.assign(window, { peer: this });
      return addTransceiver.apply(this, args);
    };
  });
  // Gives one entry per sender, undefined where it has no track. With the camera the result is
  // `[undefined, 'live']`, since the camera has no sound, and with the screen both are live.
  const sentTracks = () =>
    page.evaluate(() =>
      (window as unknown as { peer: RTCPeerConnection }).peer.getSenders().map(({ track }) => track?.readyState),
    );
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => frames(box)).toBeGreaterThan(0);
  await button(page, 'Share Camera').click();
  await expect.poll(sentTracks).toEqual([undefined, 'live']);
  await button(page, 'Back').last().click();
  await shareButton(page).click();
  await expect.poll(sentTracks).toEqual(['live', 'live']);

  // Held only now, after the first camera has worked, so that the refusal hits a change away from
  // a running screen share.
  const camera = await holdCamera(page, 'allowed');
  await button(page, 'Share Camera').click();
  await camera.refuse();
  await expect(page.getByText(/^No available camera stream found/)).toBeVisible();
  await expect(page.getByText('You are sharing', { exact: true })).toBeVisible();
  await expect.poll(() => box.room.displays.map(({ data }) => data.source)).toEqual(['screen']);

  // After a reload the client shares nothing, so this screen has nothing to control.
  await page.goto(`${page.url()}/camera-preview`);
  // The address of the camera preview leads back to the room when nothing is shared.
  await expect(page).toHaveURL(/\/room\/1$/);
  await expect(shareButton(page)).toBeVisible();
});

test('of two cameras in a row the last one is seen, however slow the first', async ({ page, box }) => {
  await enterRoom(page);
  await button(page, 'Share Camera').click();
  await expect.poll(() => frames(box)).toBeGreaterThan(0);
  // From here on a request for a camera can be held back. The first choice below, `fake_device_1`,
  // is the slow one, and `fake_device_0` overtakes it.
  const slow = await holdCamera(page, 'chosen');
  // Label and state together: the right camera must be in the preview and must still be running.
  const seen = () =>
    page.locator('video').evaluate((video: HTMLVideoElement) => {
      const [track] = (video.srcObject as MediaStream).getTracks();
      return [track?.label, track?.readyState];
    });
  for (const name of ['fake_device_1', 'fake_device_0']) {
    await page.getByRole('combobox', { name: 'Camera Selection Input' }).click();
    await page.getByRole('option', { name }).click();
  }
  await expect.poll(seen).toEqual(['fake_device_0', 'live']);
  await slow.open();
  // Once the late camera has been stopped, the client has dealt with it. Only then does a single
  // look at the preview prove that it didn't replace the last choice.
  await expect.poll(slow.isRunning).toBe(false);
  expect(await seen()).toEqual(['fake_device_0', 'live']);
});

test('the chosen camera is shared again as soon as it is back', async ({ baseURL, box, windowBrowser }) => {
  // In a browser without windows, the cameras have other ids after each reload.
  const page = await anotherPage(windowBrowser, baseURL);
  // The page doesn't see the camera whose name it has stored as missing.
  await page.addInitScript(() => {
    // Runs again after the reload and reads the missing name from `localStorage`, which outlives
    // it. The camera therefore stays missing until another name is stored.
    const { mediaDevices } = navigator;
    const list = mediaDevices.enumerateDevices.bind(mediaDevices);
    mediaDevices.enumerateDevices = async () =>
      (await list()).filter(({ label }) => label !== localStorage.getItem('missing camera'));
  });
  // Stores the name first and then sends the event, because a client that lists its devices on
  // `devicechange` must already get the shorter list.
  const unplug = (name: string) =>
    page.evaluate((missing) => {
      localStorage.setItem('missing camera', missing);
      navigator.mediaDevices.dispatchEvent(new Event('devicechange'));
    }, name);
  const seen = () =>
    page.locator('video').evaluate((video: HTMLVideoElement) => (video.srcObject as MediaStream).getTracks()[0]?.label);
  // Returns the promise of the check, so callers must await it.
  const isOff = () => expect.poll(() => box.room.displays).toEqual([]);

  await enterRoom(page);
  await button(page, 'Share Camera').click();
  await page.getByRole('combobox', { name: 'Camera Selection Input' }).click();
  await page.getByRole('option', { name: 'fake_device_0' }).click();
  await expect.poll(seen).toBe('fake_device_0');
  await unplug('fake_device_0');
  await isOff();

  // At home, the built-in camera stands in.
  await page.reload();
  await button(page, 'Share Camera').click();
  await expect.poll(seen).toBe('fake_device_2');
  await unplug('');
  await button(page, 'Stop').click();
  await isOff();
  await button(page, 'Share Camera').click();
  await expect.poll(seen).toBe('fake_device_0');
});

/** So long takes a person at least to close the picker. An administrator's rule refuses at once. */
const A_PERSON_MS = 1000;

/** From now on, each capture of the screen is refused after so many milliseconds. */
const refuseCaptures = (page: Page, delay: number, reason = 'Permission denied') =>
  page.evaluate(
    ([pause, message]) => {
      // Stays in place until the page loads again. A later call replaces it, so one test can go
      // through several kinds of refusal.
      navigator.mediaDevices.getDisplayMedia = () =>
        new Promise((_, reject) => {
          // The error's name is the same for each refusal. Only the delay and the message differ,
          // and the client has to tell the cases apart by them.
          setTimeout(() => reject(new DOMException(message, 'NotAllowedError')), pause);
        });
    },
    [delay, reason] as const,
  );

/** Changes from a shared screen to a camera that doesn't open. */
async function changeToStuckCamera(page: Page) {
  // Must be held before the click, or the camera would open at once.
  const camera = await holdCamera(page, 'chosen');
  await button(page, 'Share Camera').click();
  await expect(page).toHaveURL(/camera-preview$/);
  // Returns only when the client is waiting for the camera, so that whatever the caller does next
  // happens during the open request.
  await camera.asked();
  return camera;
}

test('a camera that is stuck changes nothing once another one is shared', async ({ page, box }) => {
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => frames(box)).toBeGreaterThan(0);
  const camera = await changeToStuckCamera(page);
  await page.getByRole('combobox', { name: 'Camera Selection Input' }).click();
  await page.getByRole('option', { name: 'fake_device_0' }).click();
  await expect.poll(() => page.locator('video').evaluate((video: HTMLVideoElement) => video.videoWidth)).toBeTruthy();
  // The refusal belongs to a camera that is no longer wanted, as another one is shown by now.
  await camera.refuse();
  // Pausing first gives a wrong message time to appear. The check for a hidden text would
  // otherwise pass at once.
  await button(page, 'Pause').click();
  await expect(page.getByText('CAMERA SHARING PAUSED')).toBeVisible();
  await expect(page.getByText(/^No available camera stream found/)).toBeHidden();
  expect(box.room.displays.map(({ data }) => data.source)).toEqual(['camera']);
});

test('whoever gives up a stuck camera and then the picker still shares the screen', async ({ page, box }) => {
  await enterRoom(page);
  await shareButton(page).click();
  await expect.poll(() => frames(box)).toBeGreaterThan(0);
  await changeToStuckCamera(page);
  await button(page, 'Back').last().click();
  // Slow enough to count as a person who closes the picker.
  await refuseCaptures(page, A_PERSON_MS);
  await shareButton(page).click();
  // Two messages: one for the change to the camera that never opened, one for the way back to the
  // screen.
  await expect.poll(() => box.requests.filter((name) => name === 'set_stream_source').length).toBe(2);
  await expect(page.getByText('You are sharing', { exact: true })).toBeVisible();
  // The share must not only be displayed but also still obey its controls.
  await button(page, 'Pause').click();
  await expect(button(page, 'Resume')).toBeVisible();
  expect(box.room.displays.map(({ data }) => data.source)).toEqual(['screen']);
});

test('where an administrator or the system forbids captures, Share says so', async ({ page, box: _box }) => {
  await enterRoom(page);
  const warning = page.getByText('Sorry, something went wrong while sharing your screen.');
  await refuseCaptures(page, A_PERSON_MS);
  await shareButton(page).click();
  // The button is disabled while the picker is open. Seeing it disabled and then enabled proves
  // that the refusal has been handled before the warning is looked for.
  await expect(shareButton(page)).toBeDisabled();
  await expect(shareButton(page)).toBeEnabled();
  await expect(warning, 'the user has closed the picker').toBeHidden();
  // The first pair has no message, so the default `Permission denied` applies and only the delay
  // of 0 ms gives the rule away. The second waits 1000 ms like a person, and only its message
  // tells that the system refused.
  for (const [delay, reason] of [[0], [A_PERSON_MS, 'Permission denied by system']] as const) {
    await refuseCaptures(page, delay, reason);
    await shareButton(page).click();
    await expect(warning).toBeVisible();
    // Closed in each round, so that the second warning can't be mistaken for the first.
    await button(page, 'Close').click();
    await expect(warning).toBeHidden();
  }
});

test('a closed picker or a camera in use elsewhere leaves a colleague’s share on the display', async ({
  page,
  box,
}) => {
  await enterRoom(page);
  // Dana shares through the box, not through this client, so her `display_stream` is not among the
  // requests that are checked at the end.
  const colleague = box.enter({ name: 'Dana', presenter: true });
  await box.act(colleague, 'display_stream', { id: colleague.id, version: 3 });
  await expect(page.getByText('Dana is sharing')).toBeVisible();
  await refuseCaptures(page, A_PERSON_MS);
  await shareButton(page).click();
  await expect(shareButton(page)).toBeDisabled();
  await expect(shareButton(page)).toBeEnabled();
  await page.evaluate(() => {
    // The error of a camera that exists and is allowed but can't be read.
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('in use', 'NotReadableError'));
  });
  await button(page, 'Share Camera').click();
  await expect(page.getByText(/^No available camera stream found/)).toBeVisible();
  // Neither failed attempt may have asked for the display, since that could have pushed Dana's
  // share away.
  expect(box.requests).not.toContain('display_stream');
  expect(box.room.displays).toHaveLength(1);
});

test('a browser that can’t capture the screen asks the box for nothing', async ({ page, box }) => {
  // As on phones.
  await page.addInitScript(() => Reflect.deleteProperty(MediaDevices.prototype, 'getDisplayMedia'));
  await enterRoom(page);
  await shareButton(page).click();
  await expect(page.getByText('Sorry, something went wrong while sharing your screen.')).toBeVisible();
  expect(box.requests).not.toContain('display_stream');

  // Drawing on the camera's picture leaves the camera on the display.
  await button(page, 'Share Camera').click();
  await expect.poll(() => frames(box)).toBeGreaterThan(5);
  await button(page, 'Annotate').click();
  await page.locator('canvas').nth(1).waitFor();
  expect(box.requests).not.toContain('set_stream_source');
});

test('a camera that may no longer be used leaves the display', async ({ page, box }) => {
  await enterRoom(page);
  await button(page, 'Share Camera').click();
  await expect.poll(() => frames(box)).toBeGreaterThan(5);
  await page.locator('video').evaluate((video: HTMLVideoElement) => {
    // Emptied before the track ends, so that the client finds no other camera to stand in.
    navigator.mediaDevices.enumerateDevices = () => Promise.resolve([]);
    const [track] = (video.srcObject as MediaStream).getTracks();
    track?.stop();
    track?.dispatchEvent(new Event('ended'));
  });
  await expect.poll(() => box.room.displays).toEqual([]);
});

test('a camera that is allowed late shows nothing in the next room', async ({ page, box }) => {
  await enterRoom(page);
  await expect(shareButton(page)).toBeEnabled();
  const camera = await holdCamera(page, 'allowed');
  await button(page, 'Share Camera').click();
  // Leaves the room while the request for the camera is still open.
  await page.goBack();
  await openRoom(page);
  await expect(shareButton(page)).toBeEnabled();
  // The camera opens only now, in a room where nobody asked for it.
  await camera.open();
  await shareButton(page).click();
  await expect.poll(() => frames(box)).toBeGreaterThan(0);
  // The log covers the whole test, so a single `screen` shows that the late camera was never
  // offered to the display, not even briefly.
  expect(box.log.filter(({ name }) => name === 'display_stream').map(({ data }) => data.source)).toEqual(['screen']);
});
