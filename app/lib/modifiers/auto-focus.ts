import { modifier } from 'ember-modifier';

/**
 * Gives the element the keyboard focus when it is inserted, unless `focus` is false. Later, the element gets the focus
 * each time when `focus` becomes true.
 */
export default modifier<{ Element: HTMLElement; Args: { Positional: [focus?: boolean] } }>(
  (element, [focus = true]) => {
    if (focus) element.focus();
  },
);
