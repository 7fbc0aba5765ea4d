import { tracked } from '@glimmer/tracking';
import type { Background, BoardItem, BoardState } from '../../lib/whiteboard/board.ts';

export const MAX_WHITEBOARD = 50;

const slots = <Value>(value: Value) => Array.from({ length: MAX_WHITEBOARD }, () => value);

function without<Value>(list: readonly Value[], slot: number, empty: Value) {
  return [...list.slice(0, slot), ...list.slice(slot + 1), empty];
}

const withSlot = <Value>(list: readonly Value[], slot: number, value: Value) =>
  list.map((old, index) => (index === slot ? value : old));

const BLANK: BoardState = {};

/** Keeps the whiteboard's boards in memory, so that the user finds them again after a visit to another screen. */
export default class BoardData {
  @tracked boards: readonly BoardState[] = slots(BLANK);
  @tracked backgrounds: readonly Background[] = slots<Background>(null);
  @tracked boardsPreviews: readonly string[] = slots('');
  @tracked boardsSize = 1;
  @tracked index = 0;

  /** The open board. Until the user leaves it, `boards` may lack its latest drawings. */
  open: { readonly items: readonly BoardItem[] } | null = null;
  #saved = new WeakSet<BoardItem>();

  private get drawings() {
    return this.boards.map(({ objects = [] }, slot) => (this.open && slot === this.index ? this.open.items : objects));
  }

  get isDrawnOn() {
    return this.drawings.some((items) => items.length > 0);
  }

  /** Tells whether the user has drawn something that isn't in any saved picture. */
  get hasUnsaved() {
    return this.drawings.some((items) => items.some((item) => !this.#saved.has(item)));
  }

  markSaved(items: readonly BoardItem[] = []) {
    for (const item of items) this.#saved.add(item);
  }

  addBoard() {
    if (this.boardsSize < MAX_WHITEBOARD) this.boardsSize += 1;
  }

  deleteBoard(slot: number) {
    if (!this.isInUse(slot)) return;
    this.boards = without(this.boards, slot, BLANK);
    this.boardsPreviews = without(this.boardsPreviews, slot, '');
    this.backgrounds = without(this.backgrounds, slot, null);
    this.boardsSize -= 1;
  }

  setBoard(slot: number, board: BoardState) {
    this.boards = withSlot(this.boards, slot, board);
  }

  setBackground(slot: number, background: Background) {
    this.backgrounds = withSlot(this.backgrounds, slot, background);
  }

  setPreview(slot: number, preview: string) {
    this.boardsPreviews = withSlot(this.boardsPreviews, slot, preview);
  }

  clearBoard(slot: number) {
    if (this.isInUse(slot)) this.setBoard(slot, BLANK);
  }

  clearBoards() {
    this.boards = slots(BLANK);
  }

  applyBackgroundToAllBoards(background: Background) {
    this.backgrounds = this.backgrounds.map((_, slot) => (this.isInUse(slot) ? background : null));
  }

  setPreviewToAllBoards(preview: string, all: boolean) {
    this.boardsPreviews = this.boardsPreviews.map((old, slot) => (all || this.isInUse(slot) ? preview : old));
  }

  resetBackgrounds() {
    this.backgrounds = slots<Background>(null);
  }

  resetPreviews() {
    this.boardsPreviews = slots('');
  }

  resetBoardsSize() {
    this.boardsSize = 1;
  }

  resetBoardData() {
    this.index = 0;
    this.resetBoardsSize();
    this.clearBoards();
    this.resetBackgrounds();
    this.resetPreviews();
  }

  private isInUse(slot: number) {
    return Number.isInteger(slot) && slot >= 0 && slot < this.boardsSize;
  }
}
