import { module, test } from 'qunit';
import Logger from 'duru/lib/logger/index';
import { requestWakeLock } from 'duru/services/platform/wake-lock';

const comeBack = () => document.dispatchEvent(new Event('visibilitychange'));

module('A screen that stays on', function (hooks) {
  let held: string[];

  hooks.beforeEach(function () {
    held = [];
    let count = 0;
    const request = () => {
      const name = `lock ${(count += 1)}`;
      held.push(name);
      return Promise.resolve({ release: () => Promise.resolve((held = held.filter((other) => other !== name))) });
    };
    Object.defineProperty(navigator, 'wakeLock', { configurable: true, value: { request } });
  });
  hooks.afterEach(() => void Reflect.deleteProperty(navigator, 'wakeLock'));

  test('does so again after the page was hidden, and no longer than it is wanted', async function (assert) {
    const lock = await requestWakeLock(Logger.createWithName('test'));
    held = []; // the browser releases all locks when it hides the page
    comeBack();
    assert.deepEqual(held, ['lock 2']);
    await lock?.release();
    comeBack();
    assert.deepEqual(held, []);
  });
});
