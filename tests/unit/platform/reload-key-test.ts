import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import { guardReloadKey } from 'duru/services/platform/host/reload-key.ts';
import type PlatformService from 'duru/services/platform/index.ts';
import { enterRoom, stream } from '../../room.ts';

const film = { ...stream('film', 'me'), type: 'video' };

/** Presses a key in the page. Returns whether the browser may act on it. */
const press = (key: KeyboardEventInit) =>
  document.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true }));

module('The key for a reload', function (hooks) {
  setupTest(hooks);

  const cases: [what: string, displays: object[], isLinked: boolean, losses: string | null][] = [
    ['in a quiet room', [], true, null],
    ['when the room can’t be reached', [], false, null],
    ['during a share and a film', [stream('1', 'me'), film], true, 'your screen share and your video'],
    ['during a film whose room can’t be reached any more', [film], false, 'your video'],
  ];
  for (const [what, display_list, isLinked, losses] of cases) {
    test(losses ? `does nothing ${what}, and says why` : `reloads ${what}`, function (assert) {
      const { socket } = enterRoom(this.owner, { state: { display_list } });
      socket.setStatus('connected');
      if (!isLinked) socket.clearState();
      const platform = this.owner.lookup('service:platform') as PlatformService;
      guardReloadKey(platform);
      assert.strictEqual(press({ key: 'F5' }), losses === null);
      assert.strictEqual(press({ key: 'r', ctrlKey: true }), losses === null);
      assert.true(press({ key: 'R', ctrlKey: true, shiftKey: true }));
      const expected = losses ? [`If you reload now, you lose ${losses}. Control-Shift-R reloads anyway.`] : [];
      assert.deepEqual(
        platform.notifications.toasts.entries.map(({ toast }) => toast.text),
        expected,
      );
    });
  }
});
