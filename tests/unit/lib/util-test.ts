/*
 * Pins down small helper functions by their results. Pure functions stand in tables of input and
 * expected output, and a loop turns each row into a test. Functions that throw, wait or depend on
 * the order of calls have tests of their own further down, with limits of a few milliseconds so
 * that running into one costs little time.
 */
import { module, test } from 'qunit';
import { isClientLocale, macVersionOf } from 'duru/lib/enums/index';
import { makeStyle, titleCase, truncate } from 'duru/lib/helpers/index';
import { decodeDataUrl } from 'duru/lib/util/decodeDataUrl';
import { errorsHashToArray } from 'duru/lib/util/errorsHashToArray';
import { formatBytes } from 'duru/lib/util/formatBytes';
import { formatDate } from 'duru/lib/util/formatDate';
import { formatSeconds } from 'duru/lib/util/formatSeconds';
import { keyOf } from 'duru/lib/util/keyOf';
import { latinDigits } from 'duru/lib/util/latinDigits';
import { oneAtATime } from 'duru/lib/util/oneAtATime';
import { parseFilePath } from 'duru/lib/util/parseFilePath';
import { readBody } from 'duru/lib/util/readBody';
import { serializeQueryParams } from 'duru/lib/util/serializeQueryParams';
import { waitUntil } from 'duru/lib/util/waitUntil';

const windows = {
  normalize: (path: string) => path.replaceAll('/', '\\'),
  isAbsolute: (path: string) => /^[a-z]:/i.test(path),
};
const posix = { normalize: (path: string) => path, isAbsolute: (path: string) => path.startsWith('/') };

