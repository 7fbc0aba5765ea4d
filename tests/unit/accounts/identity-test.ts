import { module, test } from 'qunit';
import type CurrentUserService from 'duru/services/current-user/index';
import IdentityCheck from 'duru/services/current-user/identity';

const SECOND_MS = 1000;
const MINUTE_MS = 60 * SECOND_MS;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

/** The times are computed when they are read: on a busy machine, a test may begin long after this file has loaded. */
const identityFor = (renewal: number | null, expiry: number, organisation_id = '1') => ({
  get expires_at() {
    return new Date(Date.now() + expiry).toISOString();
  },
  organisation_id,
  get re_authenticate_at() {
    return renewal === null ? null : new Date(Date.now() + renewal).toISOString();
  },
});
const unreadable = { expires_at: 'soon', organisation_id: '1', re_authenticate_at: 'sooner' };
const failure = (status?: number) => ({ body: '', error: 'response not ok', status });

/** A stand-in for the signed-in user, with a record of what the check does. */
function signedIn(fetch: () => object, differences: object = {}) {
  const data: Record<string, unknown> = { organisation: { id: '1' } };
  const log: string[] = [];
  const delays: number[] = [];
  const note = (_text: string, { backoff, delay }: { backoff?: number; delay?: number } = {}) => {
    const next = delay ?? backoff;
    if (next !== undefined) delays.push(next);
  };
  const user = {
    partyKey: 'user:7',
    cloud: {
      getIdentity: () => {
        log.push('asked');
        return Promise.resolve().then(fetch);
      },
    },
    crypto: {
      adopt: (keyPair: object, identity: unknown) => {
        user.crypto.keyPair = { ...keyPair, hasIdentity: true };
        data.identity = identity;
      },
      exportPublicPem: () => Promise.resolve('PEM'),
      freshKeyPair: (): Promise<object | null> => Promise.resolve(user.crypto.keyPair),
      keyPair: { hasIdentity: true } as object,
      load: () => {},
    },
    intl: { ready: Promise.resolve(), t: (key: string) => key },
    logger: { info: note, warn: () => {} },
    notifications: { showWarning: () => log.push('told') },
    platform: { closed: true, hasOfflineMode: true, show: () => log.push('shown') },
    reloadOrganisation: () => log.push('organisation reloaded'),
    session: {
      invalidate: () => log.push('signed out'),
      read: (key: string) => data[key],
      write: (key: string, value: unknown) => (data[key] = value),
    },
    watchParty: (): (() => boolean) => {
      const { partyKey } = user;
      return () => user.partyKey === partyKey;
    },
    ...differences,
  };
  const check = new IdentityCheck(user as unknown as CurrentUserService);
  return { check, data, delays, log, user };
}

module('The identity that a client shows to boxes', function () {
  const cases: [what: string, stored: object | undefined, fresh: object, log: string[], delay: number][] = [
    ['none yet', undefined, identityFor(HOUR_MS, DAY_MS), ['asked'], HOUR_MS],
    ['still good', identityFor(HOUR_MS, DAY_MS), {}, [], HOUR_MS],
    ['without a time for its renewal', identityFor(null, HOUR_MS), {}, [], HOUR_MS],
    ['due for renewal', identityFor(-1, DAY_MS), identityFor(2 * HOUR_MS, DAY_MS), ['asked'], 2 * HOUR_MS],
    ['expired before its renewal', identityFor(HOUR_MS, -1), identityFor(HOUR_MS, DAY_MS), ['asked'], HOUR_MS],
    ['already due by this clock', undefined, identityFor(-HOUR_MS, -1), ['asked'], MINUTE_MS],
    ['with times that nobody can read', undefined, unreadable, ['asked'], MINUTE_MS],
    ['good for longer than timers count', identityFor(60 * DAY_MS, 90 * DAY_MS), {}, [], DAY_MS],
    ['of another school', undefined, identityFor(HOUR_MS, DAY_MS, '2'), ['asked', 'organisation reloaded'], HOUR_MS],
  ];
  for (const [what, stored, fresh, expected, delay] of cases) {
    test(what, async function (assert) {
      const { check, data, delays, log } = signedIn(() => fresh);
      data.identity = stored;
      await check.check();
      check.stop();
      assert.deepEqual(log, expected);
      assert.true(Math.abs((delays[0] ?? 0) - delay) < 30 * SECOND_MS, `asks again after ${delays[0]} ms`);
    });
  }

  test('a backend that fails is asked ever more rarely, until it answers', async function (assert) {
    let answer: () => object = () => Promise.reject(failure(404) as unknown as Error);
    const { check, delays, log } = signedIn(() => answer());
    for (let count = 0; count < 8; count += 1) await check.check();
    assert.deepEqual(
      delays.map((delay) => delay / MINUTE_MS),
      [1, 2, 4, 8, 16, 32, 60, 60],
    );
    answer = () => identityFor(-1, DAY_MS);
    await check.check();
    answer = () => Promise.reject(failure() as unknown as Error);
    await check.check();
    check.stop();
    assert.strictEqual(delays.at(-1), MINUTE_MS);
    assert.notOk(log.includes('signed out'));
  });

  test('a refusal signs out, also behind a closed window, but never the next user', async function (assert) {
    const refuse = () => Promise.reject(failure(401) as unknown as Error);
    const refused = signedIn(refuse);
    await refused.check.check();
    assert.deepEqual([refused.log, refused.delays], [['asked', 'signed out', 'shown', 'told'], []]);

    for (const answer of [refuse, () => identityFor(HOUR_MS, DAY_MS)]) {
      const left = signedIn(() => {
        left.user.partyKey = 'user:8';
        return answer();
      });
      await left.check.check();
      assert.deepEqual([left.log, left.delays, left.data.identity], [['asked'], [], undefined]);
    }
  });

  test('a new key pair replaces the old one only with its identity', async function (assert) {
    let answer: () => object = () => Promise.reject(failure(503) as unknown as Error);
    const { check, data, log, user } = signedIn(() => answer());
    const stored = identityFor(HOUR_MS, DAY_MS);
    data.identity = stored;
    const old = user.crypto.keyPair;
    user.crypto.freshKeyPair = () =>
      Promise.resolve(user.crypto.keyPair === old ? { created: 'now', hasIdentity: false } : user.crypto.keyPair);
    await check.check();
    assert.deepEqual([log, user.crypto.keyPair, data.identity], [['asked'], old, stored], 'a box gets the old one');
    answer = () => identityFor(HOUR_MS, DAY_MS);
    await check.check();
    assert.propContains(user.crypto.keyPair, { created: 'now' });
    assert.notStrictEqual(data.identity, stored);
    await check.check();
    check.stop();
    assert.deepEqual(log, ['asked', 'asked'], 'only one identity is asked for');
  });

  test('without a key pair nothing is sent', async function (assert) {
    const { check, delays, log, user } = signedIn(() => ({}));
    user.crypto.freshKeyPair = () => Promise.resolve(null);
    await check.check();
    check.stop();
    assert.deepEqual([log, delays], [[], [MINUTE_MS]]);
  });
});
