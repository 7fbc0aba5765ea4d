import { SETTLES_IN_MS } from './settling.ts';

const SAME_PLACE_PX = 30;

const isDouble = (first: PointerEvent, second: PointerEvent) =>
  second.timeStamp - first.timeStamp < SETTLES_IN_MS &&
  Math.hypot(second.clientX - first.clientX, second.clientY - first.clientY) < SAME_PLACE_PX;

/**
 * Call this when a dialog has closed after a press in it. If this was the first half of a double press, the second half
 * presses nothing on the screen beneath. The browser's own count of clicks leaves out the taps of a finger.
 */
export function dropSecondHalf(first: PointerEvent) {
  const watch = new AbortController();
  const options = { capture: true, signal: watch.signal };
  let latest = first;
  // The second half may have begun before the dialog closed. The click of a finger then goes to what lies beneath.
  let isSecondHalf = true;
  const begin = (event: PointerEvent) => {
    const isBeneath = !(event.target as Element).closest('[role="dialog"]');
    isSecondHalf = isBeneath && isDouble(latest, event);
    if (!isSecondHalf) watch.abort();
    latest = event;
  };
  const drop = (event: UIEvent) => {
    // Only the click of a key has no `detail`.
    if (!isSecondHalf || (event.type === 'click' && event.detail === 0)) return;
    event.stopPropagation();
    if (event.type !== 'click') return;
    event.preventDefault();
    isSecondHalf = false;
  };
  document.addEventListener('pointerdown', begin, options);
  // Some buttons begin to count the time of a press, or act as soon as the finger leaves them.
  for (const name of ['touchstart', 'touchend', 'mousedown', 'click'] as const) {
    document.addEventListener(name, drop, options);
  }
}
