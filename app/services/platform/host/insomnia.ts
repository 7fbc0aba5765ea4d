/** Several activities can need an awake device at once. The device may sleep when the last of them has stopped. */
export function createInsomnia(keepAwake: (on: boolean) => void) {
  let needed = 0;
  return {
    start: () => {
      needed += 1;
      if (needed === 1) keepAwake(true);
    },
    stop: () => {
      needed -= 1;
      if (needed === 0) keepAwake(false);
    },
  };
}
