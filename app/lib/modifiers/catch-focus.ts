import { modifier } from 'ember-modifier';
import { canHaveFocus, focusNear, isFocusFree, lastFocused, rememberFocus } from '../util/focus.ts';

/**
 * A button that its own press has disabled is usually enabled again within this time, and gets the focus back. Only
 * after this time, the focus goes elsewhere.
 */
const WAITS_MS = 1000;

/**
 * Runs a function after the next frame, because browsers take the focus from a disabled control only when they have
 * drawn it. Waiting for a second frame would hold up the user's next key press.
 */
const onceDrawn = (run: () => void) => requestAnimationFrame(() => setTimeout(() => setTimeout(run)));

/**
 * Keeps the keyboard focus on the page. When the focused element is removed, covered or disabled, the focus goes to the
 * nearest place that is left, unless another element takes it.
 */
export default modifier((page: HTMLElement) => {
  let frame = 0;
  let wait = 0;

  const check = () => {
    frame = 0;
    if (!page.isConnected) return;
    const last = lastFocused();
    // If the last focused control can still have the focus, the user has left it by themselves. Then do nothing.
    if (!last || !isFocusFree() || canHaveFocus(last)) return;
    if (last.isConnected && last.matches(':disabled')) wait ||= window.setTimeout(goOn, WAITS_MS);
    else goOn();
  };
  const goOn = () => {
    window.clearTimeout(wait);
    wait = 0;
    const last = lastFocused();
    if (last && isFocusFree() && !canHaveFocus(last)) focusNear(last);
  };
  const observer = new MutationObserver(() => {
    if (lastFocused()) frame ||= onceDrawn(check);
  });

  observer.observe(page, { attributeFilter: ['disabled', 'inert'], childList: true, subtree: true });
  page.addEventListener('focusin', rememberFocus);
  // Forget the last focused control when the user clicks beside all controls: the user wants to take the focus from it.
  page.addEventListener('click', rememberFocus, { capture: true });
  return () => {
    observer.disconnect();
    cancelAnimationFrame(frame);
    window.clearTimeout(wait);
    page.removeEventListener('focusin', rememberFocus);
    page.removeEventListener('click', rememberFocus, { capture: true });
  };
});
