import type { GridType } from './grids.ts';

/** One thing on a board, as the drawing kit writes it down. Never changed once written: histories share it. */
export type BoardItem = Readonly<Record<string, unknown>>;

/** What is drawn on a board, from the bottom to the top. Without a list the board has never been drawn on. */
export interface BoardState {
  readonly objects?: readonly BoardItem[];
}

/** White, a paper, or a picture that gives the board its shape. */
export type Background = GridType | HTMLImageElement | null;
