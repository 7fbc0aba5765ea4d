import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import type RoomCombination from 'duru/models/room-combination';
import type User from 'duru/models/user';
import type CurrentUserService from 'duru/services/current-user/index';
import type SessionService from 'duru/services/session/index';
import type StoreService from 'duru/services/store/index';

interface Sent {
  request: string;
  body: unknown;
}

const UNCONFIRMED = { error: 'You have to confirm your email address before continuing.' };

module('Records on their way to the backend', function (hooks) {
  setupTest(hooks);

  const { fetch } = window;
  let sent: Sent[];
  let answer: () => [status: number, body: object];
  let store: StoreService;

  hooks.beforeEach(function () {
    sent = [];
    window.fetch = (url, { method, body } = {}) => {
      const request = `${method} ${new URL(url as string).pathname.replace('/api/v1/', '')}`;
      sent.push({ request, body: typeof body === 'string' ? JSON.parse(body) : undefined });
      const [status, reply] = answer();
      return Promise.resolve(Response.json(reply, { status }));
    };
    store = this.owner.lookup('service:store') as StoreService;
  });
  hooks.afterEach(() => void (window.fetch = fetch));

  test('rooms are combined by their ids', async function (assert) {
    answer = () => [200, { room_combination: { id: '9', name: 'Both Labs', room_ids: ['1', '2'] } }];
    const rooms = ['1', '2'].map((id) => store.push({ data: { id, type: 'room', attributes: { name: `Lab ${id}` } } }));
    await store
      .createRecord<RoomCombination>('room-combination', { name: 'Both Labs', room_ids: rooms } as never)
      .save();
    const body = { room_combination: { name: 'Both Labs', room_ids: ['1', '2'] } };
    assert.deepEqual(sent, [{ request: 'POST room_combinations', body }]);
  });

  test('a refused account brings the backend’s words for each field', async function (assert) {
    answer = () => [422, { errors: { email: ['is taken', 'is odd'], base: 'try again' } }];
    const user = store.createRecord<User>('user', { email: 'ada@example.com' });
    const refusal = await user.save().catch((error: { errors: { detail: string; title: string }[] }) => error);
    assert.strictEqual((sent[0]?.body as { locale: string }).locale, 'en-us');
    assert.deepEqual(
      (refusal as { errors: { detail: string; title: string }[] }).errors.map(({ detail, title }) => [detail, title]),
      [
        ['is taken', 'Invalid Attribute'],
        ['is odd', 'Invalid Attribute'],
        ['try again', 'Invalid Document'],
      ],
    );
  });

  const cases: [who: string, party: string | null, later: string | null, signedOut: boolean][] = [
    ['whoever asked', 'user:7', 'user:7', true],
    ['nobody who came later', 'user:7', 'user:8', false],
    ['nobody when nobody was there', null, null, false],
  ];
  for (const [who, party, later, signedOut] of cases) {
    test(`an unconfirmed address signs out ${who}`, async function (assert) {
      const session = this.owner.lookup('service:session') as SessionService;
      const currentUser = this.owner.lookup('service:current-user') as CurrentUserService;
      let current = party;
      let invalidated = false;
      Object.defineProperty(currentUser, 'partyKey', { get: () => current });
      session.invalidate = () => Promise.resolve(void (invalidated = true));
      answer = () => {
        current = later;
        return [401, UNCONFIRMED];
      };
      await assert.rejects(store.query('message' as never, {}) as Promise<unknown>, /401/);
      assert.strictEqual(invalidated, signedOut);
    });
  }
});
