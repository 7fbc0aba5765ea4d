import { modifier } from 'ember-modifier';

/**
 * For lists whose items are dragged as a whole: when the mouse is let go, the browser also clicks on the button that it
 * has dragged. A way as long as `distance`, in px, is a drag.
 */
export default modifier<{ Element: HTMLElement; Args: { Positional: [distance: number] } }>((list, [distance]) => {
  let start = { x: 0, y: 0 };
  const begin = ({ clientX: x, clientY: y }: PointerEvent) => {
    start = { x, y };
  };
  const dropClick = (event: MouseEvent) => {
    const way = Math.max(Math.abs(event.clientX - start.x), Math.abs(event.clientY - start.y));
    const isByKey = event.detail === 0;
    if (!isByKey && way >= distance) event.stopPropagation();
  };
  list.addEventListener('pointerdown', begin, true);
  list.addEventListener('click', dropClick, true);
  return () => {
    list.removeEventListener('pointerdown', begin, true);
    list.removeEventListener('click', dropClick, true);
  };
});
