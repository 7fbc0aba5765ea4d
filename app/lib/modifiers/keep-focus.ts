import { modifier } from 'ember-modifier';
import { isFocusFree } from '../util/focus.ts';

/** The last control that was disabled while it had the focus. The user has gone on from all earlier ones. */
let left: HTMLElement | null = null;

/**
 * A control loses the keyboard focus when it is disabled, for example while it is busy. This gives the focus back when
 * the control is enabled again, unless another control has the focus by then.
 */
export default modifier<{ Element: HTMLElement; Args: { Positional: [waits?: boolean] } }>((control, [waits]) => {
  // The control may be in a window of its own, such as the floating toolbar.
  const page = control.ownerDocument;
  if (waits) {
    if (page.activeElement === control) left = control;
  } else if (left === control) {
    left = null;
    if (isFocusFree(page)) control.focus();
  }
});
