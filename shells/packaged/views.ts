/** Tells the client's page where the frames go in which it shows pages of others. */
import type { Device } from '../scripted/host.ts';
import type { PackagedAppEvents, PackagedAppWishes } from './face.ts';

export function createViews({ pipe, raise, session }: Device<PackagedAppEvents>): PackagedAppWishes['views'] {
  const names = new Map<string, string>();
  pipe.listen(({ method, params, sessionId }) => {
    if (sessionId !== session) return;
    if (method === 'Page.frameNavigated' && params.frame.parentId) {
      const { id, name, url } = params.frame;
      if (name) names.set(id, name);
      void raise('view.begins', { view: names.get(id) ?? '', address: url });
    }
    if (method === 'Page.frameStoppedLoading') {
      const view = names.get(params.frameId);
      if (view) void raise('view.loaded', { view });
    }
  });
  return {
    // Nothing else in this browser has cookies.
    forgetUsers: () => pipe.send('Network.clearBrowserCookies', {}, session),
  };
}

/** Frames have processes of their own otherwise, and the browser tells nothing of them in the page's session. */
export const ONE_PROCESS = [
  '--disable-site-isolation-trials',
  '--disable-features=HttpsUpgrades,IsolateOrigins,site-per-process',
];
