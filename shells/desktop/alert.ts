/**
 * Shows an emergency in its own window. The window covers the screen until the user acknowledges the emergency, or
 * until the client hides it.
 */
import { Bridge } from './bridge.ts';
import { coverScreen } from './cover.ts';
import type { Alert, AlertFace, HostApi } from './api.ts';
import type { Pipe } from './pipe.ts';
import { info } from './system.ts';

const PAGE = '/device-alerts/emergency.html';
/** While an emergency is shown, its window is brought back to the front this often, because others may cover it. */
const REFOCUS_MS = 500;

interface Options {
  /** The DevTools session of the client's page. This page opens the window that shows the emergency. */
  session: string;
  origin: string;
  acknowledged: (id: string) => void;
}

export function createAlert(pipe: Pipe, { session, origin, acknowledged }: Options) {
  let alert: Alert | undefined;
  /** The alert that the user has acknowledged, until the client has noted that. */
  let answered: string | undefined;
  let timer: NodeJS.Timeout | undefined;
  let view: { session: string; target: string; bridge: Bridge } | undefined;
  let isOpening = false;

  async function open() {
    isOpening = true;
    // `userGesture` makes this call count as a press of the user. Without one, browsers can refuse to open a window.
    const expression = `void open(${JSON.stringify(PAGE)}, '_blank', 'popup,noopener')`;
    // The browser answers this command when it has opened the window. If it has refused, the timer that `show` has
    // started soon tries again.
    const opened = pipe.send('Runtime.evaluate', { expression, userGesture: true }, session);
    await opened.finally(() => (isOpening = false));
  }

  /**
   * Brings the alert's window to the front. If there is no such window yet, or if the user has closed it, opens one.
   */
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
      // The client's page was just being loaded, and has missed the answer.
      if (record.id === answered) return acknowledged(record.id);
      alert = record;
      timer ??= setInterval(tend, REFOCUS_MS);
      if (view) await view.bridge.raise('emergency', record);
      else tend();
    },
    async hide() {
      answered = undefined;
      hide();
    },
  };

  return {
    wishes,
    hide,
    /**
     * Is called for each new window, before its first script. Gives the alert's window the functions that its page
     * needs, and returns false for all other windows.
     */
    prepare(newSession: string, target: string): boolean {
      if (!isOpening) return false;
      isOpening = false;
      const bridge = new Bridge(pipe, { session: newSession, target, origin });
      view = { session: newSession, target, bridge };
      // `hide` was called while the window was still opening, so close the window now.
      if (!alert) {
        hide();
        return true;
      }
      const emergency: AlertFace['emergency'] = {
        current: async () => alert,
        acknowledge: async (id) => {
          answered = id;
          acknowledged(id);
          // The press was meant for the alert that the user has read. If another one has come since, it stays.
          if (id === alert?.id) hide();
        },
      };
      bridge.open({ emergency }, info).catch(() => {}); // the window may be closed by now
      return true;
    },
  };
}
