import { settled, waitUntil } from '@ember/test-helpers';
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import type Room from 'duru/models/room';
import type CacheService from 'duru/services/cache/index';
import HomeModel from 'duru/services/cache/home-model';
import type NetworkService from 'duru/services/network/index';
import type PlatformService from 'duru/services/platform/index';
import type SessionService from 'duru/services/session/index';
import type StoreService from 'duru/services/store/index';

module('The lists of the home screen', function (hooks) {
  setupTest(hooks);

  test('rooms that a cut has lost are awaited, and come when the network is back', async function (assert) {
    const session = this.owner.lookup('service:session') as SessionService;
    Object.defineProperty(session, 'isAuthenticated', { value: true });
    const cache = this.owner.lookup('service:cache') as CacheService;
    const network = this.owner.lookup('service:network') as NetworkService;
    const store = this.owner.lookup('service:store') as StoreService;
    const room = store.push<Room>({ data: { id: '1', type: 'room', attributes: { name: 'Lab' } } });
    let isCut = true;
    const none = () => Promise.resolve([]);
    const model = new HomeModel(cache, this.owner.lookup('service:platform') as PlatformService, {
      fetchAnnouncementGroups: none,
      fetchAuthenticatedUser: () => Promise.resolve(),
      fetchOrganisation: () => Promise.resolve(),
      fetchRoomGroups: none,
      fetchRooms: () => (isCut ? Promise.reject(new Error('cut')) : Promise.resolve([room])),
      fetchVideoAnnouncementGroups: none,
    });
    await model.fetchData();
    assert.false(cache.knowsRooms, 'no “No results” yet');
    isCut = false;
    network.trigger('network_change', 'online');
    await waitUntil(() => cache.rooms.length === 1, { timeout: 500 });
    await settled();
    assert.false(cache.isLoadingRooms);
  });
});
