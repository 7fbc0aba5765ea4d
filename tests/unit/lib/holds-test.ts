import { module, test } from 'qunit';
import Holds from 'duru/lib/util/holds.ts';

module('What is still needed', () => {
  test('is free when its last holder has let it go, once', async (assert) => {
    const freed: string[] = [];
    const holds = new Holds<string>((thing) => freed.push(thing));
    const letGo = holds.hold('book', 'map', 'map');
    await assert.rejects(holds.during(['book'], () => Promise.reject(new Error('no disk'))));
    assert.deepEqual(freed, [], 'another holder still needs the book');
    const letGoAgain = holds.hold('book');
    letGo();
    letGo();
    assert.deepEqual([freed, holds.has('book'), holds.has('map')], [['map'], true, false]);
    letGoAgain();
    assert.deepEqual(freed, ['map', 'book']);
  });
});
