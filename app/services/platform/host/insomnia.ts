/** Several things can need an awake device at once. It may sleep when the last of them has ended. */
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
