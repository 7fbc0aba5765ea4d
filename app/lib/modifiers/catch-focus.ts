import { modifier } from 'ember-modifier';
import { canHaveFocus, focusNear, isFocusFree, lastFocused, rememberFocus } from '../util/focus.ts';

/** In ms. Most buttons that are disabled by their own press wait no longer, and get the focus back. */
const WAITS = 1000;

/**
 * Browsers take the focus from a disabled control once they have drawn it. We don't wait for a second frame: an idle page
 * draws at once, but a key press that comes between two frames has to wait for the next one.
 */
const onceDrawn = (run: () => void) => requestAnimationFrame(() => setTimeout(() => setTimeout(run)));

/**
 * The keyboard never falls to nothing. What has the focus may be removed, covered or disabled; then the focus goes to
 * the nearest place that is left, unless something else on the page takes it.
 */
export default modifier((page: HTMLElement) => {
  let frame = 0;
  let wait = 0;

  const check = () => {
    frame = 0;
    if (!page.isConnected) return;
    const last = lastFocused();
    // Somebody may also have left the control by themselves.
    if (!last || !isFocusFree() || canHaveFocus(last)) return;
    if (last.isConnected && last.matches(':disabled')) wait ||= window.setTimeout(goOn, WAITS);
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
  // A press beside all controls leaves them.
  page.addEventListener('click', rememberFocus, { capture: true });
  return () => {
    observer.disconnect();
    cancelAnimationFrame(frame);
    window.clearTimeout(wait);
    page.removeEventListener('focusin', rememberFocus);
    page.removeEventListener('click', rememberFocus, { capture: true });
  };
});
