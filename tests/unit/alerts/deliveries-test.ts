import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import type EmergencyService from 'duru/services/emergency/index.ts';
import Deliveries from 'duru/services/emergency/deliveries.ts';
import type NotificationsService from 'duru/services/notifications/index.ts';
import type SocketService from 'duru/services/socket/index.ts';
import type { DeliveryOptions } from 'duru/services/socket/subjects/direct.ts';

const raised = (id: string) => ({
  id,
  authentication_token: 'secret',
  box_list: [{ id: '501', ip_address: null, wildcard_hostname: null }],
  is_display_alert: true,
});

module('Telling the displays again when another emergency has ended', function (hooks) {
  setupTest(hooks);

  let deliveries: Deliveries;
  let told: [id: string, isCancelled: boolean][];
  let warnings: string[];
  /** Ends the deliveries that weren't stopped. No box has confirmed them. */
  let endDeliveries: () => void;

  hooks.beforeEach(function () {
    told = [];
    warnings = [];
    const options: DeliveryOptions[] = [];
    endDeliveries = () => {
      for (const { signal, whenThrough } of options.splice(0)) if (!signal?.aborted) whenThrough?.(1);
    };
    Object.assign(this.owner.lookup('service:socket') as SocketService, {
      floodEmergency: (...[id, , , isCancelled, option]: Parameters<SocketService['floodEmergency']>) => {
        told.push([id, isCancelled]);
        if (option) options.push(option);
        return Promise.resolve();
      },
    });
    Object.assign(this.owner.lookup('service:notifications') as NotificationsService, {
      showWarning: (text: string) => void warnings.push(text),
    });
    deliveries = new Deliveries(this.owner.lookup('service:emergency') as EmergencyService);
    deliveries.handleList(new Set(['colleague’s']), []);
  });

  test('the user hears once of displays that haven’t confirmed it', async function (assert) {
    void deliveries.deliver(raised('mine'), false);
    deliveries.handleList(new Set(['mine', 'third']), deliveries.reports);
    endDeliveries();
    deliveries.handleList(new Set(['mine']), deliveries.reports);
    endDeliveries();
    await new Promise((resolve) => setTimeout(resolve));
    assert.deepEqual(told, Array(3).fill(['mine', false]));
    assert.strictEqual(warnings.length, 1);
  });

  test('a list from before its end doesn’t bring it back', function (assert) {
    void deliveries.deliver(raised('mine'), false);
    const whenAsked = deliveries.reports;
    void deliveries.deliver(raised('mine'), true);
    deliveries.handleList(new Set(['mine']), whenAsked);
    assert.deepEqual(told.at(-1), ['mine', true]);
  });
});
