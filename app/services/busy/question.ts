/**
 * When the client's own code opens another page, the browser leaves this page within this time after the `navigate`
 * event.
 */
const ANNOUNCED_MS = 1000;

interface Move extends Event {
  destination: { sameDocument: boolean };
  navigationType: 'push' | 'reload' | 'replace' | 'traverse';
}

/**
 * Makes the browser ask the user before it closes or reloads the page. When the page itself opens another page, no
 * question comes: the `navigate` event tells this. The event also comes when the user goes back to another site, but
 * with the type `traverse`.
 */
export function askBeforeLeaving(isNeeded: () => boolean) {
  let leavesByItself = false;
  const { navigation } = window as { navigation?: EventTarget };
  navigation?.addEventListener('navigate', (event) => {
    const { destination, navigationType } = event as Move;
    if (destination.sameDocument || navigationType === 'traverse') return;
    leavesByItself = true;
    setTimeout(() => (leavesByItself = false), ANNOUNCED_MS);
  });
  window.addEventListener('beforeunload', (event) => {
    if (!leavesByItself && isNeeded()) event.preventDefault();
  });
}
