import { module, test } from 'qunit';
import type { PackagedAppApi } from '../../../shells/packaged/api.ts';
import { followLife } from 'duru/services/platform/host/shells/packaged/life.ts';
import type PlatformService from 'duru/services/platform/index.ts';

/** Presses a key in the page. Returns whether the browser may act on it. */
const press = (key: KeyboardEventInit) =>
  document.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true }));

module('The key for a reload', () => {
  test('on a Chromebook, F5 is for slide shows, and ends no share', (assert) => {
    const client = new AbortController();
    const shell = { background: { connect: () => Promise.resolve() }, on: () => () => {} };
    followLife(shell as unknown as PackagedAppApi, { signal: client.signal } as PlatformService);
    assert.false(press({ key: 'F5' }));
    assert.false(press({ key: 'r', ctrlKey: true }));
    assert.true(press({ key: 'R', ctrlKey: true, shiftKey: true }), 'the way out of a client that is stuck');
    client.abort();
  });
});
