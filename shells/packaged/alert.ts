/** The window of an emergency. The client opens it, and the page in it reads from the storage what it has to show. */
import { Bridge } from '../desktop/bridge.ts';
import { coverScreen } from '../desktop/cover.ts';
import type { Device } from '../scripted/host.ts';
import type { PackagedAppEvents, PackagedAppWishes } from './api.ts';

const PAGE = '/device-alerts/emergency.html';

export function createAlertWindow(
  { origin, pipe, raise }: Device<PackagedAppEvents>,
  texts: PackagedAppWishes['texts'],
) {
  let view: { bridge: Bridge<PackagedAppEvents>; session: string; target: string } | undefined;

  pipe.listen(({ method, params, sessionId }) => {
    if (!view) return;
    if (method === 'Page.frameResized' && sessionId === view.session) void raise('alert.changed', null);
    if (method !== 'Target.detachedFromTarget' || params.sessionId !== view.session) return;
    view = undefined;
    void raise('alert.closed', null);
  });

  const alert: PackagedAppWishes['alert'] = {
    async open() {
      // The client was loaded again, and doesn't know that the window is open.
      if (view) return;
      const { targetId: target } = await pipe.send('Target.createTarget', { url: 'about:blank', newWindow: true });
      const { sessionId: session } = await pipe.send('Target.attachToTarget', { targetId: target, flatten: true });
      const bridge = new Bridge<PackagedAppEvents>(pipe, { session, target, origin });
      view = { bridge, session, target };
      await bridge.open({ texts }, {}, 'chrome');
      await pipe.send('Page.navigate', { url: origin + PAGE }, session);
    },
    async cover() {
      if (view) await coverScreen(pipe, view.target);
    },
    close: () => Promise.resolve(view && pipe.tell('Target.closeTarget', { targetId: view.target })),
  };
  return {
    alert,
    /** Tells the alert's page that a stored text has changed. */
    stored: (change: PackagedAppEvents['stored']) => void view?.bridge.raise('stored', change),
  };
}
