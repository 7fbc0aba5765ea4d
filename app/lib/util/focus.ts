let last: Element | null = null;

/**
 * The screen behind a closed dialog can stay covered for a moment. The client tries to give the focus back for at most
 * this long.
 */
const STAYS_COVERED_MS = 1000;

/** Call this whenever the focus may have moved. */
export const rememberFocus = () => (last = document.activeElement === document.body ? null : document.activeElement);

/** Returns the element that has the focus, or that had it until the element was removed, covered or disabled. */
export const lastFocused = () => (document.activeElement === document.body ? last : document.activeElement);

/** Tells whether no control of a window has the focus. Then the focus can move without disturbing the user. */
export const isFocusFree = ({ activeElement, body } = document) => !activeElement || activeElement === body;

/** Returns the dialog that was opened last. While it is open, only elements in it may get the focus. */
export const newestDialog = () =>
  [...document.querySelectorAll<HTMLElement>('[role="dialog"], [role="alertdialog"]')].at(-1);

/**
 * Moves the focus back to the element that had it before a dialog or a screen, if that element is still there. Call this
 * when the dialog or the screen is gone.
 */
export function returnFocus(opener: Element | null, end = performance.now() + STAYS_COVERED_MS) {
  if (!(opener instanceof HTMLElement) || !opener.isConnected) return;
  opener.focus({ preventScroll: true });
  if (document.activeElement === opener || performance.now() > end) return;
  requestAnimationFrame(() => isFocusFree() && returnFocus(opener, end));
}
