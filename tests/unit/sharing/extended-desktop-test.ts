/*
 * Checks when the extra display of a Mac is started, handed on to the next share, or stopped. A
 * simulated module adds and removes the display and records the calls, while a simulated router
 * collects the callbacks that wait for a change of route. The tests start a share, stop it while
 * the toolbar's route is still current, and start another one, so the outcome depends on what the
 * first share has left behind.
 */
import { module, test } from 'qunit';
import ExtendedDesktop from 'duru/services/stream/shells/desktop/extended.ts';
import Share from 'duru/services/stream/share.ts';

const TOOLBAR = 'home.rooms.room.stream-toolbar';

/** Simulates a Mac with one display, and the module that adds another display. */
function playMac({ isSilent = false } = {}) {
  const calls: string[] = [];
  const displays = [{}];
  const answer =
    <Value>(name: string, value: Value) =>
    () => {
      calls.push(name);
      // The call is recorded even when the answer is a failure.
      return isSilent ? Promise.reject(new Error('extend does not answer')) : Promise.resolve(value);
    };
  const modules = {
    extend: {
      start: () => {
        // The display is added before the answer, so it is in the list even if the promise
        // rejects.
        displays[1] = {};
        return answer('start', true)();
      },
      stop: () => {
        displays.length = 1;
        return answer('stop', null)();
      },
      getExtend: () => Promise.resolve(true),
      // This number turns up again as extended.captured once the display is in use; -1 stands
      // there when none is.
      getVirtualDisplayId: () => Promise.resolve(7),
    },
  };
  const moves: (() => void)[] = [];
  const logger = { warn: () => {}, error: () => {} };
  const stream = {
    logger,
    platform: { platform: 'mac' },
    router: {
      currentRouteName: TOOLBAR,
      // The callbacks are kept instead of run, which holds the route still for the whole test.
      one: (_event: string, move: () => void) => moves.push(move),
      off: (_event: string, move: () => void) => moves.splice(moves.indexOf(move), 1),
    },
    socket: { on: () => {}, off: () => {} },
    storage: { read: () => undefined },
    toggle: () => true,
  };
  const desktop = {
    displays: { list: () => Promise.resolve(displays) },
    modules: {
      listen: () => () => {},
      use: (name: string) => (name === 'extend' ? Promise.resolve(modules.extend) : Promise.reject(new Error(name))),
    },
    stream,
    // The rejection is swallowed here, since an unhandled one would fail the test run.
    wish: (wanted: Promise<unknown>) => void wanted.catch(() => {}),
  };
  // leaveToolbar takes out the waiting callbacks and returns them without running them. An empty
  // result proves that the service has withdrawn its own.
  return { calls, extended: new ExtendedDesktop(desktop as never), leaveToolbar: () => moves.splice(0), stream };
}

const share = () => new Share('opus-split');

module('The second display of a Mac', function () {
  test('a new share takes over the display that waits for the toolbar to close', async function (assert) {
    const { calls, extended, leaveToolbar } = playMac();
    const first = share();
    await extended.startOnMac(first, () => {});
    first.stop();
    // Stopping the share hasn't stopped the display yet, because the toolbar is still open.
    assert.deepEqual(calls, ['start']);
    await extended.startOnMac(share(), () => {});
    assert.deepEqual([calls, extended.captured], [['start', 'start'], 7]);
    assert.deepEqual(leaveToolbar(), [], 'nobody ends it any more');
  });

  test('it goes at once when the next share has no use for it', async function (assert) {
    const { calls, extended, stream } = playMac();
    const first = share();
    await extended.startOnMac(first, () => {});
    first.stop();
    // With the toggle off the next share doesn't want the display, so it is stopped without
    // waiting for the route to change.
    stream.toggle = () => false;
    await extended.startOnMac(share(), () => {});
    assert.deepEqual([calls, extended.captured], [['start', 'stop'], -1]);
  });

  test('a share does without it when its module fails', async function (assert) {
    const { extended } = playMac({ isSilent: true });
    await extended.startOnMac(share(), () => {});
    assert.strictEqual(extended.captured, -1);
  });
});
