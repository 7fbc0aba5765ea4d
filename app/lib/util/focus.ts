/** What is around each element that has had the focus, from the inside out: it may be gone when we need it. */
const surroundings = new WeakMap<Element, Element[]>();

/** By each dialog and each screen that has taken the focus: what had it before. */
const openers = new WeakMap<Element, Element>();

/** Holds the focus in place of something that has gone. Whatever wants the focus may have it from here. */
let standIn: Element | null = null;

let last: Element | null = null;

/** In ms. So long the screen that comes back may still be covered. */
const STAYS_COVERED = 1000;

/** What has the focus, or had it until it was removed, covered or disabled. */
export const lastFocused = () => (document.activeElement === document.body ? last : document.activeElement);

export function rememberFocus() {
  last = document.activeElement === document.body ? null : document.activeElement;
  if (!last) return;
  const around: Element[] = [];
  for (let parent = last.parentElement; parent; parent = parent.parentElement) around.push(parent);
  surroundings.set(last, around);
}

export function rememberOpener(place: Element, opener: Element | null) {
  if (opener) openers.set(place, opener);
}

/** Nobody would notice if the focus moved. */
export function isFocusFree() {
  const { activeElement } = document;
  return !activeElement || activeElement === document.body || activeElement === standIn;
}

export const canHaveFocus = (element: Element) =>
  element.isConnected &&
  !element.matches(':disabled') &&
  !element.closest('[inert]') &&
  element.getClientRects().length > 0;

function standAt(place: HTMLElement) {
  if (!place.childElementCount || !canHaveFocus(place)) return false;
  if (!place.hasAttribute('tabindex')) {
    place.tabIndex = -1;
    place.addEventListener('blur', giveUpPlace);
  }
  standIn = place;
  place.focus({ preventScroll: true });
  return document.activeElement === place;
}

/** A place takes the focus only once: otherwise each click beside a control would bring it here. */
function giveUpPlace({ currentTarget }: FocusEvent) {
  const place = currentTarget as HTMLElement;
  // The user has gone to another window, and will come back.
  if (document.activeElement === place) return;
  place.removeAttribute('tabindex');
  place.removeEventListener('blur', giveUpPlace);
}

/** The dialog that was opened last. It answers the keyboard, and no other place gets the focus. */
export const newestDialog = () =>
  [...document.querySelectorAll<HTMLElement>('[role="dialog"], [role="alertdialog"]')].at(-1);

/**
 * Focuses the element, or else what stands nearest to the place where it was. That is never a button: the next press
 * of a key may still be meant for what has gone.
 */
export function focusNear(element: Element) {
  const dialog = newestDialog();
  const isInReach = (place: Element) => !dialog || dialog.contains(place);
  if (element instanceof HTMLElement && element !== document.body && isInReach(element) && canHaveFocus(element)) {
    element.focus({ preventScroll: true });
    if (document.activeElement === element) return;
  }
  const around = [element, ...(surroundings.get(element) ?? [])].filter(isInReach);
  // When a whole screen has gone, the next one begins at its main part.
  const places = around.map((place) => place.querySelector('main') ?? place);
  for (const place of [...places, dialog, document.querySelector('main')]) {
    if (place instanceof HTMLElement && standAt(place)) return;
  }
}

/** What opened a dialog may have been in another one that has gone, too. Then we go back to what opened that one. */
function findOpener(opener: Element): Element {
  const gone = opener.isConnected ? [] : (surroundings.get(opener) ?? []).filter((place) => !place.isConnected);
  const before = gone.map((place) => openers.get(place)).find(Boolean);
  return before ? findOpener(before) : opener;
}

/** When a dialog or a screen has gone: the focus goes back to what opened it. */
export function returnFocus(opener: Element | null) {
  const target = opener ? findOpener(opener) : document.body;
  const end = performance.now() + STAYS_COVERED;
  const waitUntilUncovered = () => {
    if (!isFocusFree()) return;
    if (canHaveFocus(target)) focusNear(target);
    else if (performance.now() < end) requestAnimationFrame(waitUntilUncovered);
  };
  focusNear(target);
  if (target !== document.body) requestAnimationFrame(waitUntilUncovered);
}
