/** An emergency in a window of its own. It covers the screen until its user acknowledges it, whatever became of the client's. */
import { Bridge } from './bridge.ts';
import { coverScreen } from './cover.ts';
import type { HostApi } from './api.ts';
import type { Pipe } from './pipe.ts';
import { info } from './system.ts';

const PAGE = '/device-alerts/emergency.html';
/** In ms. How often the window is brought back to the front. */
const REFOCUS = 500;

interface Options {
  /** The session of the client's page, which opens the window. */
  session: string;
  origin: string;
  acknowledged: () => void;
}

export function createAlert(pipe: Pipe, { session, origin, acknowledged }: Options) {
  let alert: unknown;
  let timer: NodeJS.Timeout | undefined;
  let view: { session: string; target: string; bridge: Bridge } | undefined;
  let isOpening = false;

  async function open() {
    isOpening = true;
    // The page may open a window only after a press of its user, so the host counts as one.
    const expression = `void open(${JSON.stringify(PAGE)}, '_blank', 'popup,noopener')`;
    // The page goes on when the window exists. Without one by then, the next turn tries again.
    const opened = pipe.send('Runtime.evaluate', { expression, userGesture: true }, session);
    await opened.finally(() => (isOpening = false));
  }

  /** Other windows may have come forward, and the user may have closed this one. */
  async function cover() {
    if (!view) return isOpening ? undefined : open();
    await coverScreen(pipe, view.target);
  }

  const tend = () => void cover().catch((error: Error) => console.warn(`the alert is not in front: ${error.message}`));

  function hide() {
    clearInterval(timer);
    timer = undefined;
    alert = undefined;
    if (view) pipe.tell('Target.closeTarget', { targetId: view.target });
  }

  pipe.listen(({ method, params }) => {
    if (method !== 'Target.detachedFromTarget' || params.sessionId !== view?.session) return;
    view = undefined;
    if (alert) tend();
  });

  const wishes: HostApi['alert'] = {
    async show(record) {
      alert = record;
      timer ??= setInterval(tend, REFOCUS);
      if (view) await view.bridge.raise('emergency', record);
      else tend();
    },
    async hide() {
      hide();
    },
  };

  return {
    wishes,
    hide,
    /** Prepares a new window before its first script. False for windows that are no alert. */
    prepare(newSession: string, target: string): boolean {
      if (!isOpening) return false;
      isOpening = false;
      const bridge = new Bridge(pipe, { session: newSession, target, origin });
      view = { session: newSession, target, bridge };
      // It was cancelled in the meantime.
      if (!alert) {
        hide();
        return true;
      }
      const emergency = {
        current: async () => alert,
        acknowledge: async () => {
          acknowledged();
          hide();
        },
      };
      bridge.open({ emergency }, info).catch(() => {}); // closed before it was open, which `detached` tells
      return true;
    },
  };
}
