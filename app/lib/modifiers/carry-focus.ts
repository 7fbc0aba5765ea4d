import { modifier } from 'ember-modifier';
import { focusNear, isFocusFree, lastFocused, rememberOpener, returnFocus } from '../util/focus.ts';

/**
 * How long this waits until the pressed button has lost the keyboard focus. The button may stay busy for a moment
 * before it is covered or disabled.
 */
const LATEST_MS = 1000;

function whenFree(goOn: () => void, end = performance.now() + LATEST_MS) {
  requestAnimationFrame(() => {
    if (isFocusFree()) goOn();
    else if (performance.now() < end) whenFree(goOn, end);
  });
}

/** Moves the keyboard focus into this element when it opens, and back to the button that opened it when it closes. */
export default modifier((element: HTMLElement) => {
  const opener = lastFocused();
  rememberOpener(element, opener);
  element.tabIndex = -1;
  whenFree(() => focusNear(element));
  return () => whenFree(() => returnFocus(opener));
});
