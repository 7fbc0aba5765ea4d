/** In ms. Longer than people rest between two words. */
const PAUSE = 1500;

const WRITING = 'input, textarea, [contenteditable]:not([contenteditable="false"]), iframe';

/**
 * Gives the focus to a question that nobody has called. Who is writing goes on, and comes to it when they pause. If they
 * had only looked up, their next letter still goes into their text. Returns how that ends.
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
      // Keys that are pressed in another page, such as an applet's, aren't heard here.
      if (!question.contains(document.activeElement) && document.activeElement?.localName !== 'iframe')
        question.focus();
    }, PAUSE);
  };
  const handleKey = (event: KeyboardEvent) => {
    const isLetter = event.key.length === 1 && !event.ctrlKey && !event.metaKey;
    // The browser writes the letter where the focus is after this event.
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
