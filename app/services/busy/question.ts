/** In ms. So long after its announcement a move of the page itself may begin. */
const ANNOUNCED = 1000;

interface Move extends Event {
  destination: { sameDocument: boolean };
  navigationType: 'push' | 'reload' | 'replace' | 'traverse';
}

/**
 * Lets the browser ask before it closes or reloads the page. The page announces the moves that it begins itself, and
 * the way back to another site; these two look alike but for their type.
 */
export function askBeforeLeaving(isNeeded: () => boolean) {
  let leavesByItself = false;
  const { navigation } = window as { navigation?: EventTarget };
  navigation?.addEventListener('navigate', (event) => {
    const { destination, navigationType } = event as Move;
    if (destination.sameDocument || navigationType === 'traverse') return;
    leavesByItself = true;
    setTimeout(() => (leavesByItself = false), ANNOUNCED);
  });
  window.addEventListener('beforeunload', (event) => {
    if (!leavesByItself && isNeeded()) event.preventDefault();
  });
}
