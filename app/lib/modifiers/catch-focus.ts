import { modifier } from 'ember-modifier';
import { canHaveFocus, focusNear, isFocusFree, lastFocused, rememberFocus } from '../util/focus.ts';

/** In ms. Most buttons that are disabled by their own press wait no longer, and get the focus back. */
const WAITS = 1000;

/**
 * The keyboard never falls to nothing. What has the focus may be removed, covered or disabled; then the focus goes to
 * the nearest place that is left, unless something else on the page takes it.
 */
export default modifier((page: HTMLElement) => {
  let frame = 0;
  let wait = 0;

  const check = () => {
    frame = 0;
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
    // Browsers take the focus from a disabled control only when they draw.
    if (lastFocused()) frame ||= requestAnimationFrame(() => (frame = requestAnimationFrame(check)));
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
