import { module, test } from 'qunit';
import Place, { readNotebooks } from 'duru/components/whiteboard/microsoft-onenote-uploader/place.ts';
import { validate } from 'duru/lib/validation/index.ts';
import { content } from 'duru/services/cloud/operations/content.ts';

const chemistry = {
  name: 'Chemistry',
  sections: { atoms: { name: 'Atoms', pages: { metals: { name: 'Metals' } } }, acids: { name: 'Acids', pages: null } },
};
const staff = {
  name: 'Staff',
  sections: { minutes: { name: 'Minutes', pages: { may: { name: 'May' }, untitled: { name: null } } } },
};

function placeIn(notebooks: object) {
  const place = new Place();
  const { reply } = content.getMicrosoftOneNoteNotebooks();
  place.notebooks = readNotebooks(validate({ notebooks }, reply).notebooks);
  return place;
}

const namesOf = (entries: readonly { name: string }[]) => entries.map(({ name }) => name);

module('The place of a picture in a notebook', function () {
  const none = { page_name: '', section_name: '' };
  const cases: [what: string, choose: (place: Place) => unknown, target: object | undefined][] = [
    [
      'a page that is there',
      (place) => place.setPageId('metals'),
      { notebook_id: 'chemistry', section_id: 'atoms', page_id: 'metals', ...none },
    ],
    ['a new page without a name', (place) => place.setPageId(''), undefined],
    [
      'a new page, kept for another section',
      (place) => {
        place.setPageId('');
        place.pageName = ' ';
        place.setSectionId('acids');
      },
      { notebook_id: 'chemistry', section_id: 'acids', page_id: '', page_name: ' ', section_name: '' },
    ],
    [
      'a page of another section',
      (place) => {
        place.setPageId('metals');
        place.setSectionId('acids');
      },
      undefined,
    ],
    [
      'a new section, which has no page yet',
      (place) => {
        place.setPageId('metals');
        place.setSectionId('');
        place.sectionName = 'Salts';
      },
      undefined,
    ],
    [
      'a new section, kept for another notebook',
      (place) => {
        place.setSectionId('');
        place.sectionName = 'Salts';
        place.pageName = 'Sea';
        place.setNotebookId('staff');
      },
      { notebook_id: 'staff', section_id: '', page_id: '', page_name: 'Sea', section_name: 'Salts' },
    ],
    [
      'names that belong to a choice taken back',
      (place) => {
        place.setSectionId('');
        place.sectionName = 'Salts';
        place.pageName = 'Sea';
        place.setSectionId('atoms');
        place.setPageId('metals');
      },
      { notebook_id: 'chemistry', section_id: 'atoms', page_id: 'metals', ...none },
    ],
  ];
  for (const [what, choose, target] of cases) {
    test(what, (assert) => {
      const place = placeIn({ chemistry, staff });
      place.setNotebookId('chemistry');
      place.setSectionId('atoms');
      choose(place);
      assert.deepEqual(place.target, target);
    });
  }

  test('a single notebook is chosen already; its lists begin with something new', (assert) => {
    const place = placeIn({ chemistry });
    assert.deepEqual(namesOf(place.sections), ['(+) Create New Section', 'Atoms', 'Acids']);
    place.setSectionId('atoms');
    assert.deepEqual(namesOf(place.pages), ['(+) Create New Page', 'Metals']);
    place.setPageId('metals');
    assert.strictEqual(place.target?.notebook_id, 'chemistry');
  });
});
