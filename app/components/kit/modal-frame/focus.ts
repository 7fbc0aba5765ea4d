const REACHABLE = [
  'a[href]',
  'button:enabled',
  'input:enabled',
  'select:enabled',
  'textarea:enabled',
  '[tabindex]:not([tabindex="-1"])',
].join();

/**
 * The keyboard stays in a dialog: after its last control comes the first. It comes back, too, when what had
 * the focus is disabled or gone, or when a click beside the dialog took it away.
 */
export function keepFocusInside(frame: HTMLElement, event: KeyboardEvent) {
  if (event.key !== 'Tab') return;
  const controls = [...frame.querySelectorAll<HTMLElement>(REACHABLE)].filter((control) => control.offsetParent);
  const edge = event.shiftKey ? controls[0] : controls.at(-1);
  const wrapped = event.shiftKey ? controls.at(-1) : controls[0];
  const { activeElement } = document;
  const outside = !frame.contains(activeElement) || (event.shiftKey && activeElement === frame);
  // While a dialog settles it has no controls, and Tab would lead behind it.
  if (!outside && edge && activeElement !== edge) return;
  event.preventDefault();
  (wrapped ?? frame).focus();
}
