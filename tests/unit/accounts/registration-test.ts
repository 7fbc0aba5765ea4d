import { module, test } from 'qunit';
import type CurrentUserService from 'duru/services/current-user/index';
import Registration from 'duru/services/current-user/registration';

const SECOND_MS = 1000;
/** The sync link tries to connect this often, and gets a refusal each time. */
const TRY_EVERY_MS = 5 * SECOND_MS;

module('The registration of this client', function (hooks) {
  const now = performance.now.bind(performance);
  hooks.afterEach(() => void (performance.now = now));

  test('a token that is refused again and again is renewed ever more rarely, until it is accepted', async function (assert) {
    let asked = 0;
    const user = {
      cloud: {
        updateClient: () => {
          asked += 1;
          return Promise.reject(new Error('too many requests'));
        },
      },
      watchParty: () => () => true,
    };
    const registration = new Registration(user as unknown as CurrentUserService);
    let time = now();
    performance.now = () => time;
    const refuseFor = async (seconds: number) => {
      asked = 0;
      for (const end = time + seconds * SECOND_MS; time < end; time += TRY_EVERY_MS) {
        await registration.renewToken().catch(() => {});
      }
      return asked;
    };
    assert.strictEqual(await refuseFor(60), 6);
    assert.strictEqual(await refuseFor(600), 10, 'once a minute');
    registration.resetTokenPause();
    assert.strictEqual(await refuseFor(5), 1, 'at once when another token is refused');
  });
});
