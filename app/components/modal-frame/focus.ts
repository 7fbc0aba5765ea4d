const REACHABLE = [
  'a[href]',
  'button:not([disabled])',
  'input:not([disabled])',
  'select:not([disabled])',
  'textarea:not([disabled])',
  '[tabindex]:not([tabindex="-1"])',
].join();

/** The keyboard stays in a dialog: after its last control comes the first. */
export function keepFocusInside(event: KeyboardEvent) {
  if (event.key !== 'Tab') return;
  const frame = event.currentTarget as HTMLElement;
  const controls = [...frame.querySelectorAll<HTMLElement>(REACHABLE)].filter((control) => control.offsetParent);
  const edge = event.shiftKey ? controls[0] : controls.at(-1);
  const wrapped = event.shiftKey ? controls.at(-1) : controls[0];
  const { activeElement } = document;
  if (activeElement !== edge && !(event.shiftKey && activeElement === frame)) return;
  event.preventDefault();
  wrapped?.focus();
}

/** The dialog that was opened last is the one that answers the keyboard. */
export function isNewestDialog(element: Element) {
  const dialogs = document.querySelectorAll('[role="dialog"]');
  return dialogs.item(dialogs.length - 1)?.contains(element) ?? false;
}
