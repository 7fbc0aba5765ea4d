import { modifier } from 'ember-modifier';
import { focusNear, isFocusFree } from '../util/focus.ts';

/** In ms. So long a pressed button may still be busy before it is covered or disabled, and loses the focus. */
const LATEST = 1000;

function goOn(to: Element | null, end = performance.now() + LATEST) {
  requestAnimationFrame(() => {
    if (isFocusFree()) {
      if (to) focusNear(to);
    } else if (performance.now() < end) {
      goOn(to, end);
    }
  });
}

/** For what comes by a press and takes the pressed button away: the keyboard goes on in it, and back when it has gone. */
export default modifier((element: HTMLElement) => {
  const before = document.activeElement;
  element.tabIndex = -1;
  goOn(element);
  return () => goOn(before === document.body ? document.querySelector('main') : before);
});
