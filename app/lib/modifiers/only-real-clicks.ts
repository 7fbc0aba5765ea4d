import { modifier } from 'ember-modifier';

/**
 * Stops the click that the browser sends when the user drops an item of a sortable list without handles. A movement of
 * `distance` px or more counts as a drag.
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
