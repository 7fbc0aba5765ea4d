/** For this long after the client's own code has begun to leave the page, the browser asks no question. */
const ANNOUNCED_MS = 1000;

interface Move extends Event {
  destination: { sameDocument: boolean };
  /** The name of the file that the client saves. Then the page stays. */
  downloadRequest?: string | null;
  navigationType: 'push' | 'reload' | 'replace' | 'traverse';
}

/**
 * Makes the browser ask the user before the page is closed or reloaded, while `isNeeded` returns true. The browser asks
 * no question when the client's own code leaves the page.
 */
export function askBeforeLeaving(isNeeded: () => boolean) {
  let leavesByItself = false;
  const { navigation } = window as { navigation?: EventTarget };
  navigation?.addEventListener('navigate', (event) => {
    const { destination, downloadRequest, navigationType } = event as Move;
    if (destination.sameDocument || typeof downloadRequest === 'string' || navigationType === 'traverse') return;
    leavesByItself = true;
    setTimeout(() => (leavesByItself = false), ANNOUNCED_MS);
  });
  window.addEventListener('beforeunload', (event) => {
    if (!leavesByItself && isNeeded()) event.preventDefault();
  });
}
