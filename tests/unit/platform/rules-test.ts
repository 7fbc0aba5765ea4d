import { module, test } from 'qunit';
import { onDomainOf, portalFor } from 'duru/services/platform/backends';
import { parseVersion } from 'duru/services/platform/identity';
import { chooseLocales } from 'duru/services/platform/locales';
import { isWebAddress, openableAddress } from 'duru/services/platform/outside';
import { screenshotFileName } from 'duru/lib/util/screenshotFileName';
import { toolbarCoords } from 'duru/services/platform/toolbar-coords';
import { isMobile, readUserAgent } from 'duru/services/platform/user-agent';

module('Platform rules', () => {
  test('languages: the user’s, the organisation’s and the device’s, as far as they are released', function (assert) {
    const supported = ['de-de', 'en-gb', 'en-us', 'fr-fr', 'pt-pt'];
    const school = { selected_locales: ['en-US', 'de-DE'], default_locale: 'de-DE' };
    const cases: [choices: Omit<Parameters<typeof chooseLocales>[0], 'supported'>, chain: string[]][] = [
      [{ device: ['de-DE'] }, ['en-gb']],
      [{ device: ['en-US'] }, ['en-us', 'en-gb']],
      [{ device: ['en'] }, ['en-gb']],
      [{ device: ['en-GB'], stored: 'en-us', override: 'pt-pt' }, ['en-us', 'en-gb']],
      [{ device: ['fr-FR'], organisation: school }, ['en-us', 'fr-fr', 'en-gb']],
      [
        { device: ['fr-FR'], organisation: { ...school, enable_unreleased_locales: true } },
        ['de-de', 'en-us', 'fr-fr', 'en-gb'],
      ],
      [{ device: ['en-GB'], organisation: school, stored: 'fr-fr' }, ['en-us', 'en-gb']],
      [{ device: ['en-GB'], organisation: school, stored: 'en-us', override: 'pt-pt' }, ['pt-pt', 'en-us', 'en-gb']],
      [{ device: ['en-US'], organisation: { selected_locales: ['EN-GB'], default_locale: null } }, ['en-gb', 'en-us']],
      // The backend should send a list. The client stores such a mistake, and reads it again at every start.
      [{ device: ['en-US'], organisation: { selected_locales: 'de-DE' as never } }, ['en-us', 'en-gb']],
    ];
    for (const [choices, chain] of cases) {
      assert.deepEqual(chooseLocales({ supported, ...choices }), chain, JSON.stringify(choices));
    }
  });

  test('versions have at least four numbers', function (assert) {
    const engine = /Chrome\/(\S+)/;
    assert.deepEqual(parseVersion('15.1', '.', [11, 0]), [15, 1, 0, 0]);
    assert.deepEqual(parseVersion('10.0.22000.1.5', '.', []), [10, 0, 22000, 1, 5]);
    assert.deepEqual(parseVersion('Chrome/75.0.3770 Safari'.match(engine), '.', [65]), [75, 0, 3770, 0]);
    assert.deepEqual(parseVersion('Firefox'.match(engine), '.', [65, 0, 3325, 0]), [65, 0, 3325, 0]);
  });

  test('user agents name the browser and the system below', function (assert) {
    const webkit = 'AppleWebKit/537.36 (KHTML, like Gecko)';
    const cases: [userAgent: string, friendlyName: string, native: string, mobile: boolean][] = [
      [
        `Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) ${webkit} Chrome/131.0.0.0 Safari/537.36`,
        'Chrome 131 (macOS)',
        'mac',
        false,
      ],
      [
        `Mozilla/5.0 (X11; CrOS x86_64 14541.0.0) ${webkit} Chrome/131.0.0.0 Safari/537.36`,
        'Chrome 131 (ChromeOS)',
        'chrome',
        false,
      ],
      [
        `Mozilla/5.0 (iPad; CPU OS 17_1 like Mac OS X) ${webkit} Version/17.1 Mobile/15E148 Safari/604.1`,
        'Mobile Safari 17 (iOS)',
        'ios',
        true,
      ],
      [
        'Mozilla/5.0 (X11; Linux x86_64; rv:133.0) Gecko/20100101 Firefox/133.0',
        'Firefox 133 (Linux)',
        'unknown',
        false,
      ],
      ['Toaster', 'Unknown Unknown (Unknown)', 'unknown', false],
    ];
    for (const [userAgent, name, native, mobile] of cases) {
      const { friendlyName, browserNativePlatform } = readUserAgent(userAgent);
      assert.deepEqual([friendlyName, browserNativePlatform, isMobile(userAgent)], [name, native, mobile]);
    }
  });

  test('only pages, mails and phone shops open outside the client', function (assert) {
    const cases: [text: string, address: string | undefined][] = [
      ['https://example.com/a?b=c', 'https://example.com/a?b=c'],
      ['example.com/a', 'https://example.com/a'],
      ['example.com:8080/a', 'https://example.com:8080/a'],
      ['mailto:ada@example.com', 'mailto:ada@example.com'],
      ['market://details?id=duru', 'market://details?id=duru'],
      [' javascript:alert(1)', undefined],
      ['file:///etc/passwd', undefined],
      ['data:text/html,hello', undefined],
      ['', undefined],
    ];
    for (const [text, address] of cases) assert.strictEqual(openableAddress(text), address, text);
    assert.deepEqual(['a.example', 'mailto:a@b.example', 'market://a'].map(isWebAddress), [true, false, false]);
  });

  test('backends: the alternative domain, the portal of an organisation', function (assert) {
    const domains = { primary: 'duru.example', alternative: 'duru-web.example' };
    const address = 'https://relay.duru.example/duru.example';
    assert.strictEqual(
      onDomainOf('app.duru-web.example', address, domains),
      'https://relay.duru-web.example/duru.example',
    );
    assert.strictEqual(onDomainOf('app.duru.example', address, domains), address);
    assert.strictEqual(portalFor('https://portal.example/', 'school'), 'https://school.portal.example');
    assert.strictEqual(portalFor('https://portal.example/'), 'https://portal.example');
  });

  test('a screenshot is named after its room and the time', function (assert) {
    const morning = new Date(2025, 2, 3, 9, 5, 7);
    assert.strictEqual(screenshotFileName('Room 4B', morning), 'room_4b_20250303090507.jpg');
    assert.strictEqual(screenshotFileName('ü'.repeat(150), morning), `${'_'.repeat(100)}_20250303090507.jpg`);
  });

  test('the toolbar stands on the display that its window was on', function (assert) {
    assert.deepEqual(toolbarCoords('top_center', 355, 64, 1920, 1080, 1920, 20), { x: 2702, y: 20 });
    assert.deepEqual(toolbarCoords('bottom_right', 354, 290, 1366, 768), { x: 1012, y: 478 });
    assert.deepEqual(toolbarCoords('center_left', 354, 290, 1366, 768), { x: 0, y: 239 });
  });
});
