/**
 * A dialog that has opened by itself takes the keyboard focus from a text field when no key has been pressed for this
 * long.
 */
const PAUSE_MS = 1500;

const WRITING = 'input, textarea, [contenteditable]:not([contenteditable="false"]), iframe';

/**
 * Gives the keyboard focus to a dialog that has opened by itself. If the user is in a text field, waits for a pause in
 * the typing. Letters that the user types later still go into the field. Returns a function that ends all this.
 */
export function focusWhenTypingPauses(question: HTMLElement) {
  const field = document.activeElement;
  if (!(field instanceof HTMLElement) || !field.matches(WRITING)) {
    question.focus();
    return () => {};
  }

  let pause: number | undefined;
  const wait = () => {
    window.clearTimeout(pause);
    pause = window.setTimeout(() => {
      // If an iframe has the focus, such as an applet's page, leave it there: the user may be typing, and this page
      // can't hear those keys.
      if (!question.contains(document.activeElement) && document.activeElement?.localName !== 'iframe')
        question.focus();
    }, PAUSE_MS);
  };
  const handleKey = (event: KeyboardEvent) => {
    const isLetter = event.key.length === 1 && !event.ctrlKey && !event.metaKey;
    // The browser writes the letter into the element that has the focus after this event.
    if (isLetter && document.activeElement === question) field.focus();
    wait();
  };
  wait();
  document.addEventListener('keydown', handleKey, { capture: true });
  return () => {
    window.clearTimeout(pause);
    document.removeEventListener('keydown', handleKey, { capture: true });
  };
}
