import { modifier } from 'ember-modifier';

/** A control that is disabled while it waits loses the keyboard's focus; who was there goes on from there afterwards. */
export default modifier<{ Element: HTMLElement; Args: { Positional: [waits?: boolean] } }>((control, [waits]) => {
  const hadFocus = waits && document.activeElement === control;
  // Always a new way back: where none is given, the last one would be taken again.
  return () => {
    if (hadFocus && document.activeElement === document.body) control.focus();
  };
});
