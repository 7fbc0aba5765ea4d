import type { FabricObject } from 'fabric';
import type { Point } from '../geometry.ts';

/** The line or shape that the user is drawing. It stays on a layer above the board until the press ends. */
export interface Draft {
  /** Goes on drawing, with the positions that the pointer has passed since the last call. */
  follow(points: readonly Point[]): void;
  finish(): FabricObject;
}
