/*
 * Sends the client values of wrong shapes, code in place of text, and texts of enormous length,
 * all from the box's side. The first test floods the room's socket and then shares the screen, to
 * see that the room still works. The others set one long message or link as the room's state and
 * measure how much of it the page shows.
 */
import { enterRoom, expect, shareButton, test } from './client.ts';

const SCRIPT = 'javascript:window.harmed = true';
const MARKUP = '<img src="x" onerror="window.harmed = true">';
/**
 * Parsed from text, because there `__proto__` becomes a property like any other. In a literal it
 * would set the object's prototype and never be sent.
 */
const PROTOTYPE: unknown = JSON.parse('{"__proto__":{"harmed":true},"constructor":{"prototype":{"harmed":true}}}');
const WRONG = [-1, 1e308, '', SCRIPT, MARKUP, true, null, [], [null], {}, { id: null }, PROTOTYPE, [PROTOTYPE]];
const MESSAGES =
  'applet_message_to_client device_cancelled_control device_joined device_left device_requested_control display get_list ' +
  'input link livestream_config livestream_freeze notice start_stream state stop_stream stream_stats viewer_count webrtc_receive_message';

test('no push, however broken or hostile, stops the room', async ({ page, box }) => {
  const warnings: string[] = [];
  const errors: string[] = [];
  page.on('console', (message) => message.type() === 'warning' && warnings.push(message.text()));
  page.on('pageerror', ({ message }) => errors.push(message));
  await enterRoom(page);
  await expect(shareButton(page)).toBeEnabled();
  const [device] = [...box.room.devices.values()];
  if (!device) throw new Error('nobody is here');
  const { id, socket } = device;

  const client = { id, name: MARKUP, presenter: true, user_id: 'x', user_type: 'user' };
  const display = { id: 'a', type: 'stream', screens: [1], client, data: {} };
  const keys = [...Object.keys(box.room.fullState), 'link', 'poll_emojis', 'poll_templates', 'thumbnail_urls'];
  for (const value of WRONG) {
    for (const key of keys) socket.emit('state', { [key]: value });
    // One field at a time is wrong in an otherwise good display, so that a check of one field
    // can't hide that another is missing.
    for (const key of Object.keys(display)) socket.emit('state', { display_list: [{ ...display, [key]: value }] });
    for (const name of MESSAGES.split(' ')) {
      socket.emit(name, value);
      socket.emit(name, value, value);
    }
  }
  socket.emit('state', { message: { message: 'x'.repeat(5_000_000) } });
  // The client confirms this after what was sent before it, so the flood has arrived by then.
  await new Promise<void>((confirm) => void socket.emit('stop_stream', confirm));

  socket.emit('state', { ...box.room.fullState, display_list: 'none' });
  socket.emit('state', { display_list: [] });
  await shareButton(page).click();
  // More than five pictures have to arrive, so the share works and not just its button.
  await expect.poll(() => [...box.room.receivers.values()][0]?.frames ?? 0).toBeGreaterThan(5);
  expect(errors).toEqual([]);
  // Shows that wrong values did reach the client's checks.
  expect(warnings.join()).toContain('skipped a value of the wrong shape');
  // The first half notices code that has run, the second a changed prototype of all objects.
  expect(await page.evaluate(() => 'harmed' in window || 'harmed' in {})).toBe(false);
});

/**
 * `inAll` is the number of pieces that may be shown. A link with its space has 9 letters, so
 * 20,000 letters hold about 2,222 links, and with the spaces about 4,444 pieces.
 */
const LONG: [what: string, message: string, inAll: number][] = [
  ['lines', 'a\n'.repeat(10_000), 1000],
  // The space behind a link is a piece of its own.
  ['links', 'http://a '.repeat(100_000), (2 * 20_000) / 'http://a '.length],
];
for (const [what, message, inAll] of LONG) {
  test(`a class message of countless ${what} is cut before it stops the page`, async ({ page, box }) => {
    await enterRoom(page);
    await expect(shareButton(page)).toBeEnabled();
    box.room.set({ message: { id: 'x', message, name: 'Ben' } });
    await page.getByRole('button', { name: 'Message Class' }).click();
    const fragments = page.getByRole('dialog').locator('p > *');
    // `count` doesn't wait, so the first piece has to be there before.
    await expect(fragments.first()).toBeVisible();
    expect(await fragments.count()).toBeLessThanOrEqual(inAll + 1);
  });
}

test('a shared link of a million letters shows how it begins', async ({ page, box }) => {
  box.reset({ profile: 'old' });
  await enterRoom(page);
  await expect(shareButton(page)).toBeEnabled();
  box.room.set({ link_v2: { id: 'x', link: `http://a.example/${'a'.repeat(1_000_000)}`, name: 'Ben' } });
  await page.getByRole('button', { name: 'Share Link' }).click();
  const link = page.getByRole('button', { name: 'Open Link' });
  await expect(link).toContainText('http://a.example/');
  expect((await link.innerText()).length).toBeLessThan(10_000);
});
