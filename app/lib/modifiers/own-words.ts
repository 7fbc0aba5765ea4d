import { guidFor } from '@ember/object/internals';
import { modifier } from 'ember-modifier';

/**
 * Many a button goes by a fixed English name, by which other programs find it. Those who listen to the page
 * hear what is written on the button as well, in their own language.
 */
export default modifier((button: HTMLButtonElement) => {
  const words = [...button.querySelectorAll('span')].find(({ textContent }) => textContent.trim());
  const text = words?.textContent.trim();
  if (!words || !text || !button.ariaLabel || button.ariaLabel === text || button.ariaDescription) return;
  words.id ||= guidFor(words);
  button.setAttribute('aria-describedby', words.id);
});
