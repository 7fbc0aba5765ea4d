import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import type CloudService from 'duru/services/cloud/index';
import type CurrentUserService from 'duru/services/current-user/index';
import type { GuestData, SessionData, UserData } from 'duru/services/session/data';
import type SessionService from 'duru/services/session/index';

const user = (differences: Partial<UserData> = {}): Partial<SessionData> => ({
  authenticated: { user: { auth_token: 'secret', email: 'ada@example.com', id: '7', name: 'Ada', ...differences } },
});
const guest = (differences: Partial<GuestData> = {}): Partial<SessionData> => ({
  authenticated: { guest: { authentication_token: 'other', code: 'BLUE-7', id: '7', ...differences } },
});
const identity = { expires_at: '2030-01-01', organisation_id: '1', room_id: '3' };
const school = (settings: object): Partial<SessionData> => ({
  organisation: { id: '1', ...settings },
});

module('Who is signed in, and what they may do', function (hooks) {
  setupTest(hooks);

  let currentUser: CurrentUserService;
  let data: Partial<SessionData>;

  hooks.beforeEach(function () {
    const session = this.owner.lookup('service:session') as SessionService;
    session.read = ((key: keyof SessionData) => data[key]) as SessionService['read'];
    Object.defineProperty(session, 'isAuthenticated', { get: () => data.authenticated !== undefined });
    currentUser = this.owner.lookup('service:current-user') as CurrentUserService;
  });

  test('a user and a guest of the same number are two parties', function (assert) {
    const answers = (party: Partial<SessionData>) => {
      data = party;
      return [currentUser.partyKey, currentUser.name, currentUser.boxUserId, currentUser.authHeaders];
    };
    assert.deepEqual(answers({}), [null, 'Guest', undefined, {}]);
    assert.deepEqual(answers(user()), [
      'user:7',
      'Ada',
      'ada@example.com',
      { 'X-User-Email': 'ada@example.com', 'X-User-Token': 'secret' },
    ]);
    assert.deepEqual(answers(guest()), [
      'guest:7',
      'Guest',
      'BLUE-7',
      { 'X-Guest-Code': 'BLUE-7', 'X-Guest-Token': 'other' },
    ]);
  });

  const rights: [who: string, party: Partial<SessionData>, granted: string][] = [
    ['nobody', {}, 'canSeeMultipleRooms'],
    ['a student', user(), 'canSeeMultipleRooms'],
    [
      'a presenter',
      user({ is_presenter: true }),
      'canInviteGuests canSeeMultipleRooms hasTechnicalSupport isPresenter',
    ],
    ['an admin who doesn’t present', user({ is_admin: true }), 'canSeeMultipleRooms hasTechnicalSupport isAdmin'],
    [
      'a presenter of a school that keeps guests and support to its admins',
      {
        ...user({ is_presenter: true }),
        ...school({ enable_presenter_guest_creation: false, enable_technical_support: false }),
      },
      'canSeeMultipleRooms isPresenter',
    ],
    ['a presenting guest', guest({ is_presenter: true }), 'canSeeMultipleRooms isPresenter'],
    ['a guest of one room', { ...guest(), identity }, ''],
    ['a user of one room', { ...user(), identity }, 'canSeeMultipleRooms'],
  ];
  test('rights', function (assert) {
    const all = ['canInviteGuests', 'canSeeMultipleRooms', 'hasTechnicalSupport', 'isAdmin', 'isPresenter'] as const;
    for (const [who, party, granted] of rights) {
      data = party;
      assert.strictEqual(all.filter((right) => currentUser[right]).join(' '), granted, who);
    }
  });

  test('a switch that is stored as null is off; the default holds only where there is none', function (assert) {
    const cases: [settings: object, whiteboard: boolean, clocks: boolean, shareLink: boolean][] = [
      [{}, true, false, true],
      [{ enable_clocks: null, enable_share_link: null, enable_whiteboard: null }, false, false, false],
      [{ enable_clocks: true, enable_share_link: false, enable_whiteboard: false }, false, true, false],
      [{ market: 'corporate' }, true, false, false],
      [{ enable_share_link: true, market: 'corporate' }, true, false, true],
    ];
    for (const [settings, ...expected] of cases) {
      data = { ...user(), ...school(settings) };
      const { enableClocks, enableShareLink, enableWhiteboard } = currentUser;
      assert.deepEqual([enableWhiteboard, enableClocks, enableShareLink], expected, JSON.stringify(settings));
    }
    data = { ...guest(), ...school({ enable_default_rooms: true }) };
    assert.false(currentUser.enableDefaultRooms, 'guests have no default room');
  });

  test('an emergency begins in the building of this device, not of the user’s other one', function (assert) {
    const current_locations = [
      { client_id: 6, id: 3 },
      { client_id: 7, id: 4 },
    ];
    data = user({ current_locations });
    currentUser.clientId = '7';
    assert.strictEqual(currentUser.currentLocationId, '4');
  });

  test('a client that was registered again has only its new id', async function (assert) {
    data = user();
    const cloud = this.owner.lookup('service:cloud') as CloudService;
    Object.assign(cloud, { doApiRequest: ({ data }: { data: unknown }) => Promise.resolve(data) });
    // The first registration has failed, so the client took the id that it had at another backend.
    currentUser.clientIdPromise = Promise.resolve('old');
    currentUser.clientId = 'new';
    assert.strictEqual(await currentUser.registeredClientId(), 'new');
    assert.propContains(await cloud.sendEvent('share'), { event: { client_id: 'new' } });
  });
});