module('Utilities', function () {
  // The undefined field vanishes from the query, while the null one stays as a bare "note=".
  const query = { scopes: ['a', 'b'], user: { name: 1 }, none: undefined, note: null };
  // The actual values are computed while the module is being defined, so a helper that throws here
  // stops the whole module and not just its own test. Some rows mark an edge: 59.6 seconds round
  // to 60 and carry over into the minute, 1536 bytes are 1.5 times 1024, and kernel 25 jumps to
  // system 26 where 24 still gives 15. Months of a Date count from zero, so month 2 is March, and
  // the day is written first.
  const cases: [string, unknown, unknown][] = [
    ['bytes', [1023, 1024, 1536, 1048576].map(formatBytes), ['1023 B', '1.0 KB', '1.5 KB', '1.0 MB']],
    ['seconds', [3723, 59.4, 59.6].map((seconds) => formatSeconds([seconds])), ['01:02:03', '00:00:59', '00:01:00']],
    ['seconds without hours', formatSeconds([123], { hideHoursIfZero: true }), '02:03'],
    ['no seconds', formatSeconds(['12']), undefined],
    ['noon', formatDate(new Date(2024, 2, 5, 12, 7)), '05/03/2024 12:07PM'],
    ['midnight', formatDate(new Date(2024, 2, 5, 0, 7)), '05/03/2024 12:07AM'],
    ['no date', formatDate(null), ''],
    ['a date that nobody can read', formatDate('soon'), ''],
    ['a query', decodeURIComponent(serializeQueryParams(query)), 'scopes[]=a&scopes[]=b&user[name]=1&note='],
    ['signs in a query', serializeQueryParams({ email: 'a+b&c@d.example' }), 'email=a%2Bb%26c%40d.example'],
    ['a Windows file', parseFilePath('file:///C:/My%20Films/a.mp4', windows), 'C:\\My Films\\a.mp4'],
    ['a file', parseFilePath('file:///home/ada/a.mp4', posix), '/home/ada/a.mp4'],
    ['a relative path', parseFilePath('a.mp4', posix), undefined],
    ['a path that can’t be decoded', parseFilePath('/100%.mp4', posix), undefined],
    ['kernel and system', [19, 20, 24, 25].map(macVersionOf), ['10.15', '11', '15', '26']],
    ['digits of other keyboards', latinDigits('٤٧۱۱ A９'), '4711 A9'],
    ['a cut text', truncate('x'.repeat(21)), `${'x'.repeat(20)}...`],
    ['a title', titleCase('room OF ada'), 'Room Of Ada'],
    ['a style', makeStyle('width', '3px').toString(), 'width: 3px;'],
    ['styles by name', makeStyle('width', undefined, { top: '1px', left: 0 }).toString(), 'top: 1px;left: 0;'],
  ];
  for (const [name, actual, expected] of cases) {
    test(name, (assert) => assert.deepEqual(actual, expected));
  }

  // The key code 90 belongs to the letter Z whatever the keyboard prints, so it yields "z" on a
  // Greek layout. Shift alone decides about the capital, which is why a "Z" typed with Caps Lock
  // comes back small. Browsers report code 229 while an input method handles the key, and that
  // outweighs the name in "key".
  const keys: [what: string, key: KeyboardEventInit, expected: string][] = [
    ['on a Greek keyboard', { key: 'ζ', keyCode: 90 }, 'z'],
    ['with Caps Lock', { key: 'Z', keyCode: 90 }, 'z'],
    ['with Shift', { key: 'Z', keyCode: 90, shiftKey: true }, 'Z'],
    ['that is no letter', { key: 'Escape', keyCode: 27 }, 'Escape'],
    ['that an input method has taken', { key: 'Escape', keyCode: 229 }, 'Process'],
  ];
  for (const [what, key, expected] of keys) {
    test(`a key ${what}`, (assert) => assert.strictEqual(keyOf(new KeyboardEvent('keydown', key)), expected));
  }

  // The rows cover base64, base64 whose slashes are escaped as %2F, and plain text. In plain text
  // "é" becomes its two UTF-8 bytes 195 and 169, while %ff stays the single byte 255. The last row
  // shows that the scheme may be in capitals, that the type falls back to text/plain and that only
  // the first comma separates.
  const dataUrls: [url: string, type: string, bytes: number[]][] = [
    ['data:image/jpeg;base64,/9j/AA==', 'image/jpeg', [255, 216, 255, 0]],
    ['data:image/png;base64,%2F9j%2F', 'image/png', [255, 216, 255]],
    ['data:image/svg+xml;charset=utf-8,%3Cé%ff', 'image/svg+xml;charset=utf-8', [60, 195, 169, 255]],
    ['DATA:,a,b', 'text/plain', [97, 44, 98]],
  ];
  for (const [url, type, bytes] of dataUrls) {
    test(`the content of ${url}`, async function (assert) {
      const content = decodeDataUrl(url);
      // The type and the bytes go into one list, so a single assertion shows both when either is
      // wrong.
      assert.deepEqual([content.type, ...new Uint8Array(await content.arrayBuffer())], [type, ...bytes]);
    });
  }

  test('no content without a data URL', function (assert) {
    // QUnit takes a string in second place as the message, not as the expected error, so whatever
    // is thrown will do.
    for (const url of ['', 'https://school.example/a,b', 'data:image/png'])
      assert.throws(() => decodeDataUrl(url), url);
  });

  test('errors of the backend name their field', function (assert) {
    // A field may hold a list or a single text. A list gives one error per entry, and "base"
    // points at the record as a whole instead of an attribute.
    const errors = errorsHashToArray({ email: ['is taken', 'is long'], base: 'No.' });
    assert.deepEqual(
      errors.map(({ detail, source }) => [detail, source.pointer]),
      [
        ['is taken', '/data/attributes/email'],
        ['is long', '/data/attributes/email'],
        ['No.', '/data'],
      ],
    );
    assert.deepEqual(
      errorsHashToArray('No.').map(({ detail }) => detail),
      ['No.'],
    );
  });

  test('an unknown language is refused, also by its letters alone', function (assert) {
    // The check throws instead of answering false, and a known language in other capitals does not
    // count as known.
    assert.throws(() => isClientLocale('EN-US'), /not supported by the client/);
  });

  test('waiting ends with the answer, or with the limit', async function (assert) {
    let asked = 0;
    // The first question makes asked 1 and fails, the second makes it 2 and ends the waiting. A
    // further question would leave 3 behind.
    await waitUntil(() => ++asked === 2, 5);
    assert.strictEqual(asked, 2);
    // The rejection carries a plain string, not an Error, so it is caught as a value and compared
    // directly.
    const failure: unknown = await waitUntil(() => false, 5, 20).catch((error: unknown) => error);
    assert.strictEqual(failure, 'waitUntil timed out');
  });

  test('a body is read as long as it comes, and no longer', async function (assert) {
    assert.strictEqual(await (await readBody(new Response('lava'), 1000)).text(), 'lava');
    // The stream hands out one byte and is never closed, so the limit has to apply to the reading
    // of the body too, not just to its beginning.
    const silent = new ReadableStream({ start: (body) => body.enqueue(new Uint8Array(1)) });
    await assert.rejects(readBody(new Response(silent), 20), /no answer in time/);
  });

  test('what is asked for during a run happens once more, also after a failure', async function (assert) {
    let runs = 0;
    const run = oneAtATime(() => Promise.reject(new Error(`run ${++runs}`)));
    // The first call starts run 1. The other two arrive while it is under way and share run 2,
    // which starts although run 1 was rejected.
    const errors = await Promise.all([run(), run(), run()].map((asked) => asked.catch(String)));
    assert.deepEqual(errors, ['Error: run 1', 'Error: run 2', 'Error: run 2']);
  });
});
