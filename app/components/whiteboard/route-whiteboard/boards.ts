import type { Background, BoardItem } from '../../../lib/whiteboard/board.ts';
import { exportMultiplier, fitInto, previewSize, ratioOf, type Size } from '../../../lib/whiteboard/geometry.ts';
import History from '../../../lib/whiteboard/history.ts';
import { sizeOfPicture } from '../../../lib/whiteboard/pictures.ts';
import type Sheet from '../../../lib/whiteboard/sheet/index.ts';
import type BoardData from '../../../services/current-user/boards.ts';

/** The boards during one visit to the whiteboard: changes between them, and undoes and redoes the user's steps. */
export default class Boards {
  history = new History<readonly BoardItem[]>();

  /**
   * Is true while the sheet changes to other items. It may still hold a line of the last board then, which must not get
   * into this one.
   */
  #isChanging = false;

  constructor(
    readonly data: BoardData,
    private sheet: Sheet,
    /** Returns the size of the area that a board may fill. */
    private viewSize: () => Size,
  ) {}

  get canUndo() {
    return this.history.canUndo(this.data.index);
  }

  get canRedo() {
    return this.history.canRedo(this.data.index);
  }

  get isDrawnOn() {
    return this.sheet.items.length > 0;
  }

  get background(): Background {
    return this.data.backgrounds[this.data.index] ?? null;
  }

  get picture() {
    return this.background instanceof HTMLImageElement ? this.background : null;
  }

  record() {
    if (this.#isChanging) return;
    this.keep(this.sheet.items);
    this.history.record(this.data.index, this.items);
  }

  get items() {
    return this.data.boards[this.data.index]?.objects ?? [];
  }

  private keep(objects: readonly BoardItem[]) {
    this.data.setBoard(this.data.index, { objects });
  }

  /** Shows other items on the current board. */
  private async show(items: readonly BoardItem[]) {
    this.keep(items);
    this.#isChanging = true;
    try {
      await this.sheet.show(items);
    } finally {
      this.#isChanging = false;
    }
  }

  /**
   * Records the new colour of a selected drawing as a step that the user can undo. While the user is still mixing the
   * colour, each new colour replaces the one before, so that one undo takes back the whole choice.
   */
  recordColour(isMixing: boolean) {
    if (this.#isChanging) return;
    if (isMixing) this.history.dropLast(this.data.index);
    this.keep(this.sheet.items);
    this.history.record(this.data.index, this.items, true);
  }

  /** Resolves with false when there is nothing to undo. */
  undo = () => this.step('undo');
  redo = () => this.step('redo');

  private async step(direction: 'undo' | 'redo') {
    // End a text that the user is still writing, so that it counts as the last step.
    this.sheet.leaveText();
    const state = this.history[direction](this.data.index);
    if (!state) return false;
    await this.show(state);
    return true;
  }

  /** Ends a text that the user is still writing, so that it counts. */
  finish() {
    this.sheet.leaveText();
  }

  async load(index: number) {
    const { data } = this;
    data.index = index;
    await this.show(this.items);
    if (this.history.isEmpty(index)) this.record();
    this.fit();
  }

  leave() {
    // A line that the user is still drawing belongs to this board.
    this.sheet.lift();
    this.finish();
    this.updatePreview();
  }

  async goTo(index: number) {
    this.leave();
    await this.load(index);
  }

  /** Turns to the next or the previous board. After the last board comes the first. */
  async turn(by: 1 | -1) {
    const { boardsSize, index } = this.data;
    await this.goTo((index + by + boardsSize) % boardsSize);
  }

  async delete(index: number) {
    const { data, history } = this;
    if (data.boardsSize === 1) return;
    this.leave();
    data.deleteBoard(index);
    history.deleteBoard(index);
    const wasBefore = index < data.index || data.index === data.boardsSize;
    await this.load(wasBefore ? data.index - 1 : data.index);
  }

  /**
   * Deletes the drawing on the current board, but keeps its background. Afterwards, earlier steps can't be undone on
   * any board.
   */
  async clear() {
    this.forgetSteps();
    await this.show([]);
    this.record();
    this.fit();
  }

  async clearAll() {
    this.data.resetBackgrounds();
    await this.startAnew();
  }

  /**
   * Changes the background of the current board. If the old or the new background is a picture, this deletes the
   * drawing. A change from one kind of paper to another keeps the drawing.
   */
  async setBackground(background: Background) {
    const replacesDrawing = background instanceof HTMLImageElement || this.picture !== null;
    this.data.setBackground(this.data.index, background);
    if (replacesDrawing) await this.clear();
    else this.fit();
  }

  async setBackgroundOfAll(background: Background) {
    this.data.applyBackgroundToAllBoards(background);
    await this.startAnew();
  }

  private async startAnew() {
    this.forgetSteps();
    this.data.clearBoards();
    await this.load(0);
    this.data.setPreviewToAllBoards(this.preview, false);
  }

  private forgetSteps() {
    // End a text that the user is still writing, before all steps are forgotten. If the text ended later, it would be
    // recorded as a new step, together with everything that was on the board.
    this.sheet.leaveText();
    this.history.clear();
  }

  /** Gives the board the size that its background and the window allow. */
  fit() {
    const { background, picture, sheet } = this;
    const view = this.viewSize();
    if (view.width === 0 || view.height === 0) return;
    const grid = background && !(background instanceof HTMLImageElement) ? background : null;
    sheet.setBackdrop({ grid, picture });
    sheet.fit(fitInto(view, ratioOf(picture ? sizeOfPicture(picture) : view)));
    this.updatePreview();
  }

  get preview() {
    return this.sheet.paint(previewSize(this.sheet.size)).toDataURL('image/png');
  }

  updatePreview() {
    this.data.setPreview(this.data.index, this.preview);
  }

  /** Returns the board as a picture, to save, copy or send it. */
  getDataUrl(format: 'jpeg' | 'png') {
    const { picture, sheet } = this;
    const { height, width } = sheet.size;
    const multiplier = exportMultiplier({ height, width }, picture && sizeOfPicture(picture));
    return sheet.paint({ height: height * multiplier, width: width * multiplier }).toDataURL(`image/${format}`);
  }
}
