import type { Page } from '@playwright/test';
import { BEN, enterRoom, expect, logIn, logOut, openRoom, ROOM, shareButton, signIn, test } from './client.ts';

const code = (page: Page) => page.getByLabel('Room Code', { exact: true });
const wrongCode = (page: Page) => page.getByText('Sorry, the code you entered was wrong.');

async function submit(page: Page, text: string) {
  await code(page).fill(text);
  await code(page).press('Enter');
}

test('a box that asks for a signature and for its code gets both', async ({ page, box, backend }) => {
  box.door.asksForSignature = true;
  box.door.roomCode = '4711';
  const room = backend.state.data.rooms.find(({ id }) => id === ROOM.id);
  for (const { user } of backend.state.data.accounts) user.default_room_id = room?.id ?? null;

  // The client enters the default room by itself.
  await signIn(page);
  await submit(page, '1234');
  await expect(wrongCode(page)).toBeVisible();
  await page.getByLabel('Trust This Device').check();
  await submit(page, '٤٧١١ '); // typed on an Arabic keyboard, and copied with the blank behind it
  await expect(shareButton(page)).toBeVisible();
  // Right after the sign-in, the client may not be able to sign the challenge yet. It then tries again.
  const signed = box.log.filter(({ data, name }) => name === 'handshake' && data.challenge);
  expect(signed.map(({ data }) => data.room_code)).toEqual(['', '1234', '4711']);

  // The box trusts this device now, whatever the code is.
  await page.getByText('Room List').click();
  await expect(shareButton(page)).toBeHidden();
  box.door.roomCode = '9999';
  await page.goBack();
  await expect(shareButton(page)).toBeVisible();

  // The box doesn't trust the next user of this device.
  await page.getByText('Room List').click();
  await logOut(page);
  await logIn(page, BEN);
  await expect(code(page)).toBeVisible();
});

test('a code that was right before is tried once, without a question', async ({ page, box }) => {
  box.door.roomCode = '4711';
  await enterRoom(page);
  await submit(page, '4711');
  await expect(shareButton(page)).toBeVisible();
  const leave = async () => {
    await page.getByText('Room List').click();
    await expect(shareButton(page)).toBeHidden();
  };
  await leave();
  await page.goBack();
  await expect(shareButton(page)).toBeVisible();
  const silent = box.log.findLast(({ name }) => name === 'handshake')?.data;
  expect(silent).toMatchObject({ room_code: '4711' });
  expect(silent).not.toHaveProperty('issue_room_code_token');
  await leave();
  box.door.roomCode = '9999';
  await page.goBack();
  await expect(code(page)).toHaveValue('');
  await expect(wrongCode(page)).toBeHidden();

  // The next code is set while the link is away.
  await submit(page, '9999');
  await expect(shareButton(page)).toBeVisible();
  box.dropLinks();
  box.door.roomCode = '1111';
  await expect(code(page)).toHaveValue('');
  await expect(wrongCode(page)).toBeHidden();

  // The link drops again while the user types.
  await code(page).fill('11');
  const refusal = page.waitForResponse(async (response) => (await response.text()).includes('"reason":"room_code"'));
  box.dropLinks();
  await refusal;
  await code(page).press('End');
  await code(page).pressSequentially('11');
  await code(page).press('Enter');
  await expect(shareButton(page)).toBeVisible();
});

test('whoever begins on another screen of the room is asked for its code, too', async ({ page, box }) => {
  await enterRoom(page);
  await page.getByRole('button', { name: 'Clocks' }).first().click();
  await expect(page).toHaveURL(/clocks/);
  const address = page.url();
  await page.goto('about:blank');
  box.door.roomCode = '4711';
  await page.goto(address);
  await submit(page, '4711');
  await expect(shareButton(page)).toBeVisible();
});

test('what keeps somebody from a room is said in the words for it', async ({ context, page, box }) => {
  const heading = (name: string) => expect(page.getByRole('heading', { name, exact: true })).toBeVisible();
  // The test driver refuses all rights that it doesn't grant.
  await context.grantPermissions(['local-network-access']);
  box.door.refusal = 'chain_broken';
  await enterRoom(page);
  await heading('Unable to connect to Chemistry Lab.');
  await expect(page.getByText("We'll keep trying to connect automatically.")).toBeVisible();

  box.door.refusal = 'later';
  box.dropLinks();
  await heading('Connecting to Chemistry Lab...');

  await box.close();
  await heading('Unable to connect to Chemistry Lab');
  await expect(page.getByText("Please check that you're connected to the correct wireless network.")).toBeVisible();
  await context.clearPermissions();
  await context.grantPermissions(['camera']);
  await expect(page.getByText('Your browser is blocking the connection to this room.')).toBeVisible();
  box.door.refusal = null;
  await box.start();
  await expect(shareButton(page)).toBeVisible();
});

