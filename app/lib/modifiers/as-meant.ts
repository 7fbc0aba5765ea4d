import { modifier } from 'ember-modifier';
import { isTooEarly, latestPress, PRESS, whenDrawn, type Moment } from '../util/presses.ts';

/** For this long after a press on one control, the user expects that others change, too. */
const EXPECTED_MS = 1000;

/** The attributes that say what a button does, besides its text. */
const WORDS = ['aria-label', 'aria-pressed', 'aria-checked', 'title'];

/**
 * What a button says that it does. Its numbers only count something, or tell the time. The space between its words also
 * changes with its icon.
 */
const meaningOf = (button: HTMLElement) =>
  WORDS.map((attribute) => button.getAttribute(attribute))
    .concat(button.textContent)
    .join('|')
    .replace(/[\d\s]+/g, '');

/** Whether the user has just pressed another control. `own` is the last press on this one. */
function isExpectedOf(own: PointerEvent | null) {
  const press = latestPress();
  return press !== null && press !== own && performance.now() - press.timeStamp < EXPECTED_MS;
}

/**
 * A press on this button does what the user has read there. It does nothing if the button has changed its meaning less
 * than half a second ago, for example from "Pause" to "Resume". It is then the second half of a double press, or a
 * colleague was faster.
 *
 * All buttons of the kit have this. What the user's own press on another control changes counts at once: after "Stop",
 * "Lap" is "Reset". If others can change what a button does, and nothing on the button tells it, give it the attribute
 * `data-does` with a value that changes then.
 */
export default modifier((button: HTMLElement) => {
  let meaning = meaningOf(button);
  let { does } = button.dataset;
  let turned: Moment = { at: -Infinity };
  /** How the present press has begun, if it is one by a pointer. */
  let press: PointerEvent | null = null;
  /** The last press by a pointer, also after its end. What it has hit may be gone, such as the lines of an icon. */
  let own: PointerEvent | null = null;
  /** How the last press by a key has begun. Is null when the focus has come from another control since then. */
  let key: KeyboardEvent | null = null;

  const observer = new MutationObserver(() => {
    const hasTurned = meaning !== meaningOf(button) && !isExpectedOf(own);
    // The button may have moved to a window of its own, such as the floating toolbar.
    if (hasTurned || does !== button.dataset.does) turned = whenDrawn(button.ownerDocument.defaultView ?? window);
    meaning = meaningOf(button);
    ({ does } = button.dataset);
  });
  observer.observe(button, {
    attributeFilter: [...WORDS, 'data-does'],
    characterData: true,
    childList: true,
    subtree: true,
  });

  const beginPress = (event: PointerEvent) => (own = press = event);
  /** Enter that is held down presses again and again, also the control that gets the focus meanwhile. */
  const hold = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    if (!event.repeat) key = event;
    else if (!key || isTooEarly(key, turned)) event.preventDefault();
  };
  const drop = (event: UIEvent) => {
    const isClick = event.type === 'click';
    const beginning = isClick && event.detail === 0 ? event : (press ?? event);
    // Programs press without a pointer or a key. They mean what is there now.
    const isByProgram = !event.isTrusted && !press;
    if (isClick) press = null;
    if (isByProgram || !isTooEarly(beginning, turned)) return;
    event.stopImmediatePropagation();
    if (isClick) event.preventDefault();
  };
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  button.addEventListener('pointerdown', beginPress, options);
  button.addEventListener('keydown', hold, options);
  button.addEventListener('blur', () => (key = null), options);
  // Without `passive`, the browser would wait for this code each time before a finger scrolls.
  for (const name of PRESS) button.addEventListener(name, drop, { ...options, passive: name !== 'click' });
  return () => {
    observer.disconnect();
    listening.abort();
  };
});
