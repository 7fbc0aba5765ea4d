import { settled } from '@ember/test-helpers';
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import { isPrivateAddress } from 'duru/services/network/address';
import type NetworkService from 'duru/services/network/index';

module('Network', function (hooks) {
  setupTest(hooks);

  const cases: [what: string, events: string, told: string[]][] = [
    ['another connection', 'change', ['connection_change']],
    ['a gap', 'offline online', ['offline', 'online']],
    [
      'another connection in a gap is told once the gap is over',
      'offline change change online',
      ['offline', 'online', 'connection_change'],
    ],
    ['a second gap holds it back further', 'offline change online offline', ['offline', 'online', 'offline']],
    [
      '… but doesn’t lose it',
      'offline change online offline online',
      ['offline', 'online', 'offline', 'online', 'connection_change'],
    ],
  ];
  for (const [what, events, expected] of cases) {
    test(what, async function (assert) {
      const network = this.owner.lookup('service:network') as NetworkService;
      let isOnline = true;
      Object.defineProperty(network, 'isOnline', { get: () => isOnline });
      network.connectionChangeDelayMs = 1;
      const told: string[] = [];
      network.on('network_change', (change) => told.push(change));
      for (const event of events.split(' ')) {
        if (event === 'change') network.notifyConnectionChange();
        else {
          isOnline = event === 'online';
          window.dispatchEvent(new Event(event));
        }
      }
      await settled();
      assert.deepEqual(told, expected);
    });
  }

  test('addresses of the local network', function (assert) {
    const inside = ['10.0.0.1', '172.16.0.1', '172.31.255.1', '192.168.1.1'];
    const outside = ['172.15.0.1', '172.32.0.1', '192.169.1.1', '11.0.0.1', '8.8.8.8', 'fe80::1', '', '10.0.0'];
    assert.deepEqual([...inside, ...outside].filter(isPrivateAddress), inside);
  });
});