test('where a firewall swallows the secure link, the plain one is there soon', async ({ page, box }) => {
  // Change the configuration before the client reads it.
  await page.addInitScript(() =>
    document.addEventListener('readystatechange', () => {
      for (const meta of document.querySelectorAll('meta')) {
        meta.content = meta.content.replace('%22wildcardCert%22%3Afalse', '%22wildcardCert%22%3Atrue');
      }
    }),
  );
  let attempts = 0;
  await page.route('https://*.boxes.example:12800/**', () => void (attempts += 1));
  await enterRoom(page);
  await expect.poll(() => box.room.devices.size, { timeout: 15_000 }).toBe(1);
  expect(attempts).toBe(1);
});

test('a box that comes back at another address is found there', async ({ page, backend, box, addBox }) => {
  await enterRoom(page);
  await expect(shareButton(page)).toBeVisible();
  await box.close();
  // After a power cut, the backend still gives the old address for a while.
  const asked = () => backend.log.requests.filter((request) => request === `GET rooms/${ROOM.id}`).length;
  const before = asked();
  await expect.poll(asked).toBeGreaterThan(before);
  const moved = await addBox(ROOM.id);
  await expect.poll(() => moved.room.devices.size).toBe(1);
  await expect(shareButton(page)).toBeEnabled();
  await box.start();
});

test('whoever enters a room never reaches the box that has its old address by now', async ({
  page,
  backend,
  box,
  addBox,
}) => {
  await signIn(page);
  await page.getByLabel('Room Filter').fill(ROOM.name);
  await expect(page.getByRole('button', { name: ROOM.name }).first()).toBeVisible();
  // The client's list still has the address of `box`, which may stand in another room by now.
  const moved = await addBox(ROOM.id);
  backend.faults.set({ path: `GET rooms/${ROOM.id}`, delay: 1000 });
  await openRoom(page);
  await expect.poll(() => moved.room.devices.size).toBe(1);
  expect(box.requests).toEqual([]);
});

test('a part of the client that got lost on its way is fetched again', async ({ page, box }) => {
  let isLost = false;
  await page.route('**/assets/*.js', async (route) => {
    const response = await route.fetch();
    const isBoxLibrary = (await response.text()).includes('hasXDR');
    if (!isBoxLibrary || isLost) return route.fulfill({ response });
    isLost = true;
    return route.abort();
  });
  await enterRoom(page);
  await expect.poll(() => box.room.devices.size).toBe(1);
  expect(isLost).toBe(true);
  // The browser may still be loading other files. Ignore it if that fails now.
  await page.unrouteAll({ behavior: 'ignoreErrors' });
});

test('a device stays trusted when the link drops between the code and its answer', async ({ backend, page, box }) => {
  for (const { user } of backend.state.data.accounts) user.default_room_id = ROOM.id;
  box.door.roomCode = '4711';
  await signIn(page);
  await page.getByLabel('Trust This Device').check();
  const { faults } = box;
  box.faults = { handshake: { silent: true } };
  await submit(page, '4711');
  await expect.poll(() => box.log.findLast(({ name }) => name === 'handshake')?.data.room_code).toBe('4711');
  box.faults = faults;
  box.dropLinks();
  await expect(shareButton(page)).toBeVisible();
  expect(box.log.findLast(({ name }) => name === 'handshake')?.data).toMatchObject({ issue_room_code_token: true });
});

test('a new role holds at once, for the box and for the header', async ({ page, backend, box }) => {
  await enterRoom(page, BEN);
  const areTeachers = () => [...box.room.devices.values()].map(({ presenter }) => presenter);
  await expect.poll(areTeachers).toEqual([false]);
  const ben = backend.state.data.accounts.find(({ user }) => user.email === BEN)?.user.id ?? '';
  await backend.change('users', ben, { is_presenter: true, is_technician: true });
  await expect.poll(areTeachers).toEqual([true]);
  await page.goBack();
  await expect(page.getByRole('button', { name: 'Installation' })).toBeVisible();
});

test('a box that ends the link is asked to let the user in again', async ({ page, box }) => {
  await enterRoom(page);
  await expect(shareButton(page)).toBeVisible();
  box.log = [];
  box.dropLinks(true);
  await expect.poll(() => box.requests).toContain('handshake');
  await expect(shareButton(page)).toBeVisible();
});

test('Back closes a question about the room first, and then leaves the room', async ({ page, box }) => {
  await enterRoom(page);
  await expect.poll(() => box.room.devices.size).toBe(1);
  await page.getByRole('button', { name: 'Toggle Default Room' }).click();
  const question = page.getByRole('dialog', { name: 'Set as default room?' });
  await expect(question).toBeVisible();
  await page.goBack();
  await expect(question).toBeHidden();
  await expect(shareButton(page)).toBeVisible();
  await page.goBack();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
});

test('a device that stores nothing signs, too, after a failed request for its identity', async ({
  page,
  backend,
  box,
}) => {
  box.door.asksForSignature = true;
  backend.faults.set({ path: 'GET users/identity', status: 503 });
  await page.addInitScript(() => {
    IDBFactory.prototype.open = () => {
      throw new DOMException('denied', 'SecurityError');
    };
  });
  await signIn(page);
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');
  backend.faults.set();
  await openRoom(page);
  await expect(shareButton(page)).toBeEnabled({ timeout: 10_000 });
});
