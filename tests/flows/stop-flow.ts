import type { Page } from '@playwright/test';
import type { Box } from '../../peers/box/index.ts';
import { startStream } from '../../peers/box/subjects/streams/streams.ts';
import { watchCaptures, watchConnections } from './captures.ts';
import { BEN, button, enterRoom, expect, frames, openRoom, ROOM, shareButton, test } from './client.ts';

const dashboard = (page: Page) => page.getByRole('region', { name: 'Sharing' });
const status = (page: Page) => page.getByText('You are sharing', { exact: true });

async function share(page: Page, box: Box) {
  await shareButton(page).click();
  await expect(status(page)).toBeVisible();
  await expect.poll(() => frames(box)).toBeGreaterThan(0);
}

/**
 * One second after the press, this device sends nothing any more. Five seconds after the box and the link are back, the
 * display is empty.
 */
const AT_ONCE = { timeout: 1000 };
const SOON = { timeout: 5000 };

const stop = (page: Page) => dashboard(page).getByRole('button', { exact: true, name: 'Stop' }).click();
const unanswered = { display_none: { silent: true } };
const mute = { ...unanswered, control_revoke: { silent: true } };

const ways: [way: string, what: string, faults: Box['faults'], stop: (page: Page) => Promise<void>][] = [
  ['the strip', 'Share Screen', mute, stop],
  ['the camera’s own picture', 'Share Camera', unanswered, (page) => button(page, 'Stop').click()],
  [
    'Stop All',
    'Share Screen',
    mute,
    async (page) => {
      await button(page, 'Stop All').first().click();
      await button(page, 'Confirm Option').click();
    },
  ],
];
for (const [way, what, faults, press] of ways) {
  test(`a silent box keeps nobody from stopping in ${way}`, async ({ page, box }) => {
    await enterRoom(page);
    const captured = await watchCaptures(page);
    await button(page, what).click();
    await expect.poll(() => frames(box)).toBeGreaterThan(0);
    await expect(button(page, 'Stop').first()).toBeEnabled();
    box.faults = faults;
    await press(page);
    await expect.poll(captured, AT_ONCE).toBe(0);
    await expect.poll(() => box.requests, SOON).toContain('display_none');
    const [device] = box.room.devices.values();
    if (device) startStream(box.room, device, { is_restart: true });
    box.faults = {};
    await expect.poll(() => box.room.displays, SOON).toEqual([]);
    expect(await captured()).toBe(0);
  });
}

test('whoever gets no answer can press Share again', async ({ page, box }) => {
  await enterRoom(page);
  await expect(shareButton(page)).toBeEnabled();
  box.faults = { display_stream: { silent: true } };
  await shareButton(page).click();
  await expect(shareButton(page)).toBeDisabled();
  await expect(shareButton(page)).toBeEnabled({ timeout: 10_000 });
  box.faults = {};
  await share(page, box);
});

test('if the box has missed a Stop, the next press takes the share off', async ({ page, box }) => {
  await enterRoom(page);
  await share(page, box);
  box.faults = unanswered;
  await stop(page);
  await expect.poll(() => box.requests).toContain('display_none');
  box.faults = {};
  await stop(page);
  await expect.poll(() => box.room.displays).toEqual([]);
});

test('what is stopped while the link is down stays stopped, and a colleague’s share stays', async ({ page, box }) => {
  await enterRoom(page);
  const captured = await watchCaptures(page);
  await share(page, box);
  const [device] = box.room.devices.values();
  const { url } = box;
  // The box stays out of reach until the client has noticed it.
  await page.route(`${url}/**`, (route) => route.abort());
  await expect(page.getByText('This device is still sharing.')).toBeVisible();
  expect(await captured()).toBeGreaterThan(0);
  await button(page, 'Stop').click();
  await expect.poll(captured, AT_ONCE).toBe(0);
  await expect(page.getByText('This device is still sharing.')).toBeHidden();
  await page.unroute(`${url}/**`);
  await expect(shareButton(page)).toBeEnabled();
  await expect.poll(() => box.room.displays, SOON).toEqual([]);

  const colleague = box.enter({ name: 'Dana', presenter: true });
  await box.act(colleague, 'display_stream', { id: colleague.id, version: 3 });
  if (device) box.dropLinks(false, device);
  await expect(page.getByText('Dana is sharing')).toBeVisible();
  expect(box.room.displays).toHaveLength(1);
});

