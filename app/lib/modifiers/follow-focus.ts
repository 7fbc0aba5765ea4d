import { modifier } from 'ember-modifier';
import { rememberFocus } from '../util/focus.ts';

/** Remembers which control of the page has the keyboard focus. A click beside all controls takes it from them. */
export default modifier((page: HTMLElement) => {
  page.addEventListener('focusin', rememberFocus);
  page.addEventListener('click', rememberFocus, { capture: true });
  return () => {
    page.removeEventListener('focusin', rememberFocus);
    page.removeEventListener('click', rememberFocus, { capture: true });
  };
});
