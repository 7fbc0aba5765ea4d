import { modifier } from 'ember-modifier';
import { isFocusFree } from '../util/focus.ts';

const left = new WeakSet<HTMLElement>();

/**
 * A control loses the keyboard focus when it is disabled, for example while it is busy. This gives the focus back when
 * the control is enabled again, unless another control has the focus by then.
 */
export default modifier<{ Element: HTMLElement; Args: { Positional: [waits?: boolean] } }>((control, [waits]) => {
  if (waits) {
    if (document.activeElement === control) left.add(control);
  } else if (left.delete(control) && isFocusFree()) {
    control.focus();
  }
});
