import type { GridType } from './grids.ts';

/**
 * A thing on a board, such as a line or a text, in the form in which the drawing library saves it. It never changes,
 * because several steps of the undo history share it.
 */
export type BoardItem = Readonly<Record<string, unknown>>;

/** The things on a board, from the bottom to the top. */
export interface BoardState {
  readonly objects?: readonly BoardItem[];
}

/** The board's background: a kind of paper, a picture that gives the board its shape, or null for white. */
export type Background = GridType | HTMLImageElement | null;
