import { modifier } from 'ember-modifier';
import { focusNear, isFocusFree, lastFocused, rememberOpener, returnFocus } from '../util/focus.ts';

/** In ms. So long a pressed button may still be busy before it is covered or disabled, and loses the focus. */
const LATEST = 1000;

function whenFree(goOn: () => void, end = performance.now() + LATEST) {
  requestAnimationFrame(() => {
    if (isFocusFree()) goOn();
    else if (performance.now() < end) whenFree(goOn, end);
  });
}

/** For what comes by a press and takes the pressed button away: the keyboard goes on in it, and back when it has gone. */
export default modifier((element: HTMLElement) => {
  const opener = lastFocused();
  rememberOpener(element, opener);
  element.tabIndex = -1;
  whenFree(() => focusNear(element));
  return () => whenFree(() => returnFocus(opener));
});
