/*
 * Holds the translation catalogues against the English one. Each is flattened to dotted keys and
 * gets its own test, which compares the keys with English and then looks for a fault in each text.
 * The ICU parser reads both texts, so a translation may move its words around but has to keep the
 * arguments, markup and choices.
 */
import { parse, TYPE, type MessageFormatElement } from '@formatjs/icu-messageformat-parser';
import { module, test } from 'qunit';

type Catalogue = Record<string, Record<string, string>>;

const files = import.meta.glob<Catalogue>('../../../translations/*.json', { eager: true, import: 'default' });

const textsOf = (catalogue: Catalogue) =>
  Object.entries(catalogue).flatMap(([namespace, texts]) =>
    Object.entries(texts).map(([name, text]): [key: string, text: string] => [`${namespace}.${name}`, text]),
  );

/** The arguments of a text, the branches of its choices, and its markup. */
function shapeOf(text: string) {
  const names = new Set<string>();
  const branches = new Map<string, string>();
  const visit = (elements: MessageFormatElement[]) => {
    for (const element of elements) {
      if (element.type === TYPE.argument) names.add(element.value);
      if (element.type !== TYPE.select && element.type !== TYPE.plural) continue;
      names.add(element.value);
      branches.set(element.value, Object.keys(element.options).join(' '));
      // A branch is a message of its own and may hold further arguments or choices, so its
      // elements are visited too.
      for (const { value } of Object.values(element.options)) visit(value);
    }
  };
  // With ignoreTag the parser leaves markup as plain text, which is why the tags are matched in
  // the raw text.
  visit(parse(text, { ignoreTag: true }));
  return { names: [...names].sort(), branches, tags: text.match(/<[^>]+>/g) };
}

function faultOf(text: string, english: string) {
  if (!text.trim()) return 'is empty';
  // In ICU syntax a straight apostrophe before a brace starts quoted text: "l'{name}" would print
  // the braces instead of the argument.
  if (/'[{}<>]/.test(text)) return 'has an apostrophe that quotes what follows: write ’';
  try {
    const [own, model] = [shapeOf(text), shapeOf(english)];
    if (own.names.join() !== model.names.join()) return 'takes other arguments';
    if (own.tags?.join() !== model.tags?.join()) return 'has other markup';
    // Only check the branches that English has: a translation may use words of its own for a value that English shows
    // as it is.
    const differs = [...model.branches].some(([name, branches]) => own.branches.get(name) !== branches);
    return differs ? 'has other branches' : null;
  } catch (error) {
    return `can’t be read: ${String(error)}`;
  }
}

module('Texts', function () {
  const english = textsOf(files['../../../translations/en-us.json']!);

  for (const [path, catalogue] of Object.entries(files)) {
    test(path.replace(/^.*\//, ''), function (assert) {
      const texts = textsOf(catalogue);
      assert.deepEqual(
        texts.map(([key]) => key),
        english.map(([key]) => key),
      );
      const models = new Map(english);
      // A key that English lacks is held against itself, as the comparison of the keys has already
      // reported it.
      const faults = texts.map(([key, text]) => [key, faultOf(text, models.get(key) ?? text)]);
      assert.deepEqual(
        faults.filter(([, fault]) => fault),
        [],
      );
    });
  }
});
