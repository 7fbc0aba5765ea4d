/*
 * Checks the validators from both sides: the exact message for input that does not fit, and the
 * value handed back for input that does. Failures stand in a table of validator, input and message
 * lines, where the path in a message starts at "data" and grows with each field or index. The
 * later tests look at what validate returns, which may be a converted copy or the very object it
 * was given.
 */
import { module, test } from 'qunit';
import {
  and2P,
  arrayP,
  composeP,
  defaultP,
  jsonP,
  labelP,
  nullableP,
  numberP,
  numLiteralP,
  objectP,
  optionalP,
  orP,
  recordP,
  snakeCaseObjectP,
  stringP,
  validate,
  type Validator,
} from 'duru/lib/validation/index';

const aP = objectP({ a: stringP });
const bP = objectP({ b: stringP });

module('Validation', function () {
  // Alternatives that fail inside are explained branch by branch only if they carry labels;
  // without them the message just shows what was found. Found values are shown as JSON cut after
  // 50 characters: the opening quote and 49 of the 60 letters remain, and the closing quote is
  // lost. Snake case messages name the field as the input spells it, room_id and not roomId.
  const failures: [string, Validator<unknown>, unknown, string[]][] = [
    ['a field', objectP({ id: stringP }), { id: 5 }, ['data.id is invalid. We expected a string but found 5 instead.']],
    [
      'alternatives',
      orP(stringP, numLiteralP(1), numLiteralP(2)),
      true,
      ['data is invalid. We expected a string, 1 or 2 but found true instead.'],
    ],
    ['optional', optionalP(stringP), 5, ['data is invalid. We expected undefined or a string but found 5 instead.']],
    ['nullable', nullableP(stringP), 5, ['data is invalid. We expected a string or null but found 5 instead.']],
    ['alternatives that fail inside', orP(aP, bP), {}, ['data is invalid. We found {}.']],
    [
      'the same with labels',
      orP(labelP('A', aP), labelP('B', bP)),
      {},
      [
        'data is invalid. We expected A or B but found {} instead.',
        'it is not A because:',
        '  data.a is invalid. We expected a string but found undefined instead.',
        'it is not B because:',
        '  data.b is invalid. We expected a string but found undefined instead.',
      ],
    ],
    [
      'a labelled field',
      objectP({ a: labelP('x', bP) }),
      { a: { b: 1 } },
      [
        'data.a is invalid. We expected x but found 1 instead.',
        'it is not x because:',
        '  data.a.b is invalid. We expected a string but found 1 instead.',
      ],
    ],
    ['an element', arrayP(numberP), [1, '2'], ['data.1 is invalid. We expected a number but found "2" instead.']],
    [
      'a long text',
      numberP,
      'x'.repeat(60),
      [`data is invalid. We expected a number but found "${'x'.repeat(49)}... instead.`],
    ],
    ['broken JSON', jsonP, '{', ['data is invalid. We expected valid JSON but found "{" instead.']],
    [
      'fields in snake case',
      snakeCaseObjectP({ roomId: stringP, name: stringP }),
      { room_id: 5 },
      [
        `data is invalid. We expected ...in the field 'room_id' or ...in the field 'name' but found {"room_id":5} instead.`,
      ],
    ],
  ];
  for (const [name, validator, input, lines] of failures) {
    test(`${name}: a failure says where and why`, function (assert) {
      // The message is compared as a whole, line breaks and indentation included, so a changed
      // wording fails here.
      assert.throws(
        () => validate(input, validator),
        (error: Error) => error.message === lines.join('\n'),
      );
    });
  }

  test('what fits is handed on as its shape says', function (assert) {
    const rooms = arrayP(objectP({ id: stringP, name: optionalP(stringP), floor: defaultP(0, numberP) }));
    const text = '[{"id":"1","floor":"ground","secret":true}]';
    // The text is parsed first and its result goes on to the second validator. There "ground" is
    // no number and becomes the default 0, the missing name becomes an explicit undefined, and the
    // undeclared field is dropped.
    assert.deepEqual(validate(text, composeP(jsonP, rooms)), [{ id: '1', name: undefined, floor: 0 }]);
    assert.deepEqual(validate({ room_id: '7' }, snakeCaseObjectP({ roomId: stringP })), { roomId: '7' });

    const whole = { a: 'x', more: 'y' };
    // strictEqual asks for the same object, so "more" survives although the first validator does
    // not know it.
    assert.strictEqual(validate(whole, and2P(aP, recordP(stringP))), whole);
  });

  test('a field named __proto__ stays a field', function (assert) {
    // JSON.parse makes an own field of this name, whereas an object literal would set the
    // prototype. A copy made by plain assignment would do the same and leave no own field behind.
    const hostile: unknown = JSON.parse('{"__proto__":{"admin":true}}');
    const copy = validate(hostile, recordP(objectP({})));
    assert.notOk('admin' in copy);
    assert.true(Object.hasOwn(copy, '__proto__'));
  });
});
