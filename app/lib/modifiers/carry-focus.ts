import { modifier } from 'ember-modifier';
import { isFocusFree, lastFocused, returnFocus } from '../util/focus.ts';

/**
 * After an element has appeared or was removed, the client waits at most this long until no control has the keyboard
 * focus. If a control still has it then, the client doesn't move the focus.
 */
const LATEST_MS = 1000;

function whenFree(goOn: () => void, end = performance.now() + LATEST_MS) {
  requestAnimationFrame(() => {
    if (isFocusFree()) goOn();
    else if (performance.now() < end) whenFree(goOn, end);
  });
}

/**
 * When this element appears, it gets the keyboard focus. When it is removed, the control that had the focus before gets
 * it back.
 */
export default modifier((element: HTMLElement) => {
  const opener = lastFocused();
  element.tabIndex = -1;
  whenFree(() => element.focus({ preventScroll: true }));
  return () => whenFree(() => returnFocus(opener));
});
