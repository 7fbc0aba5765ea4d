import type { PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import { inTime } from '../../../../../lib/util/inTime.ts';
import type { OpenAppletPage } from '../../applet-page.ts';
import { setRights } from '../../browser/applet-frame.ts';
import { createGuestView } from './guest-view.ts';

/** This script lets the page send messages to the client. Pages in guest views can't do that by themselves. */
const BRIDGE = 'applet-webview-bridge.js';
const TIMEOUT_MS = 3000;

export const guestApplet =
  (shell: PackagedAppApi): OpenAppletPage =>
  ({ address, area, logger, onLoad, onMessage, rights }) => {
    const site = new URL(address).origin;
    /** Receives the messages of the page. Each page that is loaded gets a new port. */
    let port: MessagePort | undefined;

    const { close, element } = createGuestView(shell, {
      loaded: () => {
        port?.close();
        const channel = new MessageChannel();
        port = channel.port1;
        port.onmessage = ({ data }: MessageEvent<unknown>) => onMessage(data);
        element.contentWindow?.postMessage({ __duru_bridge: 'init' }, site, [channel.port2]);
        onLoad('iframe loaded but no SDK message received');
      },
      failed: ({ reason }) => {
        logger.warn('webview load aborted', { reason });
        onLoad(`webview load aborted (${reason})`);
      },
      logged: ({ level, text }) => logger[level](`[webview-guest] ${text}`),
    });
    element.title = 'Applet Frame';

    let isOpen = true;
    const load = () => {
      if (!isOpen) return;
      setRights(element, rights());
      element.src = address;
      area.append(element);
    };
    inTime(shell.views.addScript(element.name, BRIDGE), TIMEOUT_MS).then(load, (error: unknown) => {
      logger.error('the page can’t talk to the client', { error });
      load();
    });

    return {
      send: (message) => {
        element.contentWindow?.postMessage(message, site);
        return element.contentWindow !== null;
      },
      reload: load,
      close: () => {
        isOpen = false;
        port?.close();
        close();
      },
    };
  };