test('when the box is gone for a minute, the toolbar gives way to a screen that says so', async ({
  page,
  context,
  box,
}) => {
  await enterRoom(page);
  const captured = await watchCaptures(page);
  await share(page, box);
  await Promise.all([context.waitForEvent('page'), button(page, 'Toolbar').click()]);
  await box.close();
  await expect(page.getByText('This device is still sharing.')).toBeVisible();
  await expect(page).toHaveURL(/room\/1$/);
  await button(page, 'Stop').click();
  await expect.poll(captured, AT_ONCE).toBe(0);
  await box.start();
  await expect(shareButton(page)).toBeEnabled();
});

test('Stop in the toolbar closes it, though the box has just gone', async ({ page, context, box }) => {
  await enterRoom(page);
  const captured = await watchCaptures(page);
  await share(page, box);
  const [toolbar] = await Promise.all([context.waitForEvent('page'), button(page, 'Toolbar').click()]);
  await box.close();
  await expect(page.getByText('This device is still sharing.')).toBeVisible();
  await button(toolbar, 'Stop').click();
  await expect.poll(captured, AT_ONCE).toBe(0);
  // The client itself notices only some seconds later that the box is gone.
  await expect(page).toHaveURL(/room\/1$/, { timeout: 3000 });
});

test('a share goes on when a screen of the room can’t be loaded', async ({ page, box }) => {
  const isWhiteboard = /\/assets\/whiteboard-/;
  await page.route(isWhiteboard, (route) => route.abort());
  await enterRoom(page);
  await share(page, box);
  await button(page, 'Whiteboard').click();
  await expect(page.getByText('went wrong')).toBeVisible();
  await expect(status(page)).toBeVisible();
  expect(box.room.displays).toHaveLength(1);
  await page.unroute(isWhiteboard);
  await button(page, 'Whiteboard').click();
  await expect(page).toHaveURL(/whiteboard$/);
});

test('a link that drops during or right after the press brings no picture back', async ({ page, box }) => {
  await enterRoom(page);
  const captured = await watchCaptures(page);
  const slow = { control_revoke: { delay: 500 }, display_none: { delay: 500 } };
  for (const faults of [slow, {}]) {
    await share(page, box);
    box.faults = faults;
    await stop(page);
    box.dropLinks();
    await expect.poll(captured, AT_ONCE).toBe(0);
    box.faults = {};
    await expect(shareButton(page)).toBeEnabled();
    await expect.poll(() => box.room.displays, SOON).toEqual([]);
    expect(await captured()).toBe(0);
  }
});

test('whoever left without a link finds nothing of their share when they come back', async ({ page, box }) => {
  await enterRoom(page);
  await share(page, box);
  // This box keeps the shares of devices whose link has dropped.
  box.room.miss = () => {};
  await page.route(`${box.url}/**`, (route) => route.abort());
  await expect(page.getByText('This device is still sharing.')).toBeVisible();
  await button(page, 'Back').first().click();
  await page.unroute(`${box.url}/**`);
  await openRoom(page, ROOM.name);
  await expect(shareButton(page)).toBeEnabled();
  await expect.poll(() => box.room.displays, SOON).toEqual([]);
  await expect(status(page)).toBeHidden();
});

test('a share whose answer was lost with the link gets another connection', async ({ page, box }) => {
  await enterRoom(page);
  const { room } = box;
  const tell = room.tell.bind(room);
  let isLost = false;
  room.tell = (id, name, data) => {
    if (isLost || name !== 'webrtc_receive_message') return tell(id, name, data);
    isLost = true;
    box.dropLinks();
  };
  await shareButton(page).click();
  await expect.poll(() => isLost).toBe(true);
  await expect.poll(() => frames(box)).toBeGreaterThan(5);
  await expect(status(page)).toBeVisible();
});

test('the browser’s Back closes a dialog before it leaves the room', async ({ page, box }) => {
  await enterRoom(page);
  await share(page, box);
  await button(page, 'Settings').click();
  const settings = page.getByRole('dialog');
  await expect(settings).toBeVisible();
  await page.goBack();
  await expect(settings).toBeHidden();
  await expect(page).toHaveURL(/\/room\/1$/);
  expect(box.room.displays).toHaveLength(1);
  await page.goBack();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
});

