/**
 * For this long after a button has appeared, moved or changed its meaning, a press may still be meant for what was there
 * before. Nobody can react faster to what has changed.
 */
export const SETTLES_IN_MS = 500;
const SAME_PLACE_PX = 30;
/** Some buttons begin to count the time of a press, or act as soon as the finger leaves them. */
export const PRESS = ['touchstart', 'touchend', 'mousedown', 'click'] as const;

let latest: PointerEvent | null = null;

/** Returns the press that has begun last. What opens now has probably been opened by it. */
export const latestPress = () => latest;

export function rememberPress(press: PointerEvent) {
  latest = press;
}

/** The browser's own count of clicks leaves out the taps of a finger. */
export const isDouble = (first: MouseEvent, second: MouseEvent) =>
  first.view === second.view &&
  second.timeStamp - first.timeStamp < SETTLES_IN_MS &&
  Math.hypot(second.clientX - first.clientX, second.clientY - first.clientY) < SAME_PLACE_PX;

/** The second half of a double click would undo the first one, or press what has moved there. */
export const isSecondClick = ({ detail }: MouseEvent) => detail > 1;

/** When the user has seen a change. `at` is infinite until then. */
export interface Moment {
  at: number;
}

/** Tells from when on the user sees what has just changed in the page. */
export function whenDrawn(view: Window = window): Moment {
  const moment = { at: Infinity };
  view.requestAnimationFrame(() => view.requestAnimationFrame((now) => (moment.at = now)));
  return moment;
}

/** Tells whether a press may still be meant for what was there before a change. `seen` is when the user has seen it. */
export const isTooEarly = (press: Event, seen: Moment) => press.timeStamp - seen.at < SETTLES_IN_MS;
