import type { ToolbarPosition } from '../../lib/enums/index.ts';
import { unreachable } from '../../lib/util/unreachable.ts';

const SHARES = new Map([
  ['left', 0],
  ['top', 0],
  ['center', 0.5],
  ['right', 1],
  ['bottom', 1],
]);

/** Returns the coordinates of a window that lies at `position` on a monitor, such as "top_right". */
export function toolbarCoords(
  position: ToolbarPosition,
  width: number,
  height: number,
  displayWidth: number,
  displayHeight: number,
  displayLeft = 0,
  displayTop = 0,
) {
  const [row, column] = position.split('_').map((side) => SHARES.get(side));
  if (row === undefined || column === undefined) return unreachable(position as never);
  return {
    x: Math.floor((displayWidth - width) * column + displayLeft),
    y: Math.floor((displayHeight - height) * row + displayTop),
  };
}