test('a room without an address is asked for again, and nobody else hears from the client', async ({
  page,
  backend,
  box,
}) => {
  const room = backend.state.data.rooms.find(({ id }) => id === ROOM.id);
  if (!room) throw new Error('The room is missing.');
  const { ip_address } = room;
  Object.assign(room, { ip_address: null, wildcard_hostname: null });
  const asked: string[] = [];
  page.on('request', (request) => asked.push(new URL(request.url()).hostname));
  await enterRoom(page);
  await expect(page.getByRole('heading', { name: /Chemistry Lab/ })).toBeVisible();
  const loads = () => backend.log.entries.filter(({ path }) => path.endsWith(`rooms/${ROOM.id}`)).length;
  const before = loads();
  await expect.poll(loads).toBeGreaterThan(before + 1);
  Object.assign(room, { ip_address });
  await expect(shareButton(page)).toBeEnabled();
  expect(asked).not.toContain('null');
  expect(box.room.devices.size).toBe(1);
});

test('a running share doesn’t show a presenter what its owner has yet to agree to', async ({ page, box }) => {
  box.room.set({ access_mode: 'open' });
  await enterRoom(page, BEN);
  const captured = await watchCaptures(page);
  const { lose } = await watchConnections(page);
  await share(page, box);
  const [student] = box.room.devices.values();
  const presenter = box.enter({ name: 'Dana', presenter: true });
  const tell = box.room.tell.bind(box.room);
  let order = () => {};
  box.room.tell = (id, name, data) => {
    if (name === 'start_stream') order = () => tell(id, name, data);
    else tell(id, name, data);
  };
  await box.act(presenter, 'display_stream', { hidden: true, id: student?.id, version: 3 });
  // The WebRTC connection of the share fails a moment before the client hears of the preview, and again after that.
  await lose();
  await expect(page.getByText('Your screen is being previewed')).toBeVisible();
  await lose();
  order();
  await expect(page.getByText('A presenter wants to view your screen. Do you want to continue?')).toBeVisible();
  expect(await captured()).toBe(0);
  const [preview] = box.room.displays;
  const told = box.log.filter(({ data, name }) => name === 'webrtc_message' && data.display_id === preview?.id);
  expect(told).toEqual([]);
  box.room.tell = tell;
  await button(page, 'Confirm Option').click();
  await expect.poll(() => frames(box)).toBeGreaterThan(0);
});

test('a share ends with a word when three connections in a row have failed', async ({ page, box }) => {
  await enterRoom(page);
  const captured = await watchCaptures(page);
  const { close, lose } = await watchConnections(page);
  await share(page, box);
  const receiver = () => [...box.room.receivers.values()][0];
  const loseAndWait = async (end = lose) => {
    const before = receiver();
    await end();
    await expect.poll(() => receiver() !== before).toBe(true);
  };
  for (const end of [lose, close, lose]) {
    await loseAndWait(end);
    await expect.poll(() => frames(box)).toBeGreaterThan(0);
  }
  box.room.dropsCandidates = true;
  await loseAndWait();
  await loseAndWait();
  expect(await captured()).toBeGreaterThan(0);
  await lose();
  await expect(page.getByText('Sorry, something went wrong while sharing your screen.')).toBeVisible();
  expect(await captured()).toBe(0);
  await expect.poll(() => box.room.displays).toEqual([]);
});

test('a student who shares the camera is asked on the room’s own screen whether a presenter may look', async ({
  page,
  box,
}) => {
  box.room.set({ access_mode: 'open' });
  await enterRoom(page, BEN);
  await button(page, 'Share Camera').click();
  await expect.poll(() => frames(box)).toBeGreaterThan(0);
  await expect(page).toHaveURL(/camera-preview$/);
  const [student] = box.room.devices.values();
  const presenter = box.enter({ name: 'Dana', presenter: true });
  await box.act(presenter, 'display_stream', { hidden: true, id: student?.id, version: 3 });
  await button(page, 'Confirm Option').click();
  await expect(page.getByText('Your screen is being previewed')).toBeVisible();
  await expect(dashboard(page).getByRole('button', { exact: true, name: 'Stop' })).toBeEnabled();
});

test('a notice leads past an open choice of displays', async ({ page, box }) => {
  await enterRoom(page);
  const colleague = box.enter({ name: 'Dana', presenter: true });
  await box.act(colleague, 'display_stream', { id: colleague.id, screens: [2], version: 3 });
  await shareButton(page).click();
  const choice = page.getByRole('button', { name: 'Top Left' });
  await expect(choice).toBeInViewport();
  await box.act(box.enter({ name: 'Cora', presenter: false }), 'control_request');
  await button(page, 'Review').click();
  await expect(page).toHaveURL(/give-control$/);
  await expect(choice).toBeHidden();
});
