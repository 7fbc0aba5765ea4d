import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
import type { OpenAuthPage } from '../../index.ts';

/**
 * Opens the page for a sign-in in a popup, as in a plain browser. The program around the page reports the addresses
 * that the popup visits, and can sign the user out there.
 */
export const signInWindow =
  ({ on, system }: DesktopApi, open: OpenAuthPage): OpenAuthPage =>
  (request) => {
    void system.expectSignIn(request.hidden);
    const page = open(request);
    if (!page) return null;
    const close = () => {
      stop();
      page.close();
      void system.closeSignIns();
    };
    const stop = on('signIn.visits', (address) => {
      if (!request.onNavigate(address)) close();
    });
    return { ...page, clear: system.forgetSignIns, close };
  };
