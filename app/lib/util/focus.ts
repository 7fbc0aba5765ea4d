/** What is around each element that has had the focus, from the inside out: it may be gone when we need it. */
const surroundings = new WeakMap<Element, Element[]>();

/** Holds the focus in place of something that has gone. Whatever wants the focus may have it from here. */
let standIn: Element | null = null;

export function rememberPlace(element: Element) {
  const around: Element[] = [];
  for (let parent = element.parentElement; parent; parent = parent.parentElement) around.push(parent);
  surroundings.set(element, around);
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

/**
 * Focuses the element, or else what stands nearest to the place where it was. That is never a button: the next press
 * of a key may still be meant for what has gone.
 */
export function focusNear(element: Element) {
  if (element instanceof HTMLElement && element !== document.body && canHaveFocus(element)) {
    element.focus({ preventScroll: true });
    if (document.activeElement === element) return;
  }
  const dialog = [...document.querySelectorAll<HTMLElement>('[role="dialog"], [role="alertdialog"]')].at(-1);
  const around = [element, ...(surroundings.get(element) ?? [])].filter((place) => !dialog || dialog.contains(place));
  // When a whole screen has gone, the next one begins at its main part.
  const places = around.map((place) => place.querySelector('main') ?? place);
  for (const place of [...places, dialog, document.querySelector('main')]) {
    if (place instanceof HTMLElement && standAt(place)) return;
  }
}
