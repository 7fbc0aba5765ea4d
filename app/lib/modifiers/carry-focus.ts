import { modifier } from 'ember-modifier';
import { focusNear, isFocusFree, lastFocused, rememberOpener, returnFocus } from '../util/focus.ts';

/**
 * The focus moves as soon as the pressed button has lost it, for example because the button is covered or disabled. If
 * the button still has the focus after this time, the focus stays there.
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
