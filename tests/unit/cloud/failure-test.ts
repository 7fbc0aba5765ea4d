import { module, test } from 'qunit';
import { isRefusedForGood, isUnanswered, mayBeAcceptedLater, UnreadableReply } from 'duru/services/cloud/failure';

const answer = (status: number) => ({ body: '', error: 'response not ok', status });

module('What a failed request means', function () {
  const cases: [what: string, failure: unknown, meaning: string][] = [
    ['a wrong request', answer(400), 'refused'],
    ['a session that is over', answer(401), 'refused'],
    ['a user without the right', answer(403), 'refused'],
    ['a proxy while the backend is updated', answer(404), 'later'],
    ['a server that has waited too long for the request', answer(408), 'later'],
    ['too many requests', answer(429), 'later'],
    ['an error of the backend', answer(500), 'later'],
    ['a backend that is down behind its proxy', answer(502), 'later'],
    ['a proxy’s page in place of the reply', new UnreadableReply('data is invalid.'), 'later'],
    ['an answer that takes too long', { body: '', error: 'timeout' }, 'unanswered'],
    ['a dead line, or a hidden answer', { body: '', error: 'CORS violation' }, 'unanswered'],
  ];
  for (const [what, failure, meaning] of cases) {
    test(what, function (assert) {
      const [refused, later, unanswered] = [isRefusedForGood, mayBeAcceptedLater, isUnanswered].map((is) =>
        is(failure),
      );
      assert.deepEqual(
        { refused, later, unanswered },
        { refused: false, later: false, unanswered: false, [meaning]: true },
      );
    });
  }
});
