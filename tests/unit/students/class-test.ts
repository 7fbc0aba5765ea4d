/*
 * Checks the pure functions behind polls, assessments, messages and timers, by comparing what they
 * return for small inputs. The results of a poll run through several of them: answers are counted,
 * the counts become shares, and the responders are sorted in either direction. Most groups use
 * tables whose rows hold an input and its expected result, and no state is changed between the
 * tests.
 */
import { module, test } from 'qunit';
import { oneDown, oneUp, readNumber } from 'duru/components/room/route-clocks/timer/number-field.ts';
import { paragraphsOf } from 'duru/components/room/route-share-message/shared-message/paragraphs.ts';
import { assessmentQuestion, KINDS, type Kind } from 'duru/components/students/route-student-assessment/assessment.ts';
import { searchTemplates } from 'duru/components/students/route-student-polling/search.ts';
import {
  countAnswers,
  percentageOf,
  sharesOf,
  sortResponders,
} from 'duru/components/students/student-feedback-results/answers.ts';

const answers = [{ label: 'A' }, { label: 'B' }, { label: 'C' }];

/**
 * Without an answer the list of responses is empty, which is how the functions recognise somebody
 * who hasn't answered.
 */
const responder = (name: string, joined_at: string, answer?: number | string, responded_at = '') => ({
  joined_at,
  name,
  responses: answer === undefined ? [] : [{ answer, label: null, responded_at }],
});

module('What the class answers', function () {
  // The three are chosen for their edge cases: Ada and Cora joined at the same time, ben has a
  // small initial and no answer.
  const ada = responder('Ada', '09:02', 2, '09:10');
  const ben = responder('ben', '09:01');
  const cora = responder('Cora', '09:02', 0, '09:05');
  const all = [ada, ben, cora];

  test('counts and shares leave out who has not answered', function (assert) {
    // Answers are counted by index: Cora gives A one, Ada and Dan give C two. Ben has no answer,
    // and Eve's text 'C' isn't an index, so neither is counted.
    const counts = countAnswers(answers, [...all, responder('Dan', '09:03', 2), responder('Eve', '09:03', 'C')], 0);
    assert.deepEqual(counts, [1, 0, 2]);
    // The total is 3, hence 33.3% and 66.7%. B has no votes and gets no share.
    const shares = sharesOf(answers, counts).map(({ colour, label, share }) => [label, share, colour]);
    assert.deepEqual(shares, [
      ['A', '33.3%', 'rgb(59,127,196)'],
      ['C', '66.7%', 'rgb(225,104,106)'],
    ]);
    // Zero of zero is 0% instead of a division by zero, and 12.5% is rounded up to 13%.
    assert.deepEqual([percentageOf(0, 0), percentageOf(3, 7), percentageOf(1, 8)], ['0%', '43%', '13%']);
  });

  // Descending isn't simply the reverse: Ada stays before Cora when both joined at 09:02. A
  // missing answer comes last ascending and first descending. Names are compared without regard to
  // case, or ben would come after Cora.
  for (const [by, ascending, descending] of [
    ['joined_at', [ben, ada, cora], [ada, cora, ben]],
    ['responded_at', [cora, ada, ben], [ben, ada, cora]],
    ['responder', [ada, ben, cora], [cora, ben, ada]],
    ['response', [cora, ada, ben], [ben, ada, cora]],
  ] as const) {
    test(`sorted by ${by}, equals keep the box’s order`, function (assert) {
      assert.deepEqual(sortResponders(all, answers, 0, by, 'ascending'), [...ascending]);
      assert.deepEqual(sortResponders(all, answers, 0, by, 'descending'), [...descending]);
    });
  }

  test('only a multiple choice sends labels', function (assert) {
    const kind = (type: string) => KINDS.find((candidate) => candidate.type === type) as Kind;
    // The third argument lists the indexes of the correct answers, so [1] marks the label '2'.
    assert.deepEqual(assessmentQuestion(kind('multi_number'), ['1', '2', '3'], [1], 60), {
      answers: [
        { correct: false, label: '1' },
        { correct: true, label: '2' },
        { correct: false, label: '3' },
      ],
      time_limit: 60,
      type: 'multi_number',
    });
    const { answers: sent } = assessmentQuestion(kind('true_false'), ['True', 'False'], [0], null);
    assert.deepEqual(sent, [{ correct: true }, { correct: false }]);
  });

  test('a search finds the closest template first', function (assert) {
    const found = (names: string[], term: string) =>
      searchTemplates(
        names.map((name) => ({ name })),
        term,
      ).map(({ name }) => name);
    // The spaces around the term and its case don't matter. The exact name comes before the longer
    // one, and Movie is left out.
    assert.deepEqual(found(['Fun Quiz', 'Fun', 'Movie'], ' FUN '), ['Fun', 'Fun Quiz']);
    // These match equally well, so the names decide, with capitals before small letters.
    assert.deepEqual(found(['Quiz B', 'quiz a', 'Quiz A'], 'quiz'), ['Quiz A', 'Quiz B', 'quiz a']);
  });
});

