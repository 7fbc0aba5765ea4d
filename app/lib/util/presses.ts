/**
 * For this long after a button has appeared, moved or changed its meaning, a press may still be meant for what was there
 * before. Nobody can react faster to what has changed.
 */
export const SETTLES_IN_MS = 500;
const SAME_PLACE_PX = 30;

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

/** Tells from when on the user sees what has just changed in the page. `at` is infinite until then. */
export function whenDrawn(view: Window = window) {
  const moment = { at: Infinity };
  view.requestAnimationFrame(() => view.requestAnimationFrame((now) => (moment.at = now)));
  return moment;
}
