import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
import type { OpenAuthPage } from '../../index.ts';

/** A popup as in a browser. The host tells where it leads, and makes its sites forget the user. */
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
