/** A user who has pressed no key for this time has stopped typing for now. Between two words, people pause for less. */
const PAUSE_MS = 1500;

const WRITING = 'input, textarea, [contenteditable]:not([contenteditable="false"]), iframe';

/**
 * Gives the keyboard focus to a question that has opened by itself. While the user types in a field, the question waits
 * for a pause. If the user then goes on typing, the letters still go into the field. Returns a function that ends the
 * wait.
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
      // The user may be typing in an iframe, such as an applet. This page can't hear those keys.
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
