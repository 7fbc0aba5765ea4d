interface Place {
  left: number;
  top: number;
}

/** Moves the window with the pointer until the button is released, also when the pointer is outside the window. */
export function dragWindow(moveTo: (place: Place) => Promise<unknown>) {
  let start: (Place & { pointerX: number; pointerY: number }) | undefined;
  let wanted: Place | undefined;
  let isMoving = false;

  /** Moves the window to the latest place. It skips places, because the pointer is faster than the window. */
  async function follow() {
    if (isMoving) return;
    isMoving = true;
    while (wanted) {
      const place = wanted;
      wanted = undefined;
      await moveTo(place);
    }
    isMoving = false;
  }

  const move = ({ screenX, screenY, buttons }: PointerEvent) => {
    if (buttons === 0) return stop();
    start ??= { pointerX: screenX, pointerY: screenY, left: window.screenX, top: window.screenY };
    wanted = { left: start.left + screenX - start.pointerX, top: start.top + screenY - start.pointerY };
    void follow();
  };
  const stop = () => {
    document.removeEventListener('pointermove', move, true);
    document.removeEventListener('pointerup', stop, true);
  };
  document.addEventListener('pointermove', move, true);
  document.addEventListener('pointerup', stop, true);
}
