import { modifier } from 'ember-modifier';

/** A finger that holds an item for this time drags the item. A finger that scrolls the list has moved before. */
const HOLD_MS = 300;

/**
 * Lets a finger drag the items of a sortable list that has no handles. A moving finger scrolls the list. A finger that
 * has held an item for a moment drags it; until then, it may move less than `distance` px.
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
    if (!event.isTrusted) return; // this modifier has sent the event itself
    event.stopPropagation();
    release();
    const [touch, another] = event.touches;
    const item = (event.target as Element).closest('[data-sortable-item]');
    if (!touch || another || !item) return;
    start = touch;
    timer = window.setTimeout(() => {
      isHeld = true;
      // Send a plain event, because some browsers don't let a page create a `TouchEvent`.
      item.dispatchEvent(Object.assign(new Event('touchstart'), { changedTouches: [touch] }));
    }, HOLD_MS);
  };
  const move = (event: TouchEvent) => {
    const [touch] = event.touches;
    if (isHeld)
      event.preventDefault(); // keep the browser from scrolling the list
    else if (start && touch) {
      const way = Math.max(Math.abs(touch.clientX - start.clientX), Math.abs(touch.clientY - start.clientY));
      if (way >= distance) release();
    }
  };
  /** Ends the drag with a `touchend`, because the sortable list ignores `touchcancel` and would go on dragging. */
  const cancel = (event: TouchEvent) => {
    const { changedTouches } = event;
    if (isHeld) window.dispatchEvent(Object.assign(new Event('touchend'), { changedTouches }));
    release();
  };
  /** Keeps the browser's menu closed. It opens at a long press, and would end the drag. */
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
