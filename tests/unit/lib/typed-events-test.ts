/*
 * Sends two events through a typed event service whose handlers include one added twice, one that
 * runs once and removes another, and one that throws.
 */
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import { createTypedEvented } from 'duru/lib/bases/typed-events';

class PingService extends createTypedEvented<{ ping: [count: number] }>() {}

module('Typed events', function (hooks) {
  setupTest(hooks);

  test('each handler runs once per event, in order, whatever the others do', function (assert) {
    this.owner.register('service:ping', PingService);
    const ping = this.owner.lookup('service:ping') as PingService;
    const first = (count: number) => assert.step(`first ${count}`);
    const leaving = () => {
      assert.step('leaving');
      ping.off('ping', last);
    };
    const failing = () => {
      throw new Error('a fault of its own');
    };
    const last = () => assert.step('last');

    ping.on('ping', first);
    ping.on('ping', first);
    ping.one('ping', leaving);
    ping.on('ping', failing);
    ping.on('ping', last);
    // "last" still runs for this event although "leaving" has just removed it, and the error of
    // "failing" neither comes out of trigger nor stops the handler after it.
    ping.trigger('ping', 1);
    ping.off('ping', first);
    ping.trigger('ping', 2);
    assert.verifySteps(['first 1', 'leaving', 'last'], 'the second event finds nobody but the failing handler');
  });
});
