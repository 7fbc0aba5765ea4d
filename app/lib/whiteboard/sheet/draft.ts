import type { FabricObject } from 'fabric';
import type { Point } from '../geometry.ts';

/** What the user is drawing at this moment. It lies on a layer above the board until the pointer is lifted. */
export interface Draft {
  /** Goes on to where the pointer has been since the last call. */
  follow(points: readonly Point[]): void;
  finish(): FabricObject;
}
