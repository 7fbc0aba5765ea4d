import { setOwner } from '@ember/owner';
import type Owner from '@ember/owner';
import { module, test } from 'qunit';
import Logger from 'duru/lib/logger/index';
import { sanitise } from 'duru/lib/logger/sanitise';
import { objectP, stringP } from 'duru/lib/validation/index';

class Visit {
  guest_token = 'secret';
  room = 'Room 12';
}

module('Logger', function () {
  const circle: Record<string, unknown> = { name: 'Room 12' };
  circle.self = circle;
  const service = new Visit();
  setOwner(service, {} as Owner);
  const refused = objectP({ id: stringP })({ id: 5, token: 'secret' });

  const cases: [string, unknown, unknown][] = [
    ['a person', { email: 'a@b.example', name: 'Ada', id: 1 }, { email: 'REDACTED', name: 'REDACTED', id: 1 }],
    [
      'the students in a room',
      { list: [{ id: 'a', name: 'Ben', presenter: false }] },
      { list: [{ id: 'a', name: 'REDACTED', presenter: false }] },
    ],
    [
      'who has shared a link',
      { link_v2: { id: 'a', link: 'https://a.example', name: 'Ben' } },
      { link_v2: { id: 'a', link: 'https://a.example', name: 'REDACTED' } },
    ],
    [
      'a student’s answers',
      { name: 'Ben', responses: [{ label: 'I did not dare to ask.' }, { answer: 2 }] },
      { name: 'REDACTED', responses: [{ label: 'REDACTED' }, { answer: 2 }] },
    ],
    ['a room', { name: 'Room 12', id: 1 }, { name: 'Room 12', id: 1 }],
    ['a camel-case neighbour', { authToken: 'x', name: 'Ada' }, { authToken: 'REDACTED', name: 'Ada' }],
    ['secrets in a list', { tokens: ['x', { any: 'y' }] }, { tokens: ['REDACTED', { any: 'REDACTED' }] }],
    ['headers', { headers: { Accept: { deep: 'x' } } }, { headers: { Accept: { deep: 'REDACTED' } } }],
    [
      'a set-up profile',
      { name: 'School', webconsole_passwords: { old: ['x'] }, network_settings: { dhcp: true, wpa: 'x' } },
      {
        name: 'School',
        webconsole_passwords: { old: ['REDACTED'] },
        network_settings: { dhcp: true, wpa: 'REDACTED' },
      },
    ],
    ['deep inside', [{ user: { password: 'x' } }], [{ user: { password: 'REDACTED' } }]],
    ['an instance', new Visit(), { guest_token: 'REDACTED', room: 'Room 12' }],
    [
      'a part of the client, which leads to all others',
      { request: { store: service } },
      { request: { store: '[Visit]' } },
    ],
    ['long texts', ['x'.repeat(1000), 'x'.repeat(1001)], ['x'.repeat(1000), 'TRUNCATED']],
    ['a record that contains itself', circle, { name: 'Room 12', self: 'CIRCULAR' }],
  ];
  for (const [name, value, expected] of cases) {
    test(name, (assert) => assert.deepEqual(sanitise(value), expected));
  }

  test('an error keeps its message and stack, and loses its secrets', function (assert) {
    const error = Object.assign(new Error('x'.repeat(2000)), { token: 'secret' });
    const clean = sanitise(error) as typeof error;
    assert.strictEqual(clean.message, error.message);
    assert.strictEqual(clean.stack, error.stack);
    assert.strictEqual(clean.token, 'REDACTED');
    assert.notOk(JSON.stringify(sanitise({ refused })).includes('secret'));
    const { name } = sanitise(new DOMException('', 'NotAllowedError')) as DOMException;
    assert.strictEqual(name, 'NotAllowedError', 'all that a browser says of a refusal');
  });

  test('a backup hands out what is new, a dump everything', function (assert) {
    const logger = Logger.create(new Visit());
    const told = ({ recent }: { recent: { message: string }[] }) =>
      recent.map(({ message }) => message).filter((message) => message.startsWith('[Visit]'));
    logger.info('');
    assert.deepEqual(told(Logger.logBackup()), ['[Visit]']);
    logger.warn('late', new Error('x'.repeat(2000)));
    assert.deepEqual(told(Logger.dump()), ['[Visit]', '[Visit] late']);
    assert.strictEqual(JSON.stringify(Logger.dump()), JSON.stringify(Logger.dump()));
    assert.deepEqual(told(Logger.logBackup()), ['[Visit] late']);
  });

  test('a list of ten thousand rooms does not stay in memory', function (assert) {
    const rooms = Array.from({ length: 10_000 }, (_, id) => ({ id }));
    Logger.createWithName('list').info('rooms', { rooms }, rooms);
    const [reply, list] = Logger.logs.at(-1)?.data as [{ rooms: unknown[] }, unknown[]];
    assert.deepEqual([reply.rooms.length, list.length, list.at(-1)], [201, 201, 'TRUNCATED']);
  });

  test('the console is part of the history', function (assert) {
    console.log({ level: 3 });
    const { message, level, data } = Logger.dump().recent.at(-1) ?? {};
    assert.deepEqual([message, level, data], ['[console]', 'log', [{ level: 3 }]]);
  });
});
