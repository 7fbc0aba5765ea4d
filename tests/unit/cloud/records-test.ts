import { module, test } from 'qunit';
import { setupTest } from 'ember-qunit';
import type StoreService from 'duru/services/store/index';

interface Serializer {
  normalizeArrayResponse: (...request: unknown[]) => { data: object[] };
}

module('Records of a backend that leaves much out', function (hooks) {
  setupTest(hooks);

  function read(store: StoreService, type: string, payload: object) {
    // eslint-disable-next-line @typescript-eslint/no-unsafe-call -- the types of the library lack this method
    const serializer = store.serializerFor(type) as unknown as Serializer;
    const { data } = serializer.normalizeArrayResponse(store, store.modelFor(type as never), payload, null, 'query');
    return store.push({ data } as never) as unknown as { name: string; serialize: () => object }[];
  }

  test('one without an id costs no others, and one without a name has an empty one', function (assert) {
    const store = this.owner.lookup('service:store') as StoreService;
    const rooms = read(store, 'room', { rooms: [{ id: 1, name: 'Lab' }, {}, { id: 2 }, { id: 3, name: null }] });
    assert.deepEqual(
      rooms.map(({ name }) => name),
      ['Lab', '', ''],
    );
  });

  test('a school’s switches keep their own defaults where it says nothing', function (assert) {
    const store = this.owner.lookup('service:store') as StoreService;
    const [school] = read(store, 'organisation', { organisations: [{ id: 1, name: 'A', enable_clocks: false }] });
    assert.deepEqual(school?.serialize(), { name: 'A', enable_clocks: false });
  });
});
