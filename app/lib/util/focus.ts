/**
 * The ancestors of each element that has had the focus, the nearest first. A row of a list is followed by the rows beside
 * it. They are stored, because an element that was removed from the page no longer knows them.
 */
const surroundings = new WeakMap<Element, Element[]>();

/** For each dialog and each screen that has taken the focus: the element that had the focus before. */
const openers = new WeakMap<Element, Element>();

/**
 * The element that the client has focused in place of a control. The user hasn't chosen this element, so other elements
 * may take the focus from it.
 */
let standIn: Element | null = null;

let last: Element | null = null;

/**
 * The screen behind a closed dialog can stay covered for a moment. The client tries to give the focus back for at most
 * this long.
 */
const STAYS_COVERED_MS = 1000;

/** Returns the element that has the focus, or that had it until the element was removed, covered or disabled. */
export const lastFocused = () => (document.activeElement === document.body ? last : document.activeElement);

/**
 * Returns the rows below and above a row of a list. When the row is removed, Tab goes on from there, and not from the
 * beginning of the list. An item that the user can move takes Enter for itself, so this returns what is in it.
 */
function rowsBeside(row: Element) {
  if (row.localName !== 'li') return [];
  return [row.nextElementSibling, row.previousElementSibling].flatMap(
    (other) => (other?.matches('[data-sortable-item]') ? other.firstElementChild : other) ?? [],
  );
}

export function rememberFocus() {
  last = document.activeElement === document.body ? null : document.activeElement;
  if (!last) return;
  const around: Element[] = [];
  for (let parent = last.parentElement; parent; parent = parent.parentElement)
    around.push(parent, ...rowsBeside(parent));
  surroundings.set(last, around);
}

export function rememberOpener(place: Element, opener: Element | null) {
  if (opener) openers.set(place, opener);
}

/** Tells whether no control of a window has the focus. Then the focus can move without disturbing the user. */
export const isFocusFree = ({ activeElement, body } = document) =>
  !activeElement || activeElement === body || activeElement === standIn;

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

/**
 * Handles `blur` of an element that `standAt` has made focusable. Makes it unfocusable again, because otherwise each
 * click beside a control would focus it.
 */
function giveUpPlace({ currentTarget }: FocusEvent) {
  const place = currentTarget as HTMLElement;
  // The browser also sends `blur` when the user goes to another window. The element keeps the focus in this case.
  if (document.activeElement === place) return;
  place.removeAttribute('tabindex');
  place.removeEventListener('blur', giveUpPlace);
}

/** Returns the dialog that was opened last. While it is open, only elements in it may get the focus. */
export const newestDialog = () =>
  [...document.querySelectorAll<HTMLElement>('[role="dialog"], [role="alertdialog"]')].at(-1);

/**
 * Focuses the element. If that is impossible, focuses the nearest possible element around it, not another control: the
 * user's next key press may still be meant for the element that is gone.
 */
export function focusNear(element: Element) {
  const dialog = newestDialog();
  const isInReach = (place: Element) => !dialog || dialog.contains(place);
  if (element instanceof HTMLElement && element !== document.body && isInReach(element) && canHaveFocus(element)) {
    element.focus({ preventScroll: true });
    if (document.activeElement === element) return;
  }
  const around = [element, ...(surroundings.get(element) ?? [])].filter(isInReach);
  // When a whole screen is gone, the focus goes to the main part of the next screen.
  const places = around.map((place) => place.querySelector('main') ?? place);
  for (const place of [...places, dialog, document.querySelector('main')]) {
    if (place instanceof HTMLElement && standAt(place)) return;
  }
}

/**
 * The button that opened a dialog may have been in another dialog, which is gone, too. Then this returns the element
 * that opened that other dialog.
 */
function findOpener(opener: Element): Element {
  const gone = opener.isConnected ? [] : (surroundings.get(opener) ?? []).filter((place) => !place.isConnected);
  const before = gone.map((place) => openers.get(place)).find(Boolean);
  return before ? findOpener(before) : opener;
}

/**
 * Moves the focus back to the element that opened a dialog or a screen. Call this when the dialog or the screen is
 * gone.
 */
export function returnFocus(opener: Element | null) {
  const target = opener ? findOpener(opener) : document.body;
  const end = performance.now() + STAYS_COVERED_MS;
  const waitUntilUncovered = () => {
    if (!isFocusFree()) return;
    if (canHaveFocus(target)) focusNear(target);
    else if (performance.now() < end) requestAnimationFrame(waitUntilUncovered);
  };
  focusNear(target);
  if (target !== document.body) requestAnimationFrame(waitUntilUncovered);
}
