import { module, test } from 'qunit';
import { inTurns } from 'duru/components/applets/applet-container/in-turns.ts';

const LONGER_THAN_A_TURN_MS = 11;
const LONGER_THAN_A_PAUSE_MS = 51;

function spend(time: number) {
  const begin = performance.now();
  while (performance.now() - begin < time);
}

module('The messages of an applet', function (hooks) {
  const { setTimeout } = window;

  hooks.afterEach(() => {
    Reflect.deleteProperty(document, 'hidden');
    window.setTimeout = setTimeout;
  });

  test('a hidden page handles them in their order, and doesn’t wait for its slow timers', async function (assert) {
    Object.defineProperty(document, 'hidden', { configurable: true, value: true });
    window.setTimeout = () => 0;
    const handled: number[] = [];
    await new Promise<void>((resolve) => {
      const messages = inTurns((message: number) => {
        spend(LONGER_THAN_A_TURN_MS);
        handled.push(message);
        if (message === 3) resolve();
      });
      for (const message of [1, 2, 3]) messages.add(message);
    });
    assert.deepEqual(handled, [1, 2, 3]);
  });

  test('a flood of messages that holds up the timers doesn’t hold up the answers', function (assert) {
    window.setTimeout = () => 0;
    const handled: number[] = [];
    const messages = inTurns((message: number) => {
      spend(LONGER_THAN_A_TURN_MS);
      handled.push(message);
    });
    for (const message of [1, 2, 3]) {
      messages.add(message);
      spend(LONGER_THAN_A_PAUSE_MS);
    }
    assert.deepEqual(handled, [1, 2, 3]);
  });
});