module('What the class is told', function () {
  const text = (words: string) => ({ type: 'text', text: words });
  const link = (address: string) => ({ type: 'link', link: address });

  // Each line of the message becomes a paragraph of text and link parts. Punctuation after an
  // address goes back to the text, as does a Chinese comma. A bracket inside the address makes the
  // whole of it text. The scheme may be in capitals and is kept as written, and a line break at
  // the end yields a paragraph with empty text.
  for (const [what, message, paragraphs] of [
    [
      'a link between words',
      'See HTTPS://a.example/1 now',
      [[text('See '), link('HTTPS://a.example/1'), text(' now')]],
    ],
    ['a link before a full stop', 'http://a.example/7b.', [[link('http://a.example/7b'), text('.')]]],
    ['a link in brackets', '(“http://a.example”)?', [[text('(“'), link('http://a.example'), text('”)?')]]],
    [
      'a link in a Chinese sentence',
      '请看http://a.example，然后',
      [[text('请看'), link('http://a.example'), text('，然后')]],
    ],
    ['no link with a letter that no link has', 'http://a.example/(7b)', [[text('http://a.example/(7b)')]]],
    ['no link without an address', 'http://', [[text('http://')]]],
    ['another scheme', 'javascript:alert(1)', [[text('javascript:alert(1)')]]],
    ['two links', 'http://a http://b', [[link('http://a'), text(' '), link('http://b')]]],
    ['an empty line, two spaces', 'a  b\n', [[text('a  b')], [text('')]]],
  ] as const) {
    test(what, (assert) => assert.deepEqual(paragraphsOf(message), paragraphs as never));
  }

  test('a million letters don’t hold anybody up', function (assert) {
    const begin = performance.now();
    // The bracket at the end spoils a very long address, which makes a backtracking pattern try
    // again from many places. The next line has 100,000 short links instead.
    paragraphsOf(`http://${'a'.repeat(1_000_000)}(`);
    paragraphsOf('http://a '.repeat(100_000));
    // A busy machine needs a second for this. A careless pattern would need hours.
    assert.true(performance.now() - begin < 5000);
  });
});

test('the number fields of a timer', function (assert) {
  // The wrapper takes one argument, so that map can't pass its index on as the highest value.
  const read = (text: string) => readNumber(text, 59);
  // An empty field gives null, which differs from the undefined of an input that isn't accepted,
  // such as 60 or a letter.
  assert.deepEqual(['007', '59', '60', '1234', 'a', ''].map(read), [7, 59, undefined, undefined, undefined, null]);
  // The numbers go round at both ends: 59 is followed by 0, and 0 is preceded by 59. An empty
  // field counts up as if it were 0.
  assert.deepEqual([oneUp(59, 59), oneUp(null, 59), oneDown(0, 59), oneDown(3, 59)], [0, 1, 59, 2]);
});
