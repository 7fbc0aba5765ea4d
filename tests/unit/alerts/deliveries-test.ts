import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import type EmergencyService from 'duru/services/emergency/index.ts';
import Deliveries from 'duru/services/emergency/deliveries.ts';
import type SocketService from 'duru/services/socket/index.ts';

const mine = {
  id: 'mine',
  authentication_token: 'secret',
  box_list: [{ id: '501', ip_address: null, wildcard_hostname: null }],
  is_display_alert: true,
};

module('What the displays hear', function (hooks) {
  setupTest(hooks);

  let deliveries: Deliveries;
  let told: boolean[];

  hooks.beforeEach(function () {
    told = [];
    Object.assign(this.owner.lookup('service:socket') as SocketService, {
      floodEmergency: (...[, , , isCancelled]: Parameters<SocketService['floodEmergency']>) =>
        Promise.resolve(void told.push(isCancelled)),
    });
    deliveries = new Deliveries(this.owner.lookup('service:emergency') as EmergencyService);
  });

  for (const [when, hasEnded] of [
    ['while the user’s own alarm goes on, it comes back', false],
    ['a moment before the user’s own one, it stays away', true],
  ] as const) {
    test(`a colleague’s equal alarm has ended: ${when}`, function (assert) {
      void deliveries.deliver(mine, false);
      if (hasEnded) void deliveries.deliver(mine, true);
      // The client has asked for this list before the end of the user's own alarm.
      deliveries.handleList(new Set(['mine', 'colleague’s']), new Set(['mine']));
      assert.deepEqual(told, [false, hasEnded]);
    });
  }

  test('an alarm that has ended stays away, though the answer to its raising comes only now', function (assert) {
    void deliveries.deliver(mine, true);
    void deliveries.deliver(mine, false);
    assert.deepEqual(told, [true]);
  });

  test('an alarm that was ended elsewhere stays away when the browser may reach the displays', function (assert) {
    void deliveries.deliver(mine, false);
    deliveries.handleList(new Set(['mine']), new Set());
    deliveries.repeat();
    assert.deepEqual(told, [false]);
  });
});
