import { module, test } from 'qunit';
import type PlatformService from 'duru/services/platform/index.ts';
import { readStartAddress } from 'duru/services/platform/links/link.ts';
import Steps, { type Wish } from 'duru/services/platform/links/steps.ts';
import { neighbour, type Direction } from 'duru/services/platform/saved-users.ts';
import { isOtherVersion } from 'duru/services/version-redirect/index.ts';

module('Links, versions and saved users', () => {
  test('the start address gives its link and token, and keeps the rest', (assert) => {
    const data = encodeURIComponent(JSON.stringify({ path: '/play', params: 'url=a&url=b' }));
    const { cleaned, link, token } = readStartAddress(
      `https://x.example/?a=1&use_link_data=${data}&auto_sign_in_token=t#b`,
    );
    assert.strictEqual(cleaned, 'https://x.example/?a=1#b');
    assert.strictEqual(token, 't');
    assert.strictEqual(link?.pathname, '/play');
    assert.deepEqual(link?.searchParams.getAll('url'), ['a', 'b']);
    for (const unreadable of ['{', '[]', '{"path":1}', 'null']) {
      const address = `https://x.example/?use_link_data=${encodeURIComponent(unreadable)}`;
      assert.strictEqual(readStartAddress(address).link, null, unreadable);
    }
  });

  test('what a link wants to show is shown after a wait, but not in the next lesson', async (assert) => {
    const socket: { room: object | null; status: string } = { room: null, status: 'disconnected' };
    const platform = {
      intl: { t: String },
      logger: { info: () => {} },
      notifications: { show: () => {} },
      show: () => {},
      socket,
    };
    const links = new Steps(platform as unknown as PlatformService);
    const { now } = Date;
    const cases: [what: string, room: object | null, minutes: number, isShown: boolean][] = [
      ['a lost link', {}, 2, true],
      ['a link that was lost until the next lesson', {}, 50, false],
      ['a room that was entered only then', null, 50, false],
    ];
    for (const [what, room, minutes, isShown] of cases) {
      Object.assign(socket, { room, status: 'disconnected' });
      const waiting = links.waitForRoom.perform({ routes: [] } as unknown as Wish).then(
        () => true,
        () => false,
      );
      Date.now = () => now() + minutes * 60_000;
      Object.assign(socket, { room: {}, status: 'connected' });
      assert.strictEqual(await waiting, isShown, what);
      Date.now = now;
    }
  });

  const steps: [from: number, of: number, direction: Direction, to: number][] = [
    [1, 3, 'next', 0],
    [1, 3, 'previous', 2],
    [0, 3, 'next', 2],
    [2, 3, 'previous', 0],
    [-1, 3, 'next', 0],
    [-1, 3, 'previous', 0],
  ];
  for (const [from, of, direction, to] of steps) {
    test(`user ${from} of ${of}: ${direction}`, (assert) => assert.strictEqual(neighbour(from, of, direction), to));
  }

  test('only the name of a version leads to another folder', (assert) => {
    assert.true(isOtherVersion('2.0.0-beta+1', '/login'));
    assert.false(isOtherVersion('2.0.0', '/2.0.0/login'));
    for (const harmful of ['..', '.', '//evil.example', 'a/b', 'a b', '\\evil', '', null]) {
      assert.false(isOtherVersion(harmful, '/login'), String(harmful));
    }
  });
});
