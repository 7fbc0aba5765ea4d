/*
 * Checks the whiteboard's boards and their undo history, both of which are addressed by slot
 * number. Deleting a board moves the later ones down by one, so drawings, previews, backgrounds
 * and recorded steps have to move together. The tests give each board or step its own name or
 * number and read afterwards where it has ended up.
 */
import { module, test } from 'qunit';
import History from 'duru/lib/whiteboard/history.ts';
import BoardData, { MAX_WHITEBOARD } from 'duru/services/current-user/boards.ts';

/** Creates one board for each name. Its only object has this name, so that tests can tell the boards apart. */
function boardsOf(...names: string[]) {
  const data = new BoardData();
  names.forEach((name, slot) => {
    // New data already has its first board, so one is added from the second name on.
    if (slot > 0) data.addBoard();
    data.setBoard(slot, { objects: [{ name }] });
    data.setBackground(slot, 'music');
    data.setPreview(slot, name);
  });
  return data;
}

/**
 * The array is longer than the number of boards in use, so it is cut at boardsSize.
 */
const namesOf = ({ boards, boardsSize }: BoardData) =>
  boards.slice(0, boardsSize).map(({ objects }) => objects?.[0]?.name);

module('whiteboard: boards', () => {
  test('a deleted board takes its picture along, and the others move up', (assert) => {
    const data = boardsOf('a', 'b', 'c');
    data.deleteBoard(0);
    assert.deepEqual(namesOf(data), ['b', 'c']);
    assert.deepEqual(data.boardsPreviews.slice(0, 3), ['b', 'c', '']);
    assert.deepEqual(data.backgrounds.slice(0, 3), ['music', 'music', null]);
    // Two boards are left, in slots 0 and 1, so slot 2 is out of range and nothing happens.
    data.deleteBoard(2);
    assert.strictEqual(data.boardsSize, 2, 'a board that does not exist');
  });

  test('there are fifty boards at most, and the last keeps its drawing when another goes', (assert) => {
    const data = boardsOf(...Array.from({ length: MAX_WHITEBOARD }, (_, index) => String(index)));
    data.addBoard();
    assert.strictEqual(data.boardsSize, MAX_WHITEBOARD);
    data.deleteBoard(10);
    // The former last board is now in slot 48. The array keeps its fifty entries, with an empty
    // board filling the end.
    assert.strictEqual(namesOf(data).at(-1), '49');
    assert.deepEqual(data.boards.at(-1), {});
    assert.strictEqual(data.boards.length, MAX_WHITEBOARD);
  });

  test('a background for all reaches the boards in use', (assert) => {
    const data = boardsOf('a', 'b');
    data.applyBackgroundToAllBoards('linesBig');
    assert.deepEqual(data.backgrounds.slice(0, 3), ['linesBig', 'linesBig', null]);
  });

  test('nineteen steps lead back, and a new one leaves the others behind', (assert) => {
    const history = new History<number>();
    for (let step = 1; step <= 25; step += 1) history.record(0, step);
    let last: number | undefined;
    let steps = 0;
    for (; history.canUndo(0); steps += 1) last = history.undo(0);
    // Of the 25 steps the latest twenty remain, 6 to 25. The oldest has nothing before it to
    // return to, which leaves nineteen undos.
    assert.deepEqual([steps, last], [19, 6]);
    assert.strictEqual(history.undo(0), undefined);
    assert.strictEqual(history.redo(0), 7);
    // The third argument keeps the steps that can be redone; the record without it below drops
    // them.
    history.record(0, 70, true);
    assert.true(history.canRedo(0), 'another colour keeps what was taken back');
    history.record(0, 71);
    assert.false(history.canRedo(0));
  });

  test('each board keeps its own steps, also under a new number', (assert) => {
    const history = new History<string>();
    for (const board of [0, 1, 2]) for (const step of ['first', 'second']) history.record(board, `${step} of ${board}`);
    history.deleteBoard(1);
    // Board 2 has become board 1 and brought its two steps along, so undoing leads to its own
    // first one.
    assert.strictEqual(history.undo(1), 'first of 2');
    assert.true(history.canUndo(0));
    assert.true(history.isEmpty(2));
  });
});
