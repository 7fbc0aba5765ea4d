import { tracked } from '@glimmer/tracking';

const LIMIT = 20;

type Stacks<State> = ReadonlyMap<number, readonly State[]>;

const pushed = <State>(list: readonly State[] | undefined, state: State) => [...(list ?? []), state].slice(-LIMIT);

/**
 * The last states of each board, and the states that the user has undone. The last state in `undoStack` is the board's
 * current one.
 */
export default class History<State> {
  @tracked undoStack: Stacks<State> = new Map();
  @tracked redoStack: Stacks<State> = new Map();

  isEmpty(board: number) {
    return !this.undoStack.get(board)?.length;
  }

  canUndo(board: number) {
    return (this.undoStack.get(board)?.length ?? 0) >= 2;
  }

  canRedo(board: number) {
    return Boolean(this.redoStack.get(board)?.length);
  }

  /** Adds a step. This deletes the undone steps, unless the caller wants to keep them. */
  record(board: number, state: State, keepsRedo = false) {
    this.undoStack = new Map(this.undoStack).set(board, pushed(this.undoStack.get(board), state));
    if (!keepsRedo) this.redoStack = new Map(this.redoStack).set(board, []);
  }

  /** Removes the last state, so that the next recorded state replaces it. */
  dropLast(board: number) {
    this.undoStack = new Map(this.undoStack).set(board, this.undoStack.get(board)?.slice(0, -1) ?? []);
  }

  /** Undoes the last step, and returns the state before it. */
  undo(board: number): State | undefined {
    const done = this.undoStack.get(board) ?? [];
    const [previous, current] = done.slice(-2);
    if (!previous || !current) return undefined;
    this.undoStack = new Map(this.undoStack).set(board, done.slice(0, -1));
    this.redoStack = new Map(this.redoStack).set(board, pushed(this.redoStack.get(board), current));
    return previous;
  }

  redo(board: number): State | undefined {
    const undone = this.redoStack.get(board) ?? [];
    const next = undone.at(-1);
    if (!next) return undefined;
    this.redoStack = new Map(this.redoStack).set(board, undone.slice(0, -1));
    this.undoStack = new Map(this.undoStack).set(board, pushed(this.undoStack.get(board), next));
    return next;
  }

  clear() {
    this.undoStack = new Map();
    this.redoStack = new Map();
  }

  /** Removes the history of a deleted board. The boards behind it move up, and their histories with them. */
  deleteBoard(deleted: number) {
    const moved = (stacks: Stacks<State>) =>
      new Map(
        [...stacks].flatMap(([board, states]) =>
          board === deleted ? [] : [[board > deleted ? board - 1 : board, states] as const],
        ),
      );
    this.undoStack = moved(this.undoStack);
    this.redoStack = moved(this.redoStack);
  }
}
