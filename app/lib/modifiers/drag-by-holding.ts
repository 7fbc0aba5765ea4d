import { modifier } from 'ember-modifier';

/** In ms. A finger that scrolls has moved by then. */
const HOLD = 300;

/**
 * For sortable lists whose items are dragged as a whole: a finger scrolls the list, and drags an item that it has held for
 * a moment. `distance`, in px, is how far a finger moves while it holds.
 */
export default modifier<{ Element: HTMLElement; Args: { Positional: [distance: number] } }>((list, [distance]) => {
  let timer: number | undefined;
  let start: Touch | undefined;
  let isHeld = false;

  const release = () => {
    clearTimeout(timer);
    start = undefined;
    isHeld = false;
  };
  const begin = (event: TouchEvent) => {
    if (!event.isTrusted) return; // our own, below
    event.stopPropagation();
    release();
    const [touch, another] = event.touches;
    const item = (event.target as Element).closest('[data-sortable-item]');
    if (!touch || another || !item) return;
    start = touch;
    timer = window.setTimeout(() => {
      isHeld = true;
      // Not every phone's browser lets a page make a `TouchEvent`.
      item.dispatchEvent(Object.assign(new Event('touchstart'), { changedTouches: [touch] }));
    }, HOLD);
  };
  const move = (event: TouchEvent) => {
    const [touch] = event.touches;
    if (isHeld)
      event.preventDefault(); // no scrolling
    else if (start && touch) {
      const way = Math.max(Math.abs(touch.clientX - start.clientX), Math.abs(touch.clientY - start.clientY));
      if (way >= distance) release();
    }
  };
  /** The sortable list knows no `touchcancel`, and would go on dragging. */
  const cancel = (event: TouchEvent) => {
    const { changedTouches } = event;
    if (isHeld) window.dispatchEvent(Object.assign(new Event('touchend'), { changedTouches }));
    release();
  };
  /** A long press opens the browser's menu, which would take the item from the finger. */
  const refuseMenu = (event: Event) => {
    if (start) event.preventDefault();
  };

  list.addEventListener('touchstart', begin, { capture: true, passive: true });
  list.addEventListener('touchmove', move, { passive: false });
  list.addEventListener('touchend', release);
  list.addEventListener('touchcancel', cancel);
  list.addEventListener('contextmenu', refuseMenu);
  return () => {
    release();
    list.removeEventListener('touchstart', begin, true);
    list.removeEventListener('touchmove', move);
    list.removeEventListener('touchend', release);
    list.removeEventListener('touchcancel', cancel);
    list.removeEventListener('contextmenu', refuseMenu);
  };
});
