import Service from '@ember/service';
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import type PlatformService from 'duru/services/platform/index';
import type { DisplayRecord } from 'duru/services/socket/index';

const PICTURE = 'data:image/jpeg;base64,YQ==';

const displayOf = (id: string, screen: number): DisplayRecord => ({
  id,
  type: 'stream',
  screens: [screen],
  client: { id, name: id, presenter: false, user_id: id, user_type: 'User' },
  data: { ready: true },
});
const mine = displayOf('me', 1);
const theirs = displayOf('colleague', 2);

interface Situation {
  display?: DisplayRecord;
  source?: 'camera' | 'screen';
  isSplit?: boolean;
  screens?: number[];
  forceRemote?: boolean;
  /** True when the share has no picture yet. */
  isDark?: boolean;
}

const BOX = 'the box';
const HERE = 'this client';
const cases: [what: string, situation: Situation, from: string, asked?: unknown[]][] = [
  ['the own screen', {}, HERE],
  ['the own screen, chosen by its place', { screens: [1] }, HERE],
  ['the own screen, as the class sees it', { forceRemote: true }, BOX, [0, 'me', 1]],
  ['the own screen before its first frame', { isDark: true }, BOX, [0, 'me', 1]],
  ['the own camera', { source: 'camera' }, BOX, [0, 'me', 1]],
  ['a colleague’s screen', { display: theirs }, BOX, [0, 'colleague', 2]],
  ['all quarters of a split screen', { isSplit: true }, BOX, [0, 'me', undefined]],
];

module('Screenshots', function (hooks) {
  setupTest(hooks);

  let platform: PlatformService;
  let asked: unknown[][];
  let notices: string[];
  let answer: () => Promise<Record<string, unknown>>;

  const enter = ({ display = mine, source = 'screen', isSplit = false, isDark = false }: Situation) => {
    const values = {
      isQuadrants: isSplit,
      screenshotAvailable: 2,
      myDisplay: mine,
      firstScreenshotAvailable: display,
      streamSource: source,
      hasScreenshotSelfFeature: true,
      smoothness: 0,
      displayIsMyActiveStream: ({ id }: DisplayRecord) => id === 'me',
      screenDisplay: () => display,
      getScreenshot: (...request: unknown[]) => {
        asked.push(request);
        return answer();
      },
    };
    for (const [name, value] of Object.entries(values)) Object.defineProperty(platform.socket, name, { value });
    platform.on('getWebRTCScreenshot', (done) => done(isDark ? null : PICTURE));
  };

  hooks.beforeEach(async function () {
    asked = [];
    notices = [];
    answer = () => Promise.resolve({ data_uri: PICTURE });
    this.owner.register(
      'service:notifications',
      class extends Service {
        show(_icon: string, text: string) {
          notices.push(text);
        }
        showWarning(text: string) {
          notices.push(text);
        }
      },
    );
    platform = this.owner.lookup('service:platform') as PlatformService;
    platform.intl.setLocale(['en-us']);
    await platform.intl.ready;
  });

  for (const [what, situation, from, request] of cases) {
    test(`${what}: taken by ${from}`, async function (assert) {
      enter(situation);
      const url = await platform.getScreenshot(situation.screens, situation.forceRemote);
      assert.deepEqual(asked, request ? [request] : []);
      assert.strictEqual(await fetch(url ?? '').then((picture) => picture.text()), 'a');
    });
  }

  test('a refusal is told in its own words, and nothing is saved', async function (assert) {
    enter({ display: theirs });
    for (const reason of ['private', 'nothing_shown', undefined]) {
      // eslint-disable-next-line @typescript-eslint/prefer-promise-reject-errors -- the box refuses with a plain record
      answer = () => Promise.reject({ success: false, reason });
      await platform.handleScreenshot('save');
    }
    assert.deepEqual(notices, [
      'Sorry, this room is currently in privacy mode.',
      "Sorry, the display isn't showing anything you can capture right now.",
    ]);
  });

  test('an error page is not saved as a picture', async function (assert) {
    await platform.saveScreenshot('/no-such-picture.jpg');
    assert.deepEqual(notices, ['Failed to save screenshot.']);
    await assert.rejects(platform.saveCanvas('/no-such-picture.jpg'));
  });
});
