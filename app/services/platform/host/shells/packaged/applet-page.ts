import type { PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import { inTime } from '../../../../../lib/util/inTime.ts';
import type { OpenAppletPage } from '../../applet-page.ts';
import { setRights } from '../../browser/applet-frame.ts';
import { createGuestView } from './guest-view.ts';

/** Gives the page a way back to the client, which pages in guest views don't have. */
const BRIDGE = 'applet-webview-bridge.js';
/** In ms. */
const TIMEOUT = 3000;

export const guestApplet =
  (shell: PackagedAppApi): OpenAppletPage =>
  ({ address, area, logger, onLoad, onMessage, rights }) => {
    const site = new URL(address).origin;
    /** What the page says comes out here. Each page gets a port of its own. */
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
    inTime(shell.views.addScript(element.name, BRIDGE), TIMEOUT).then(load, (error: unknown) => {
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
