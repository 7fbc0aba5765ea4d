import { tracked } from '@glimmer/tracking';
import type { Background, BoardState } from '../../lib/whiteboard/board.ts';

export const MAX_WHITEBOARD = 50;

const slots = <Value>(value: Value) => Array.from({ length: MAX_WHITEBOARD }, () => value);

function without<Value>(list: readonly Value[], slot: number, empty: Value) {
  return [...list.slice(0, slot), ...list.slice(slot + 1), empty];
}

const withSlot = <Value>(list: readonly Value[], slot: number, value: Value) =>
  list.map((old, index) => (index === slot ? value : old));

const BLANK: BoardState = {};

/**
 * The whiteboard's boards. Each step of the user changes them here, so they are whole whenever the whiteboard closes. The
 * user's own boards stay in memory until the user signs out.
 */
export default class BoardData {
  @tracked boards: readonly BoardState[] = slots(BLANK);
  @tracked backgrounds: readonly Background[] = slots<Background>(null);
  @tracked boardsPreviews: readonly string[] = slots('');
  @tracked boardsSize = 1;
  @tracked index = 0;

  get isDrawnOn() {
    return this.boards.some((_board, slot) => this.isBoardDrawnOn(slot));
  }

  isBoardDrawnOn(slot: number) {
    return (this.boards[slot]?.objects ?? []).length > 0;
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

  private isInUse(slot: number) {
    return Number.isInteger(slot) && slot >= 0 && slot < this.boardsSize;
  }
}
