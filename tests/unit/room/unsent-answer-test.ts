import { module, test } from 'qunit';
import { setupTest } from 'ember-qunit';
import { enterRoom } from '../../room.ts';

const written = { answers: [], time_limit: 60, type: 'free_form' };

module('A half-written answer', function (hooks) {
  setupTest(hooks);

  // Old boxes don't tell when a question began.
  const cases: [what: string, question: object, startedAt: [unknown, unknown], stays: boolean][] = [
    ['comes back with its question', { ...written, time_remaining: 40 }, ['8:00', '8:00'], true],
    ['ends with its question', written, ['8:00', '8:05'], false],
    ['comes back with its question from an old box', { ...written, time_remaining: 40 }, [undefined, undefined], true],
    ['ends with its question on an old box', { ...written, label: 'Why?' }, [undefined, undefined], false],
  ];
  for (const [what, question, [first, second], stays] of cases) {
    test(what, function (assert) {
      const state = { instant_poll: { started_at: first }, question: written };
      const { box, socket } = enterRoom(this.owner, { state });
      socket.typedAnswer = 'It melts';
      socket.clearState();
      box.push({ instant_poll: { started_at: second }, question });
      assert.deepEqual(
        [socket.typedAnswer, socket.unsentAnswer?.text],
        stays ? ['It melts', undefined] : ['', 'It melts'],
      );
    });
  }
});
