import { destroy } from '@ember/destroyable';
import { settled } from '@ember/test-helpers';
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import type BusyService from 'duru/services/busy/index.ts';
import type { Activity } from 'duru/services/busy/index.ts';
import { enterRoom, stream } from '../../room.ts';

const film = (device: string) => ({ ...stream('film', device), type: 'video' });
const clock = (device: string) => ({ ...stream('clock', device), type: 'widget' });
const poll = { user_id: 'ada@x', user_type: 'user' };

module('What runs', function (hooks) {
  setupTest(hooks);

  const cases: [what: string, state: Record<string, unknown>, running: Activity[]][] = [
    ['nothing but a neighbour’s share and film', { display_list: [stream('1', 'ada'), film('ada')] }, []],
    [
      'a share of one’s own, asleep behind another',
      { display_list: [stream('1', 'me', { hibernating: true })] },
      ['share'],
    ],
    ['a film that one has started', { display_list: [film('me')] }, ['film']],
    ['one’s own clock, and a neighbour’s', { display_list: [clock('me'), clock('ada')] }, ['clock']],
    ['a neighbour’s clock', { display_list: [clock('ada')] }, []],
    ['somebody’s poll', { instant_poll: poll }, ['poll']],
    ['a question to the class', { question: { type: 'yes_no' } }, ['poll']],
    ['an emergency on the displays', { emergency: { id: '7' } }, ['alert']],
  ];
  for (const [what, state, running] of cases) {
    test(what, function (assert) {
      enterRoom(this.owner, { state });
      const busy = this.owner.lookup('service:busy') as BusyService;
      assert.deepEqual(busy.running, running);
      assert.strictEqual(busy.with(), running.length > 0);
    });
  }

  test('a lost link hides films and polls, so they count as running until it is back', function (assert) {
    const { socket } = enterRoom(this.owner);
    const busy = this.owner.lookup('service:busy') as BusyService;
    socket.setStatus('connected');
    assert.false(busy.with());
    socket.clearState();
    assert.true(busy.with('film'));
    assert.false(busy.with('share', 'drawing'));
    socket.disconnect();
    assert.false(busy.with(), 'the user has left the room');
  });

  test('what a component holds ends with it, and boards outlive their screen', async function (assert) {
    const busy = this.owner.lookup('service:busy') as BusyService;
    const screen = {};
    let isDrawnOn = false;
    busy.hold(screen, 'drawing', () => isDrawnOn);
    assert.false(busy.with('drawing'), 'an empty board');
    isDrawnOn = true;
    assert.true(busy.with('drawing'));
    destroy(screen);
    await settled();
    assert.false(busy.with('drawing'));
    busy.currentUser.boardData.setBoard(0, { objects: [{ type: 'path' }] });
    assert.true(busy.with('drawing'));
  });
});
