import { modifier } from 'ember-modifier';

/** Takes the keyboard's focus when inserted, and again whenever its flag turns true. */
export default modifier<{ Element: HTMLElement; Args: { Positional: [focus?: boolean] } }>(
  (element, [focus = true]) => {
    if (focus) element.focus();
  },
);
