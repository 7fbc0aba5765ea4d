/*
 * Plays the program that shares a room's USB devices and follows how the client claims and frees
 * them. `playProgram` answers text requests on a local socket from a small table of devices, which
 * the test can read along with the orders heard. The box holds the other half of the state:
 * `usb_access` tells which session has the devices, and the test also changes it to play a second
 * presenter.
 */
import { once } from 'node:events';
import { createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { doubleClick } from './client.ts';
import { enterRoom, expect, test, type Desktop } from './desktop.ts';

/** Stands in for the program that brings a room's USB devices to a computer. */
async function playProgram(desktop: Desktop) {
  // An empty `user` means that the device is free, and `own` that this computer uses it. The
  // second device has no product, so the dialog lists it as unknown.
  const devices = new Map([
    ['1', { product: 'product="Document camera" vendor="Lumen"', user: '' }],
    ['2', { product: '', user: 'another' }],
  ]);
  const heard: string[] = [];
  const sockets = new Set<Socket>();
  // A device with a user gets state 3, a free one state 1.
  const describe = () =>
    [...devices].map(
      ([address, { product, user }]) =>
        `<device address="${address}" ${product} state="${user ? 3 : 1}" connectionUUID="own" boundConnectionUUID="${user}"/>`,
    );

  function answer(request: string) {
    // For example, `USE,hub.1` gives the order `USE` and the address `hub.1`, which becomes the
    // key `1` below.
    const [order = '', address = ''] = request.split(',');
    // Questions about the state return before `heard` is filled, so that list holds only the other
    // requests.
    if (order === 'GET CLIENT STATE') return `<state><connection hostname="hub"/>${describe().join('')}</state>`;
    heard.push(request);
    if (order === 'MANUAL HUB REMOVE ALL') for (const device of devices.values()) device.user = '';
    const device = devices.get(address.replace('hub.', ''));
    // Any order but `USE` that names a known device frees it, as `STOP USING,hub.1` does.
    if (device) device.user = order === 'USE' ? 'own' : '';
    return 'OK';
  }

  const server = createServer((socket) => {
    sockets.add(socket);
    socket.on('data', (data) => {
      // One chunk of data can hold several requests, one per line, and each gets its own answer.
      for (const request of data.toString().split('\n').filter(Boolean)) socket.write(answer(request));
    });
  });
  // Waits until the socket accepts connections, so the application can be started right after.
  await once(server.listen(join(desktop.folder, 'scripts', 'usb.socket')), 'listening');
  return {
    heard,
    devices,
    stop: () => {
      // Closing the server only refuses new connections. The open ones must be destroyed as well
      // for the program to seem gone.
      server.close();
      for (const socket of sockets) socket.destroy();
    },
  };
}

test('a USB device of the room works on the computer of one presenter at a time', async ({ backend, box, desktop }) => {
  const program = await playProgram(desktop);
  await backend.change('organisations', '1', { enable_usb_passthrough: true });
  const page = await desktop.start({ system: 'windows' });
  await enterRoom(page);
  const button = page.getByRole('button', { name: 'UsbPassthrough' });
  const dialog = page.getByRole('dialog', { name: 'Connect USB devices' });
  const camera = dialog.getByRole('listitem').filter({ hasText: 'Document camera' });

  // A user who closes the dialog before the box has answered doesn't keep the devices from others.
  box.faults = { usb_access_acquire: { delay: 500 } };
  await button.click();
  await expect.poll(() => box.requests).toContain('usb_access_acquire');
  await dialog.getByRole('button', { name: 'Done' }).click();
  await expect.poll(() => box.requests).toContain('usb_access_release');
  await expect.poll(() => box.room.state.usb_access).toBeNull();
  box.faults = {};
  box.log = [];
  program.heard.length = 0;

  await button.click();
  const { hostname } = new URL(box.url);
  await expect(dialog.getByRole('listitem')).toHaveText([/Document camera/, /Unknown/]);
  // The program may still get requests of the dialog that was closed.
  expect(program.heard.join()).toContain(`MANUAL HUB REMOVE ALL,MANUAL HUB ADD,${hostname}`);
  const removals = () => program.heard.filter((request) => request === 'MANUAL HUB REMOVE ALL').length;
  // Orders to remove all hubs have been sent already, so the checks below compare with this count
  // and not with zero.
  const earlier = removals();
  await camera.getByRole('button', { name: 'Connect', exact: true }).click();
  await expect(camera.getByRole('button', { name: 'Disconnect' })).toBeVisible();
  expect(program.devices.get('1')?.user).toBe('own');
  await dialog.getByRole('button', { name: 'Done' }).click();
  // With a device connected, closing the dialog keeps the access, unlike the early close above.
  expect(box.room.state.usb_access).not.toBeNull();

  expect(removals()).toBe(earlier);
  box.room.set({ usb_access: { session_id: 'another presenter' } });
  await expect.poll(removals).toBe(earlier + 1);
  await button.click();
  await expect(page.getByText('Another presenter is connected to USB devices in this room.')).toBeVisible();
  await page.getByRole('button', { name: 'Confirm Option' }).click();
  await doubleClick(
    page,
    camera.getByRole('button', { name: 'Connect', exact: true }),
    camera.getByRole('button', { name: 'Disconnect' }),
  );
  // If the second click had reached Disconnect, the user would be empty here.
  expect(program.devices.get('1')?.user).toBe('own');
  await camera.getByRole('button', { name: 'Disconnect' }).click();
  await expect(camera.getByRole('button', { name: 'Connect', exact: true })).toBeVisible();
  expect(program.heard.at(-1)).toBe('STOP USING,hub.1');

  program.stop();
  await expect(dialog).toContainText('USB passthrough is not currently available');
  await dialog.getByRole('button', { name: 'Done' }).click();
  await expect.poll(() => box.room.state.usb_access).toBeNull();

  // Without the program, the client doesn't ask the box for the devices.
  await button.click();
  await expect(dialog).toContainText('USB passthrough is not currently available');
  expect(box.requests.filter((name) => name === 'usb_access_acquire')).toHaveLength(2);
});
