import { modifier } from 'ember-modifier';
import { isFocusFree } from '../util/focus.ts';

const left = new WeakSet<HTMLElement>();

/** A control that is disabled while it waits loses the keyboard's focus; who was there goes on from there afterwards. */
export default modifier<{ Element: HTMLElement; Args: { Positional: [waits?: boolean] } }>((control, [waits]) => {
  if (waits) {
    if (document.activeElement === control) left.add(control);
  } else if (left.delete(control) && isFocusFree()) {
    control.focus();
  }
});
