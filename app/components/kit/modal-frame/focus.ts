import { keyOf } from '../../../lib/util/keyOf.ts';

const REACHABLE = [
  'a[href]',
  'button:enabled',
  'input:enabled',
  'select:enabled',
  'textarea:enabled',
  '[tabindex]:not([tabindex="-1"])',
].join();

/**
 * Keeps the keyboard focus in a dialog: Tab leads from the last control to the first. Tab also brings the focus back
 * into the dialog when the focused control was disabled or removed, or when the user has clicked beside the dialog.
 */
export function keepFocusInside(frame: HTMLElement, event: KeyboardEvent) {
  if (keyOf(event) !== 'Tab') return;
  const controls = [...frame.querySelectorAll<HTMLElement>(REACHABLE)].filter((control) => control.offsetParent);
  const edge = event.shiftKey ? controls[0] : controls.at(-1);
  const wrapped = event.shiftKey ? controls.at(-1) : controls[0];
  const { activeElement } = document;
  const outside = !frame.contains(activeElement) || (event.shiftKey && activeElement === frame);
  // For a moment, a dialog may have no enabled control. Even then, Tab must not lead to the page behind the dialog.
  if (!outside && edge && activeElement !== edge) return;
  event.preventDefault();
  (wrapped ?? frame).focus();
}
